import { useRef, useState, type KeyboardEvent } from "react";
import { errorText, invoke } from "../../core/call";
import type { QuickFix, ShortcutSetting } from "../../core/features/performance";
import { ErrorText } from "../../parts/ErrorText";

interface Props {
  fix: QuickFix;
  /** Missing until the shortcuts are known. */
  setting?: ShortcutSetting;
  changed(all: ShortcutSetting[]): void;
}

const UNUSABLE =
  "That key cannot be used. A shortcut needs Ctrl or Alt, one more of Ctrl, Alt, Shift or Win, and a letter, digit or " +
  "F-key, such as Ctrl+Alt+G.";
/** The Win key, as this system calls it. */
const WIN = "Super";
const MODIFIERS = ["Control", "Alt", "Shift", "Meta", "AltGraph", WIN];

/** The keys that carry out a quick fix from any program, and how to change them. */
export function Shortcut({ fix, setting, changed }: Props) {
  const [listening, setListening] = useState(false);
  /** Keys were pressed: the keyboard goes on where it began. */
  const [pressed, setPressed] = useState(false);
  const [refusal, setRefusal] = useState<string | null>(null);
  /** While it is held, the web view says nothing of it with other keys. */
  const isWinHeld = useRef(false);
  const shortcut = setting?.shortcut ?? null;

  async function set(wanted: string | null) {
    setRefusal(null);
    try {
      changed(await invoke("set_quick_fix_shortcut", { action: fix, shortcut: wanted }));
    } catch (error) {
      setRefusal(errorText(error));
    }
  }

  function listenForKeys() {
    isWinHeld.current = false;
    setListening(true);
  }

  function press(event: KeyboardEvent) {
    // No key does here what it does elsewhere, such as closing a page.
    event.preventDefault();
    event.stopPropagation();
    if (event.key === WIN) isWinHeld.current = true;
    if (MODIFIERS.includes(event.key)) return;
    setListening(false);
    setPressed(true);
    if (event.key === "Escape") return;
    const keys = shortcutOf(event, event.metaKey || isWinHeld.current);
    if (keys) void set(keys);
    else setRefusal(UNUSABLE);
  }

  function release(event: KeyboardEvent) {
    if (event.key === WIN) isWinHeld.current = false;
  }

  function leave() {
    setListening(false);
    setPressed(false);
  }

  return (
    <>
      <small>
        {listening ? (
          <button className="button small" autoFocus onKeyDown={press} onKeyUp={release} onBlur={leave}>
            Press the keys for the shortcut (Esc to cancel)
          </button>
        ) : (
          <>
            Shortcut: {shortcut ?? "Off"}
            {shortcut && !setting!.active && " (not working)"}{" "}
            <button className="word" autoFocus={pressed} onClick={listenForKeys}>
              {shortcut ? "Change" : "Set shortcut"}
            </button>{" "}
            {shortcut && (
              <button className="word" onClick={() => set(null)}>
                Remove
              </button>
            )}
          </>
        )}
      </small>
      <ErrorText>{refusal ?? setting?.problem ?? null}</ErrorText>
    </>
  );
}

/** "Ctrl+Alt+G"; nothing for a key that no shortcut can have. */
export function shortcutOf(
  event: Pick<KeyboardEvent, "code" | "ctrlKey" | "altKey" | "shiftKey">,
  isWinHeld: boolean,
) {
  const key = /^(?:Key([A-Z])|Digit(\d)|(F(?:[1-9]|1[0-2])))$/.exec(event.code);
  if (!key) return null;
  return [
    event.ctrlKey && "Ctrl",
    event.altKey && "Alt",
    event.shiftKey && "Shift",
    isWinHeld && "Win",
    key[1] ?? key[2] ?? key[3],
  ]
    .filter(Boolean)
    .join("+");
}

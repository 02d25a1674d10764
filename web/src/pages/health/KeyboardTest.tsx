import { useEffect, useReducer, type CSSProperties } from "react";
import { onWindows } from "../../core/platform";
import { Dialog } from "../../parts/Dialog";
import { Switch } from "../../parts/Switch";
import { useInSight } from "../../parts/useInSight";
import { MAIN, NAVIGATION, NUMBER_PAD, isOnNumberPad, shownCodes, type Key } from "./keys";

interface Test {
  registered: string[];
  last: { code: string; text: string; withoutNumLock: boolean } | null;
  numberPad: boolean;
  /** The person has used the switch: the number pad no longer comes by itself. */
  chosen: boolean;
}

type Pressed = NonNullable<Test["last"]>;
const initial: Test = {
  registered: [],
  last: null,
  numberPad: false,
  chosen: false,
};

function goOn(test: Test, happened: Pressed | { numberPad: boolean }): Test {
  if ("numberPad" in happened) return { ...test, ...happened, chosen: true };
  const { code } = happened;
  return {
    ...test,
    last: happened,
    registered: test.registered.includes(code) ? test.registered : [...test.registered, code],
    numberPad: test.numberPad || (!test.chosen && isOnNumberPad(code)),
  };
}

/** A drawn keyboard that marks each key which the computer registers. Meanwhile no key does anything else. */
export function KeyboardTest({ close }: { close(): void }) {
  const [test, happen] = useReducer(goOn, initial);
  const { registered, last, numberPad } = test;
  // In a small window it may be out of sight, and no key scrolls.
  const pressed = useInSight<HTMLElement>(last);

  useEffect(() => {
    let before = "";
    function press(event: KeyboardEvent) {
      event.preventDefault();
      event.stopImmediatePropagation();
      const code = codeOf(event);
      if (code === "Escape" && before === "Escape" && !event.repeat) return close();
      if (!event.repeat) before = code;
      happen({
        code,
        text: event.key,
        withoutNumLock: isTypedWithoutNumLock(event),
      });
    }
    // Before anything else hears of them.
    addEventListener("keydown", press, true);
    return () => removeEventListener("keydown", press, true);
  }, [close]);

  const drawn = (key: Key) => (
    <kbd
      key={key.code}
      ref={key.code === last?.code ? pressed : undefined}
      className={registered.includes(key.code) ? "done" : undefined}
      style={{ "--units": key.width, "--rows": key.height } as CSSProperties}
    >
      {key.label}
    </kbd>
  );
  return (
    <Dialog
      kind="keys"
      title="Keyboard test"
      about={
        <p>
          Press each key. A key turns green once this computer registers it. Nothing you press leaves this
          computer or is kept. Press Esc twice to close.
        </p>
      }
      onDismiss={() => {}}
    >
      <div className="keyboard">
        <div aria-hidden="true">
          {MAIN.map((row, at) => (
            <div key={at}>{row.map(drawn)}</div>
          ))}
        </div>
        <div className="navigation" aria-hidden="true">
          {NAVIGATION.map((row, at) => (
            <div key={at}>{row.map((key, place) => (key ? drawn(key) : <i key={place} />))}</div>
          ))}
        </div>
        <div className="pad">
          <label className="setting">
            <strong>Number pad</strong>
            <Switch on={numberPad} change={(on) => happen({ numberPad: on })} />
          </label>
          {numberPad ? (
            <div className="numbers" aria-hidden="true">
              {NUMBER_PAD.map(drawn)}
            </div>
          ) : (
            <small>Not every keyboard has one. If yours does, turn this on or press one of its keys.</small>
          )}
        </div>
      </div>
      <small className="aside">
        Fn never reaches an app, and the system keeps some keys for itself (Windows + L, Ctrl + Alt + Delete,
        and Print Screen on some computers), so those cannot be tested here. The Windows key{" "}
        {onWindows() ? "still opens Start" : "may still open the desktop's own menu"}. The keys are drawn as a US
        keyboard prints them; yours may print other letters on the same keys.
        {numberPad && " A laptop's number pad may have fewer keys, or have them in other places."}
      </small>
      <div className="foot">
        <Told test={test} />
        <button className="button" data-first onClick={close}>
          Done
        </button>
      </div>
    </Dialog>
  );
}

/** This web view calls the Windows keys by their former names, and one that it doesn't know "Unidentified". */
function codeOf({ code, key }: KeyboardEvent): string {
  if (code === "" || code === "Unidentified") return key;
  return code.replace(/^OS(?=Left|Right)/, "Meta");
}

const TYPED_WITH_NUM_LOCK = /^Numpad(\d|Decimal)$/;

/** Whether a key of the number pad moved something instead of typing a number. */
function isTypedWithoutNumLock(event: KeyboardEvent): boolean {
  return TYPED_WITH_NUM_LOCK.test(event.code) && event.key.length > 1 && !event.getModifierState("NumLock");
}

function Told({ test: { registered, last, numberPad } }: { test: Test }) {
  const shown = shownCodes(numberPad);
  const others = registered.filter((code) => !shown.includes(code));
  return (
    <div role="status">
      <p>
        <strong>
          {registered.length - others.length} of {shown.length} keys shown registered.
        </strong>
        {last && ` Last key: ${last.text === " " ? "Space" : last.text} (${last.code}).`}
        {last?.withoutNumLock &&
          " Num Lock is off, so the number pad works as arrows, Home, End and the like instead of typing numbers. Its keys are tested either way."}
      </p>
      {others.length > 0 && <p>Other keys registered: {others.join(", ")}.</p>}
    </div>
  );
}

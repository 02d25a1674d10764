import { useEffect, useRef, useState } from "react";
import { errorText, invoke, listen } from "../../core/call";
import type { QuickFix, QuickFixOutcome, ShortcutSetting } from "../../core/features/performance";
import { useStore } from "../../core/store";
import { ErrorLine, ErrorText } from "../../parts/ErrorText";
import { Icon } from "../../parts/Icon";
import { confirmation, type Question } from "../../stores/confirmation";
import { QUICK_FIXES, quickFixRequest } from "../../stores/quickFixes";
import { Shortcut } from "./Shortcut";

interface Fix {
  about: string;
  button: string;
  working: string;
  question?: Question;
}

const FIXES: Record<QuickFix, Fix> = {
  graphics_driver: {
    about:
      "For a glitchy or frozen picture. Windows restarts the graphics driver; the screen goes black for about a second.",
    button: "Restart",
    working: "Restarting…",
    question: {
      title: "Restart the graphics driver?",
      body: "The screen will go black for about a second while Windows restarts the graphics driver.",
      confirm: "Restart graphics driver",
    },
  },
  dns_cache: {
    about:
      "For a website that will not open, or still goes to its old address after a change. Windows looks each name up again.",
    button: "Flush",
    working: "Flushing…",
  },
  explorer: {
    about: "For a stuck taskbar, Start menu or desktop.",
    button: "Restart",
    working: "Restarting…",
    question: {
      title: "Restart Windows Explorer?",
      body:
        "Open folder windows will close, and the taskbar and desktop disappear for a moment before they come back. " +
        "A copy or move under way in a folder window stops. Your other programs stay open.",
      confirm: "Restart Windows Explorer",
      tone: "danger",
    },
  },
};

/** What came of a fix: its outcome, or why it could not begin. */
type Result = QuickFixOutcome | string;

/** Repairs at the press of one button. */
export function QuickFixes() {
  const [results, setResults] = useState<Partial<Record<QuickFix, Result>>>({});
  const [running, setRunning] = useState<QuickFix | null>(null);
  const [shortcuts, setShortcuts] = useState<ShortcutSetting[]>([]);
  const [unreadable, setUnreadable] = useState<string | null>(null);
  const show = (fix: QuickFix, result?: Result) => setResults((before) => ({ ...before, [fix]: result }));

  async function run(fix: QuickFix) {
    const { question } = FIXES[fix];
    if (question && !(await confirmation.ask(question))) return;
    show(fix);
    setRunning(fix);
    show(fix, await invoke("run_quick_fix", { action: fix }).catch(errorText));
    setRunning(null);
  }

  useEffect(() => {
    invoke("get_quick_fix_shortcuts").then(setShortcuts, (error) => setUnreadable(errorText(error)));
    return listen("app://quick-fix-done", (outcome) => show(outcome.action, outcome));
  }, []);

  const request = useStore(quickFixRequest, (state) => state.fix);
  const runLatest = useRef(run);
  runLatest.current = run;
  useEffect(() => {
    const fix = request && quickFixRequest.take();
    if (fix) void runLatest.current(fix);
  }, [request]);

  return (
    <section className="section">
      <h2>Quick Fixes</h2>
      <div>
        <ul>
          {(Object.keys(FIXES) as QuickFix[]).map((fix) => (
            <li key={fix} className="setting tall">
              <span>
                <strong>{QUICK_FIXES[fix]}</strong>
                <small>{FIXES[fix].about}</small>
                <Shortcut
                  fix={fix}
                  setting={shortcuts.find(({ action }) => action === fix)}
                  changed={setShortcuts}
                />
                <Told result={results[fix]} />
              </span>
              <button className="button small" disabled={running !== null} onClick={() => run(fix)}>
                {running === fix ? FIXES[fix].working : FIXES[fix].button}
              </button>
            </li>
          ))}
        </ul>
        {unreadable !== null && <ErrorLine>The shortcuts could not be read: {unreadable}</ErrorLine>}
        <small className="aside">
          A shortcut works from any program. One for a restart opens Quelvane and asks first, as the button
          does. Screen glitchy or frozen? Press Win+Ctrl+Shift+B: Windows restarts the graphics driver.
        </small>
      </div>
    </section>
  );
}

const SIGNS = { good: "check", plain: "info", warning: "warning" } as const;

function Told({ result }: { result?: Result }) {
  if (!result) return null;
  if (typeof result === "string") return <ErrorText>{result}</ErrorText>;
  const { done, status, message } = result;
  const look = done ? "good" : status === "sent" ? "plain" : "warning";
  return (
    <small className={`signed ${look}`} role="status">
      <Icon name={SIGNS[look]} />
      {message}
    </small>
  );
}

import type { ReactNode } from "react";
import { PageHead } from "../../parts/PageHead";
import { ABOUT } from "./sentences";

interface Props {
  starting: boolean;
  start(): unknown;
  /** Why it did not start. */
  children: ReactNode;
}

/** What would be counted, and what never is. */
export function BeforeCounting({ starting, start, children }: Props) {
  return (
    <>
      <PageHead
        name="Usage"
        news="Nothing is counted until you start"
        actions={
          <button className="button primary" disabled={starting} onClick={() => start()}>
            {starting ? "Starting…" : "Start counting"}
          </button>
        }
      >
        <p>{ABOUT}</p>
        {children}
      </PageHead>
      <section className="section">
        <h2>Before counting starts</h2>
        <ul className="points">
          <li>
            Which program is in front, and whether someone is at the computer (a key, the mouse or touch in
            the last 5 minutes). Never what is in it: no window titles, websites, what you type or what is on
            screen. A browser is one app.
          </li>
          <li>
            Every program's processor, memory and disk use, once a minute, background programs and Windows
            services included.
          </li>
          <li>
            Internet per app is Windows' own record (Settings → Network & internet → Data usage): the last 30
            days are filled in when you start.
          </li>
          <li>
            Kept on this computer only: by hour for 14 days, by day for 90 days. Nothing is sent anywhere.
          </li>
          <li>
            Counted while Quelvane runs; when it is closed, asleep or locked, that time shows as not counted.
          </li>
          <li>Stop counting, or delete what was counted, at any time in Settings.</li>
        </ul>
      </section>
    </>
  );
}

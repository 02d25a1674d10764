import { Link } from "../../core/router";
import { showDate } from "../../formats/dates";

/** Where the figures come from. */
export function WhoseFigures({ internetFrom }: { internetFrom: string | null }) {
  return (
    <section className="section">
      <h2>Whose figures</h2>
      <ul className="points">
        <li>
          Time, processor, memory and disk: counted by Quelvane while it runs, every 5 seconds for what is in
          front and every minute for every program. Disk is all the input and output the system counts for a
          program, its network traffic included.
        </li>
        <li>
          Internet: Windows' own figures (Settings → Network & internet → Data usage), which Windows keeps
          about 30 days.{internetFrom && ` Shown from ${showDate(internetFrom)}.`}
        </li>
        <li>
          Battery: Windows' own estimate (Settings → System → Power & battery → Battery usage), each app's
          share of the battery used while on battery. Windows keeps 7 days. Your apps, and Windows' and
          services' as such: never another account's.
        </li>
        <li>
          "Screen on, nobody at it": no key, mouse or touch for 5 minutes and no program keeping the screen
          on. A program keeping the screen on (a video, a call) counts as in use: the system says only to an
          administrator which program it is.
        </li>
        <li>
          A browser is one app: never which websites. Stop counting, or delete what was counted, in{" "}
          <Link className="link" to="/settings">
            Settings
          </Link>
          .
        </li>
      </ul>
    </section>
  );
}

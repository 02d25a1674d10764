import type { AppUsage } from "../../core/features/usage";
import { showMinutes } from "../../formats/duration";
import { showSize } from "../../formats/numbers";
import { showName } from "../../formats/paths";
import { internetOf, showKind } from "./sentences";

const MOST = 10;
const BUSY_MS = 60_000;
const BUSY_BYTES = 10 * 1024 ** 2;

/** What used the most while nobody looked. */
export function Background({ apps }: { apps: AppUsage[] }) {
  const busy = apps
    .filter((app) => app.cpu_bg_ms >= BUSY_MS || (app.front_ms === 0 && internetOf(app) >= BUSY_BYTES))
    .sort((a, b) => b.cpu_bg_ms - a.cpu_bg_ms || internetOf(b) - internetOf(a))
    .slice(0, MOST);
  if (busy.length === 0) return null;
  return (
    <section className="section">
      <h2>In the background</h2>
      <div>
        <p>What used the most while another program was in front.</p>
        <ul>
          {busy.map((app) => (
            <li key={app.id} className="setting">
              <span>
                <strong>{showName(app.name)}</strong> · {showKind(app)}
                {app.to_check && " · to check"}
              </span>
              <span>
                {showMinutes(app.cpu_bg_ms)} of processor
                {internetOf(app) > 0 && ` · ${showSize(internetOf(app))} internet`}
                {app.memory_peak !== null && ` · up to ${showSize(app.memory_peak)}`}
              </span>
            </li>
          ))}
        </ul>
      </div>
    </section>
  );
}

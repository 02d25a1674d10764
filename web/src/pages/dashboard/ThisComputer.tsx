import { useEffect } from "react";
import { onWindows } from "../../core/platform";
import { Link } from "../../core/router";
import { useStore } from "../../core/store";
import { whileVisible } from "../../core/whileVisible";
import { app } from "../../stores/app";

/** Often enough for the core to measure the processor over all of the time in between. */
const ASK_EVERY_MS = 10_000;

/** How busy and how full the computer is. */
export function ThisComputer() {
  useEffect(() => whileVisible(app.fetchHealth, ASK_EVERY_MS), []);
  const health = useStore(app, (state) => state.systemHealth);
  if (!health) return null;
  return (
    <section className="section">
      <h2>This computer</h2>
      <dl className="figures">
        <div>
          <dt>Processor</dt>
          <dd>{Math.round(health.cpu_usage)}%</dd>
        </div>
        <div>
          <dt>Memory, of {health.memory_total_gb} GB</dt>
          <dd>{health.memory_used_gb} GB</dd>
        </div>
        <div>
          <dt>
            Disk, of {health.disk_total_gb} GB
            <small>
              <Link className="link" to={`/performance#${onWindows() ? "disks" : "large"}`}>
                See what fills the disk
              </Link>
            </small>
          </dt>
          <dd>{health.disk_used_gb} GB</dd>
        </div>
      </dl>
    </section>
  );
}

import { useStore } from "../../core/store";
import { showCount } from "../../formats/numbers";
import { app } from "../../stores/app";

/** What the program has done since it was installed. */
export function Totals() {
  const stats = useStore(app, (state) => state.stats);
  if (!stats) return null;
  const totals = {
    "Files monitored": stats.files_monitored,
    "Scans completed": stats.scans_completed,
    "Threats blocked": stats.threats_blocked,
    "Malware detected": stats.malware_detected,
  };
  return (
    <section className="section">
      <h2>So far</h2>
      <dl className="figures">
        {Object.entries(totals).map(([name, count]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{showCount(count)}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}

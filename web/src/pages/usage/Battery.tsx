import type { BatteryView } from "../../core/features/usage";
import { showDateAndTime, showTime } from "../../formats/dates";
import { showShare } from "../../formats/numbers";
import { showName } from "../../formats/paths";
import { Working } from "../../parts/Working";

const MOST = 10;
const WHOSE = { you: "yours", windows: "Windows and services" };

/** Who used the battery. */
export function Battery({ view }: { view: BatteryView | null }) {
  return (
    <section className="section">
      <h2>Battery (Windows' estimate)</h2>
      {view?.said && view.on_battery ? (
        <div>
          <p>
            Each app's share of the battery used while on battery
            {view.from && `, from ${showDateAndTime(view.from)}`}.
            {view.read_at && ` Windows' record as read at ${showTime(view.read_at)}.`}
            {view.screen_share !== null && (
              <small>The screen's part of it: {showShare(view.screen_share)}</small>
            )}
          </p>
          <ul>
            {view.apps.slice(0, MOST).map((app, at) => (
              <li key={at} className="setting">
                <span>
                  <strong>{showName(app.name)}</strong> · {WHOSE[app.whose]}
                </span>
                <span>{showShare(app.share)}</span>
              </li>
            ))}
          </ul>
        </div>
      ) : view ? (
        <p>{tell(view)}</p>
      ) : (
        <Working>Asking this computer…</Working>
      )}
    </section>
  );
}

function tell(view: BatteryView): string {
  if (!view.said) return view.why ? `This computer did not say: ${view.why}` : "This computer did not say.";
  return `Not on battery in this period${view.from ? ` (from ${showDateAndTime(view.from)})` : ""}.`;
}

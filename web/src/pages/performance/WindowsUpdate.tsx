import { isDate, showDateAndTime } from "../../formats/dates";
import { Working } from "../../parts/Working";
import { checks } from "../../stores/performance";
import { CheckedSection } from "./CheckedSection";

const PRESSING = ["Critical", "Important"];
const UP_TO_DATE = "Up to date";

/** The updates of the system itself. */
export function WindowsUpdate() {
  return (
    <CheckedSection
      title="Windows Update"
      check={checks.updates}
      rows={2}
      waiting={<Working>Asking Windows Update. This can take a few minutes.</Working>}
    >
      {({ status, last_check, pending_updates: pending }) => (
        <>
          <ul>
            <li className="row">
              <span>Status</span>
              <span>
                <span className={`status ${status === UP_TO_DATE ? "good" : "warning"}`}>{status}</span>
              </span>
            </li>
            <li className="row">
              <span>Last Checked</span>
              <span>
                {isDate(last_check) ? showDateAndTime(last_check, "utc") : "This computer did not say"}
              </span>
            </li>
          </ul>
          {pending.length > 0 && (
            <>
              <h3>Pending Updates ({pending.length})</h3>
              <ul>
                {pending.map(({ title, kb_id, severity }) => (
                  <li key={kb_id + title} className="row">
                    <span>{kb_id}</span>
                    <span>{title}</span>
                    <span className={PRESSING.includes(severity) ? "severity critical" : undefined}>
                      {severity}
                    </span>
                  </li>
                ))}
              </ul>
            </>
          )}
          {pending.length === 0 && status === UP_TO_DATE && <p>All updates installed</p>}
        </>
      )}
    </CheckedSection>
  );
}

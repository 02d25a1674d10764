import { Icon } from "../../parts/Icon";
import type { Outcome } from "./tell";

/** What something that people had done came to. */
export function OutcomeNotice({ of: { ok, headline, detail } }: { of: Outcome }) {
  return (
    <div className={`notice long ${ok ? "good" : "warning"}`} role="status">
      <Icon name={ok ? "check" : "warning"} />
      <div>
        <strong>{headline}</strong>
        {detail && <small>{detail}</small>}
      </div>
    </div>
  );
}

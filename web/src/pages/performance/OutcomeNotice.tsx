import { Notice } from "../../parts/Notice";
import type { Outcome } from "./sentences";

/** What something that people had done came to. */
export function OutcomeNotice({ of: { ok, headline, detail } }: { of: Outcome }) {
  return (
    <Notice tone={ok ? "good" : "warning"} role="status" isLong>
      <strong>{headline}</strong>
      {detail && <small>{detail}</small>}
    </Notice>
  );
}

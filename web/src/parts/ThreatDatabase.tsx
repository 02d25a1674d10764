import type { ReactNode } from "react";
import { cloudService } from "../core/cloudService";
import { useStore } from "../core/store";
import { NO_KNOWN_THREATS, showFeedAge, showKnownThreats } from "../formats/threatDatabase";
import { protection } from "../stores/protection";
import { ErrorText } from "./ErrorText";

interface Props {
  /** Why it could not be asked about. */
  error?: string | null;
  /** What can be done with it. */
  children?: ReactNode;
}

/** How much the cloud service's threat database knows. Nothing before the core has said it. */
export function ThreatDatabase({ error = null, children }: Props) {
  const state = useStore(protection, (all) => all);
  const exists = useStore(cloudService, (service) => service.exists);
  if (!state.loaded) return null;
  if (!exists)
    return (
      <section className="section">
        <h2>Threat Database</h2>
        <p>{NO_KNOWN_THREATS}</p>
      </section>
    );
  const known = showKnownThreats(state);
  const age = showFeedAge(state);
  const feeds = age
    ? `Threat feeds read ${age}. The count grows only when a feed brings a threat it does not know yet. `
    : "";
  return (
    <section className="section control">
      <h2>Threat Database</h2>
      <p>
        <strong>{known ?? "Not checked yet"}</strong>
        <small>
          {known
            ? `${feeds}Every scan checks files against it.`
            : "The app asks the Quelvane server about its threat database when it can reach it."}
        </small>
        <ErrorText>{error}</ErrorText>
      </p>
      {children}
    </section>
  );
}

import { useEffect, useState } from "react";
import { useStore } from "../core/store";
import { whileVisible } from "../core/whileVisible";
import { showName } from "../formats/paths";
import { Icon } from "../parts/Icon";
import { networkCutoff } from "../stores/networkCutoff";
import { CutoffDialog } from "./CutoffDialog";

const ASK_EVERY_MS = 5000;

/** On every page, for as long as the company keeps this computer off the network. Its details open by themselves, once
 * for each time. */
export function CutoffBanner() {
  const status = useStore(networkCutoff, (state) => state.value);
  const [closed, setClosed] = useState<string | null>(null);
  const [isAsked, setAsked] = useState(false);
  useEffect(() => whileVisible(networkCutoff.fetch, ASK_EVERY_MS), []);
  if (status?.on !== true) return null;

  const cutoff = status.since || "on";
  const company = status.organization ? showName(status.organization) : "Your company";
  const close = () => {
    setClosed(cutoff);
    setAsked(false);
  };
  return (
    <>
      <div className="banner critical" role="alert">
        <Icon name="offline" />
        <p>
          <strong>This computer is cut off from the network</strong> by {company}
          {status.trial && " (a trial)"}. It cannot reach the internet or other computers until it is given
          back.
        </p>
        <button className="button small" onClick={() => setAsked(true)}>
          Details
        </button>
      </div>
      {(isAsked || closed !== cutoff) && <CutoffDialog status={status} company={company} close={close} />}
    </>
  );
}

import { useState, type ReactNode } from "react";
import { invoke } from "../../core/call";
import type { StoppedSite, WebProtectionStatus } from "../../core/features/webProtection";
import { useStore } from "../../core/store";
import { showCompany } from "../../formats/company";
import { showName } from "../../formats/paths";
import { firstClick } from "../../parts/firstClick";
import { LongList } from "../../parts/LongList";
import { confirmation } from "../../stores/confirmation";
import { fleet } from "../../stores/fleet";
import { showIndianCount, tellState, tellTries, tellWhy } from "./sentences";
import type { Act } from "./WebProtectionPage";

interface Props {
  status: WebProtectionStatus;
  busy: string | null;
  act: Act;
}

/** What did not open, and why, with what a person may say to that. */
export function StoppedSites({ status, busy, act }: Props) {
  const { stopped, company, allowed_here: allowed } = status;
  const companyName = useStore(fleet, ({ value }) => showCompany(value));
  const [toldSafe, setToldSafe] = useState<string[]>([]);
  const tell = async (host: string) => {
    const told = await act(`tell ${host}`, () => invoke("report_safe_site", { host }));
    if (told) setToldSafe((hosts) => [...hosts, host]);
  };
  const times = `${showIndianCount(stopped.total)} ${stopped.total === 1 ? "time" : "times"}`;

  return (
    <>
      <header className="group">
        <h2>Sites stopped</h2>
        {stopped.sites.length > 0 && (
          <button
            className="button small"
            disabled={busy !== null}
            onClick={() => act("clear", () => invoke("forget_stopped_sites"))}
          >
            Clear the list
          </button>
        )}
      </header>
      <p className="aside">
        {stopped.total > 0 ? `${times} so far, on this computer, ` : "On this computer, "}
        whoever was using it. Kept here for 90 days.
        {company !== null && ` ${companyName} decides which sites are allowed.`}
      </p>
      {stopped.sites.length === 0 && (
        <p className="record">
          {tellState(status).state === "on" ? "None yet. A site it stops shows here, with why." : "None."}
        </p>
      )}
      <LongList
        items={stopped.sites.map((site) => ({ id: site.host, ...site }))}
        rowHeight={80}
        row={(site) => (
          <Stopped site={site}>
            {site.why !== "test" && !allowed.includes(site.host) && (
              <>
                {toldSafe.includes(site.host) ? (
                  <span role="status">Thank you. We will look at it.</span>
                ) : (
                  <button
                    className="button small"
                    title="Sends us the site's name, and nothing else"
                    disabled={busy !== null}
                    onClick={() => tell(site.host)}
                  >
                    Not a scam? Tell us
                  </button>
                )}
                {company === null && (
                  <button
                    className="button small"
                    disabled={busy !== null}
                    onClick={() => allow(site.host, act)}
                  >
                    Allow this site
                  </button>
                )}
              </>
            )}
          </Stopped>
        )}
      />
    </>
  );
}

function Stopped({ site, children }: { site: StoppedSite; children: ReactNode }) {
  return (
    <div className="record told wide">
      <div>
        <span className="name exact">{showName(site.host)}</span>
        <p>{tellWhy(site)}</p>
        <small className="quiet">{tellTries(site)}</small>
      </div>
      <div className="actions">{children}</div>
    </div>
  );
}

async function allow(host: string, act: Act) {
  const isSure = await confirmation.ask({
    title: `Allow ${showName(host)}?`,
    body:
      "Only if you are sure who runs it. A bank, the police, a courier or an electricity board never asks you to " +
      "allow a site. If someone on the phone or in a message told you to do this, stop: that is how the scam works. " +
      "This computer asks for an administrator.",
    confirm: "Allow this site",
    tone: "danger",
  });
  if (isSure) await act(host, () => invoke("allow_web_site", { host, allow: true }));
}

/** What the person allowed, where that is theirs to decide. */
export function AllowedSites({ status: { company, allowed_here: allowed }, busy, act }: Props) {
  if (company !== null || allowed.length === 0) return null;
  return (
    <section className="section">
      <h2>Allowed on this computer</h2>
      <div>
        <p>These open whatever Web Protection thinks of them.</p>
        {allowed.map((host) => (
          <div key={host} className="setting">
            <strong>{showName(host)}</strong>
            <button
              className="button small"
              disabled={busy !== null}
              onClick={firstClick(() => act(host, () => invoke("allow_web_site", { host, allow: false })))}
            >
              Stop allowing it
            </button>
          </div>
        ))}
      </div>
    </section>
  );
}

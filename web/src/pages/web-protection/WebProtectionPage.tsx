import { useEffect, useState } from "react";
import { invoke } from "../../core/call";
import type { CheckAnswer, WebProtectionStatus } from "../../core/features/webProtection";
import { useStore } from "../../core/store";
import { whileVisible } from "../../core/whileVisible";
import { showCompany } from "../../formats/company";
import { Answered } from "../../parts/Answered";
import { ErrorText } from "../../parts/ErrorText";
import { fleet } from "../../stores/fleet";
import { webProtection } from "../../stores/webProtection";
import { showIndianCount } from "./sentences";
import { AllowedSites, StoppedSites } from "./Sites";
import { StopScamSites } from "./StopScamSites";

const ASK_EVERY_MS = 5000;
const ABOUT =
  "Stops scam sites before they open, in every browser and program on this computer, for everyone who uses it";

/** Has something done, one thing at a time. `name` tells which, for as long as it takes. */
export type Act = (name: string, make: () => Promise<unknown>) => Promise<boolean>;

/** Whether scam sites open on this computer, and which ones did not. */
export default function WebProtectionPage() {
  const answer = useStore(webProtection, (state) => state);
  const [busy, setBusy] = useState<string | null>(null);
  const [checked, setChecked] = useState<CheckAnswer | null>(null);
  useEffect(() => void fleet.fetch(), []);
  // What was refused on an earlier visit is no news.
  useEffect(() => webProtection.set({ refused: null }), []);
  useEffect(() => whileVisible(webProtection.fetch, ASK_EVERY_MS), []);

  const act: Act = async (name, make) => {
    setBusy(name);
    const made = await webProtection.change(make);
    setBusy(null);
    return made;
  };
  const check = () => act("check", async () => setChecked(await invoke("check_web_protection")));
  const turn = (on: boolean) => {
    setChecked(null);
    return act("switch", () => invoke("set_web_protection", { on }));
  };

  const { value: view, error, refused } = answer;
  const status = view?.available ? view.status : null;
  if (view && !status) return <NotAvailable />;
  return (
    <div className="page">
      <header className="title">
        <h1>Web Protection</h1>
        <p>{ABOUT}</p>
        <ErrorText>{refused ?? (view && error)}</ErrorText>
      </header>
      {view && status ? (
        <>
          <StopScamSites status={status} goesPast={view.goes_past} {...{ busy, checked, check, turn, act }} />
          <StoppedSites status={status} busy={busy} act={act} />
          <AllowedSites status={status} busy={busy} act={act} />
          <Limits of={status} />
        </>
      ) : (
        <section className="section">
          <h2>Stop scam sites</h2>
          <Answered answer={answer} fetch={webProtection.fetch}>
            {() => null}
          </Answered>
        </section>
      )}
    </div>
  );
}

function NotAvailable() {
  return (
    <div className="page">
      <header className="title">
        <h1>Web Protection</h1>
        <p>
          Web Protection needs Quelvane's background service, which is not running on this computer. Restart
          the computer, then open this page again. If it still says this, install Quelvane again from your
          account.
        </p>
      </header>
      <p className="fine">{ABOUT}</p>
    </div>
  );
}

function Limits({ of: { brands, list_size: listed, company } }: { of: WebProtectionStatus }) {
  const member = useStore(fleet, (state) => state.value);
  let told = "only a workspace this computer is in is told of the sites it stops";
  if (company !== null || member?.enrolled) {
    told = `${showCompany(member)} is told only of the sites it stops: the name, when and why`;
  } else if (member) {
    told = "nothing about them leaves this computer, unless you press “Not a scam? Tell us”";
  }
  return (
    <section className="section">
      <h2>What it does, and what it cannot</h2>
      <ul className="points">
        <li>
          It stops sites that copy the names of {brands && `${brands} `}Indian banks, payment apps, government
          services, couriers and shops
          {listed > 0 && `, and the ${showIndianCount(listed)} sites on our list of known scams`}.
        </li>
        <li>A stopped site looks broken: the browser says it cannot be reached. A notification says why.</li>
        <li>It cannot know every scam site. A site that opens is not proven safe.</li>
        <li>It sees only the names of sites, never the page or what you type, and {told}.</li>
        <li>
          A VPN can look sites up by itself, past Web Protection. Check that it works while your VPN is on.
        </li>
      </ul>
    </section>
  );
}

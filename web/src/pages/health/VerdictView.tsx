import { invoke } from "../../core/call";
import type { HealthStatus, WebsitePlace, WebsiteVerdict } from "../../core/features/websiteCheck";
import { onWindows } from "../../core/platform";
import { Link } from "../../core/router";
import { showDateAndTime } from "../../formats/dates";
import { CopyButton } from "../../parts/CopyButton";
import { Dated } from "../../parts/Dated";
import { ErrorText } from "../../parts/ErrorText";
import { Folded } from "../../parts/Folded";
import { Icon, type IconName } from "../../parts/Icon";
import { useOpening } from "../../parts/useOpening";
import { toneOf } from "./HealthSection";

interface Props {
  verdict: WebsiteVerdict;
  /** When it came. */
  at: Date;
}

const ICONS: Record<HealthStatus, IconName> = {
  ok: "fine",
  warning: "warning",
  not_available: "warning",
  failing: "unsafe",
};

const PLACES: Record<WebsitePlace, string> = {
  date_time: "Open date and time settings",
  proxy: "Open proxy settings",
  windows_update: "Open Windows Update",
  sign_in: "Open the sign-in page",
};

/** What is wrong with a website, and what to do. */
export function VerdictView({ verdict, at }: Props) {
  const { status, title, why, steps, place, facts } = verdict;
  const places = useOpening((place: WebsitePlace) => invoke("open_for_website", { place }));

  return (
    <div className="verdict" role="status">
      <h3 className={`signed ${toneOf(status)}`}>
        <Icon name={ICONS[status]} />
        {title}
      </h3>
      <p>
        <Dated>{why}</Dated>
      </p>
      {steps.length > 0 && (
        <>
          <h3>What to do</h3>
          <ol className="points steps">
            {steps.map((step, number) => (
              <li key={number}>
                <Dated>{step}</Dated>
              </li>
            ))}
          </ol>
        </>
      )}
      <div className="actions">
        {place && (place === "sign_in" || onWindows()) && (
          <button className="button small" onClick={() => places.open(place)}>
            {PLACES[place]}
          </button>
        )}
        {steps.some((step) => step.includes("What's Watching")) && (
          <Link className="button small" to="/watching">
            Open What's Watching
          </Link>
        )}
        <CopyButton className="button small" text={asText(verdict, at)}>
          Copy this result
        </CopyButton>
      </div>
      <ErrorText>{places.error}</ErrorText>
      <Folded summary="What was seen">
        <ul>
          {facts.map(([label, value], at) => (
            <li key={at} className="row">
              <span>{label}</span>
              <span>
                <Dated>{value}</Dated>
              </span>
            </li>
          ))}
        </ul>
      </Folded>
    </div>
  );
}

function asText({ site, title, why, steps, facts }: WebsiteVerdict, at: Date): string {
  return [
    `Website check by Quelvane: ${site}, ${showDateAndTime(at)}`,
    "",
    title,
    why,
    "",
    ...steps.map((step, number) => `${number + 1}. ${step}`),
    "",
    ...facts.map(([label, value]) => `${label}: ${value}`),
  ].join("\n");
}

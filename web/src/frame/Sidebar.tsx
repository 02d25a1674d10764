import { platform } from "../core/platform";
import { Link, usePath } from "../core/router";
import { useStore } from "../core/store";
import { useMedia } from "../core/useMedia";
import { Dial } from "../parts/Dial";
import { Icon } from "../parts/Icon";
import { app } from "../stores/app";
import { protection } from "../stores/protection";
import { nextStep, STATUS } from "../stores/protectionStatus";
import { updates } from "../stores/updates";
import { destinations, NUMBERED_PAGES } from "./navigation";

/** Below it a page beside the open sidebar would be narrower than in the smallest window. */
const NARROW = "(max-width: 880px)";

export function Sidebar() {
  const path = usePath();
  const os = useStore(platform, (state) => state.os);
  const narrow = useMedia(NARROW);
  const collapsed = useStore(app, (state) => state.sidebarCollapsed) || narrow;

  /** Without its words, an item says them in its tooltip. */
  const hint = (label: string, keys?: string) =>
    collapsed ? [label, keys && `(${keys})`].filter(Boolean).join(" ") : keys;

  return (
    <aside className={collapsed ? "sidebar collapsed" : "sidebar"}>
      <nav className="nav">
        {destinations(os).map(({ label, path: to, icon }) => {
          const number = NUMBERED_PAGES.indexOf(to) + 1;
          return (
            <Link
              key={to}
              className="nav-item"
              to={to}
              title={hint(label, number ? `Ctrl+${number}` : undefined)}
              aria-label={label}
              aria-current={path === to ? "page" : undefined}
            >
              <Icon name={icon} />
              <span>{label}</span>
            </Link>
          );
        })}
      </nav>
      {path !== "/" && <Score />}
      <div className="nav-foot">
        <WhatsNew folded={collapsed} />
        {!narrow && (
          <button className="nav-item" title={hint("Expand the menu", "Ctrl+B")} onClick={app.toggleSidebar}>
            <Icon name="collapse" />
            <span>Collapse</span>
          </button>
        )}
      </div>
    </aside>
  );
}

/** The way to the release notes, which says when an update waits. */
function WhatsNew({ folded }: { folded: boolean }) {
  const path = usePath();
  const version = useStore(app, (state) => state.appVersion) || "…";
  const status = useStore(updates, (state) => state.status);
  const waits = status?.phase === "available" || status?.phase === "ready";
  const told = waits ? `Version ${status.available?.version} is available` : "What's new";
  return (
    <Link
      className={waits ? "nav-item waits" : "nav-item"}
      to="/whats-new"
      title={told}
      aria-label={folded ? told : undefined}
      aria-current={path === "/whats-new" ? "page" : undefined}
    >
      <Icon name="notes" />
      <span>
        v{version} · {waits ? "Update available" : "What's new"}
      </span>
    </Link>
  );
}

const OPENS = {
  "/": "Open the dashboard",
  "/quarantine": "Open Detection history",
  "/protection": "Open Protection",
};

/** The security score and what to do about it. The Dashboard tells both itself. It stands below the menu, which so has
 * its place on every page. */
function Score() {
  const state = useStore(protection, (all) => all);
  const { label, tone } = STATUS[state.overallStatus];
  const score = state.overallStatus === "unknown" ? null : state.securityScore;
  const step = nextStep(state);
  const page = step?.page ?? "/";
  const told = `Security score ${score ?? "—"} of 100, ${label}${step ? `: ${step.text}` : ""}. ${OPENS[page]}`;
  return (
    <Link className="score" to={page} aria-label={told} title={told}>
      <div className={`dial small ${tone}`}>
        <Dial score={score} small />
      </div>
      <span>
        <b>{score ?? "—"}</b>/100
        <br />
        {label}
      </span>
      {step && <span className="hint">{step.text}</span>}
    </Link>
  );
}

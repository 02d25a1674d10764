import { useEffect, useState } from "react";
import { askWindow, invoke } from "../core/call";
import { platform } from "../core/platform";
import { useStore } from "../core/store";
import { membershipOf } from "../formats/company";
import { Icon } from "../parts/Icon";
import { app } from "../stores/app";
import { fleet } from "../stores/fleet";
import { protection } from "../stores/protection";
import { STATUS } from "../stores/protectionStatus";
import { AccountControl } from "./AccountControl";
import { dragArea } from "./dragArea";

/** The bar at the top: it says how things stand, and moves the window. */
export function TitleBar() {
  const ownButtons = useStore(platform, (state) => state.os !== "macos");
  const version = useStore(app, (state) => state.appVersion);
  const status = STATUS[useStore(protection, (state) => state.overallStatus)];
  const [aiActive, setAiActive] = useState(false);

  useEffect(() => {
    invoke("get_ai_engine_status").then(
      ({ loaded }) => setAiActive(loaded),
      () => {},
    );
  }, []);

  return (
    <header className={ownButtons ? "titlebar own-buttons" : "titlebar"} {...dragArea}>
      <div className="brand">
        <img src="/logo.png" srcSet="/logo.svg" alt="Quelvane" />
        <b>QUELVANE</b>
        {version && <span className="quiet">v{version}</span>}
      </div>
      <div className="facts">
        <span className={`status ${status.tone}`} role="status">
          {status.label}
        </span>
        {aiActive && <span>AI Active</span>}
        <Membership />
      </div>
      <div className="titlebar-end">
        <AccountControl />
        {ownButtons && <WindowButtons />}
      </div>
    </header>
  );
}

/** Whose computer this is. */
function Membership() {
  const status = useStore(fleet, (state) => state.value);
  if (!status?.enrolled) return null;
  const told = status.own
    ? "This computer's security status shows there, to you and the people you share it with."
    : "This laptop reports its security status to your organisation.";
  return (
    <span className="membership" title={`${membershipOf(status)}. ${told} See Settings → Organisation.`}>
      {membershipOf(status)}
    </span>
  );
}

function WindowButtons() {
  return (
    <div className="window-controls">
      <button title="Minimize" onClick={() => askWindow("minimize")}>
        <Icon name="minimize" />
      </button>
      <button title="Maximize" onClick={() => askWindow("toggle_maximize")}>
        <Icon name="maximize" />
      </button>
      <button title="Close" onClick={() => askWindow("close")}>
        <Icon name="close" />
      </button>
    </div>
  );
}

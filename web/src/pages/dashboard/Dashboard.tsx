import { useEffect } from "react";
import { useStore } from "../../core/store";
import { whileVisible } from "../../core/whileVisible";
import { activity } from "../../stores/activity";
import { app } from "../../stores/app";
import { recentDetections } from "../../stores/detections";
import { foundFiles } from "../../stores/foundFiles";
import { protection } from "../../stores/protection";
import { scan } from "../../stores/scan";
import { scanHistory } from "../../stores/scanHistory";
import { LastScans } from "./LastScans";
import { Modules } from "./Modules";
import { OpenFindings } from "./OpenFindings";
import { Overview } from "./Overview";
import { Recent } from "./Recent";
import { ThisComputer } from "./ThisComputer";
import { Totals } from "./Totals";

const LOOK_EVERY_MS = 15_000;

/** How the computer stands, and what happened lately. */
export default function Dashboard() {
  const findings = useStore(protection, (state) => state.findings);
  // At once when something was found or decided.
  useEffect(() => whileVisible(look, LOOK_EVERY_MS), [findings]);

  return (
    <div className="page">
      <Overview />
      <OpenFindings />
      <Modules />
      <LastScans />
      <Recent />
      <Totals />
      <ThisComputer />
    </div>
  );
}

function look() {
  return Promise.all([
    foundFiles.fetch(),
    recentDetections.fetch(),
    activity.fetch(),
    scanHistory.fetch(),
    app.fetchStats(),
    scan.join(),
  ]);
}

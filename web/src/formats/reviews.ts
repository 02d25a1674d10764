import type { Detection } from "../core/features/findings";
import { counted } from "./numbers";
import { nameOf, showName } from "./paths";

export interface ToldReview {
  /** What happened. */
  title: string;
  /** How to know whether it is bad, and what to do then. */
  text: string;
  /** What marking it reviewed is for, and what it does. */
  marking: string;
}

/** Of known threats that left their places by themselves. */
export const FULL_SCAN_ADVISED: ToldReview = {
  title: "A Full Scan is advised",
  text: "A known threat left its place without being quarantined. A Full Scan shows whether it is elsewhere.",
  marking: "If you deleted it yourself, mark it reviewed. This advice then goes.",
};

/** What pages say first about detections that ask for a review: the gravest of them has the word. */
export function tellReviews(reviews: Detection[]): ToldReview {
  const alerts = reviews.filter(({ review }) => review === "alert");
  const locked = alerts.filter(({ threat_type }) => threat_type.toLowerCase() === "ransomware");
  const marking = `If all is well, mark the ${alerts.length === 1 ? "alert" : "alerts"} reviewed. This warning then goes`;
  if (locked.length > 0)
    return {
      title: "Something may be locking your files",
      text: `Many files in ${showPlaces(locked, "folder")} changed at once, as ransomware does. If they no longer open and that wasn't you, switch off this computer now: Quelvane can't stop it. Get help before you use it again. A backup brings the files back.`,
      marking: `${marking}, and the same ${locked.length === 1 ? "folder raises" : "folders raise"} no other until Quelvane is restarted.`,
    };
  if (alerts.length > 0)
    return {
      title: "An attack tool ran on this computer",
      text: `It was ${showPlaces(alerts, "program")}. Attackers use such tools, and so do people who look after computers. If nobody you trust started it, disconnect this computer from the internet now, and get help.`,
      marking: `${marking}.`,
    };
  return FULL_SCAN_ADVISED;
}

/** "Documents and 3 other folders": the one with the shortest path is the best known. Whoever attacks may have chosen its
 * name, which must not push away what to do now. */
function showPlaces(detections: Detection[], kind: string): string {
  const paths = new Set(detections.map(({ path }) => path));
  const [first, ...others] = [...paths].sort((one, other) => one.length - other.length);
  const more = others.length > 0 ? ` and ${counted(others.length, `other ${kind}`)}` : "";
  const name = [...nameOf(first!)];
  return showName(name.length > 40 ? `${name.slice(0, 40).join("")}…` : name.join("")) + more;
}

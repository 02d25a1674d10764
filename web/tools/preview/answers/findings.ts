import type { Detection, Exclusion, FindingsCommands, FoundFile } from "../../../src/core/features/findings";
import { asked, hoursAgo, many, remove } from "../asked";
import { quarantinedIds, threats } from "../threats";

const folder: Exclusion = {
  id: "a",
  kind: "folder",
  path: "/Users/rosa/Projects/renderer/node_modules",
  sha256: null,
  added_at: hoursAgo(300),
};
const file: Exclusion = {
  id: "b",
  kind: "file",
  path: "/Users/rosa/Tools/build-tools.bat",
  sha256: "00",
  added_at: hoursAgo(200),
};
export const exclusions = [folder, file];
/** With &excluded real-time protection leaves two folders out. */
if (asked.has("excluded"))
  for (const path of ["/Users/rosa/Downloads", "/Users/rosa/Documents/Tools"])
    exclusions.push({ ...folder, id: path, path });

const status = asked.get("status");
/** Of an attack only its note waits. */
const waits = (id: string) =>
  status === "threats" ? !quarantinedIds.includes(id) : status === "alerts" && id === threats[0]!.id;
const ACTIONS = ["reported", "reported", "allowed", "restored", "quarantined", "quarantined", "cleared"];
const detections = threats.map((threat, at): Detection => {
  const action = waits(threat.id) ? "reported" : ACTIONS[at]!;
  const still_there = waits(threat.id);
  return { ...threat, action, source: "scan:quick", ...(action === "reported" && { still_there }) };
});
const alerts = ["Documents", "Documents/Clients"].map(
  (folder, at): Detection => ({
    ...threats[0]!,
    id: `alert-${at}`,
    path: `/Users/rosa/${folder}`,
    name: "Ransomware Behavior Detected",
    threat_type: "ransomware",
    action: "alerted",
    source: null,
    review: "alert",
  }),
);
const gone: Detection = {
  ...threats[4]!,
  id: "gone",
  action: "reported",
  source: "realtime",
  still_there: false,
  review: "check",
};
const history = [
  ...(status === "alerts" ? alerts : []),
  ...(asked.get("list") === "reviews" ? [gone] : []),
  ...detections,
];

const STATES: Record<string, FoundFile["state"]> = {
  quarantined: "quarantined",
  allowed: "marked_safe",
  restored: "restored",
  cleared: "cleared",
};

/** With &carried there are exclusions of before. */
export const answers: FindingsCommands = {
  get_findings: () =>
    many(detections).map((each) => ({
      ...each,
      state: STATES[each.action] ?? (each.still_there ? "needs_action" : "gone"),
    })),
  get_detection_history: () => many(history),
  mark_detection_reviewed: ({ id }) => void delete history.find((each) => each.id === id)?.review,
  trust_reported_threat: () => file,
  exclude_reported_threat_folder: () => ({ exclusion: folder, cleared: [] }),
  list_exclusions: () => many(exclusions),
  choose_folder_to_exclude: () => "/Users/rosa/Downloads",
  add_excluded_folder({ folder: path }) {
    const added = { ...folder, id: path, path };
    exclusions.unshift(added);
    return added;
  },
  remove_exclusion: ({ id }) => remove(exclusions, id),
  carried_over_exclusions: () => (asked.has("carried") ? exclusions : []),
  keep_carried_over_exclusions: () => 2,
  forget_carried_over_exclusions() {},
};

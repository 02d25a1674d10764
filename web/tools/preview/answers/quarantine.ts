import type { QuarantineCommands } from "../../../src/core/features/quarantine";
import { hoursAgo, many, remove } from "../asked";
import { threats } from "../threats";
import { exclusions } from "./findings";

const items = threats.slice(2, 6).map(({ id, name, path, severity, detected_at }, at) => ({
  id,
  file_name: path.split("/").pop()!,
  original_path: path,
  threat_name: name,
  severity,
  quarantined_at: detected_at,
  size: 68 * 1000 ** at,
}));

export const answers: QuarantineCommands = {
  get_quarantine_items: () => many(items),
  quarantine_reported_threat: () => items[0]!,
  /** Another file has its name by now. */
  restore_quarantine_item({ itemId }) {
    const { original_path } = items.find(({ id }) => id === itemId)!;
    const path = original_path.replace(/(\.\w+)?$/, " (restored)$1");
    exclusions.unshift({ id: path, kind: "file", path, sha256: "00", added_at: hoursAgo(0) });
    remove(items, itemId);
  },
  delete_quarantine_item: ({ itemId }) => remove(items, itemId),
};

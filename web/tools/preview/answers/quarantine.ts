import type { QuarantineCommands } from "../../../src/core/features/quarantine";
import { many, remove } from "../asked";
import { threats } from "../threats";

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
  restore_quarantine_item: ({ itemId }) => remove(items, itemId),
  delete_quarantine_item: ({ itemId }) => remove(items, itemId),
};

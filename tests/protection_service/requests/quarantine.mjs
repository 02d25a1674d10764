// Files in quarantine. The service takes them out of the program's vault, with the vault's key.
import { createDecipheriv } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

export function addQuarantine(service) {
  /** By id: {item, content}. */
  service.quarantine = new Map();

  service.answer("import_quarantine", ({ item, vault_dir, key }) => {
    try {
      service.quarantine.set(item.id, { item, content: open(vault_dir, item.id, key) });
      return { done: true };
    } catch (error) {
      return { refused: error.message };
    }
  });
  service.answer("quarantine_list", () => ({ data: [...service.quarantine.values()].map(({ item }) => item) }));
  service.answer("quarantine_holds", ({ id }) => ({ data: service.quarantine.has(id) }));
  service.answer("quarantine_delete", ({ id }) => {
    service.quarantine.delete(id);
    return { done: true };
  });
  service.answer("quarantine_restore", ({ id }) => {
    const kept = service.quarantine.get(id);
    if (!kept) return { refused: "That file is not in quarantine." };
    writeFileSync(kept.item.original_path, kept.content, { flag: "wx" });
    service.quarantine.delete(id);
    return { done: true };
  });
}

/** AES-256-GCM, with the tag behind the content. */
function open(folder, id, key) {
  const sealed = readFileSync(join(folder, `${id}.vault`));
  const { nonce } = JSON.parse(readFileSync(join(folder, `${id}.meta`), "utf8"));
  const cipher = createDecipheriv("aes-256-gcm", Buffer.from(key, "hex"), Buffer.from(nonce));
  cipher.setAuthTag(sealed.subarray(-16));
  return Buffer.concat([cipher.update(sealed.subarray(0, -16)), cipher.final()]);
}

// Earlier versions of files: it truly holds what it is given.
import { createHash, randomUUID } from "node:crypto";

const sha256 = (content) => createHash("sha256").update(content).digest("hex");

export function addBackups(service) {
  const uploads = new Map();
  /** Every version with its `content`, in the order in which they were kept. */
  service.backups = [];
  const find = (id) => service.backups.find((version) => version.id === id);
  const told = ({ content, ...version }) => version;
  /** Tests put a function here that hears of every request once it is carried out, before its answer goes out. */
  service.onBackup = undefined;
  const answer = (op, give) =>
    service.answer(op, (request) => {
      const reply = give(request);
      service.onBackup?.(request);
      return reply;
    });

  answer("backup_begin", ({ original_path, size, backed_up_at }) => {
    const upload = randomUUID();
    uploads.set(upload, {
      original_path,
      size,
      backed_up_at,
      content: Buffer.alloc(0),
    });
    return { data: upload };
  });
  answer("backup_piece", ({ upload, offset, data }) => {
    const begun = uploads.get(upload);
    if (begun?.content.length !== offset) return { refused: "That piece does not belong here." };
    begun.content = Buffer.concat([begun.content, Buffer.from(data, "base64")]);
    return { done: true };
  });
  answer("backup_keep", ({ upload, sha256: announced }) => {
    const { original_path, size, backed_up_at, content } = uploads.get(upload) ?? {};
    if (content?.length !== size || sha256(content) !== announced)
      return { refused: "The backup did not arrive whole." };
    uploads.delete(upload);
    const now = new Date().toISOString().replace("Z", "+00:00");
    const earlier = service.backups.filter((version) => version.original_path === original_path);
    const version = {
      id: randomUUID(),
      original_path,
      version: 1 + Math.max(0, ...earlier.map((each) => each.version)),
      size_bytes: size,
      sha256: announced,
      backed_up_at: backed_up_at ?? now,
      received_at: now,
      content,
    };
    service.backups.push(version);
    return { data: { version: told(version), removed: null } };
  });
  answer("backup_abandon", ({ upload }) => {
    uploads.delete(upload);
    return { done: true };
  });
  answer("backup_read", ({ id, offset, len }) => {
    const version = find(id);
    if (!version) return { refused: "That version is no longer kept." };
    return {
      data: version.content.subarray(offset, offset + len).toString("base64"),
    };
  });
  answer("backup_list", () => ({ data: service.backups.map(told) }));
  answer("backup_delete", ({ id }) => {
    const version = find(id);
    if (!version) return { refused: "That version is no longer kept." };
    service.backups.splice(service.backups.indexOf(version), 1);
    return { data: told(version) };
  });
}

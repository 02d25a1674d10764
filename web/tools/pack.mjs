// Packs the built pages for the program: node pack.mjs DIST OUT
// Writes OUT/pages.bin (every file Brotli-compressed, one behind the other) and OUT/pages.inc (path, offset, size).
import { readFileSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { brotliCompressSync, constants } from "node:zlib";

const [dist, out] = process.argv.slice(2);

function filesBelow(folder) {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name);
    return entry.isDirectory() ? filesBelow(path) : [path];
  });
}

const pieces = [];
const rows = [];
let offset = 0;
for (const path of filesBelow(dist).sort()) {
  const packed = brotliCompressSync(readFileSync(path), { params: { [constants.BROTLI_PARAM_QUALITY]: 11 } });
  rows.push(`{"${path.slice(dist.length)}", ${offset}, ${packed.length}},`);
  pieces.push(packed);
  offset += packed.length;
}
writeFileSync(join(out, "pages.bin"), Buffer.concat(pieces));
writeFileSync(join(out, "pages.inc"), rows.join("\n") + "\n");

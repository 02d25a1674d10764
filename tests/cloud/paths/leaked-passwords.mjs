// The range service: lists how often each leaked password was seen, by the first five digits of its digest.
import { createHash } from "node:crypto";

export function addLeakedPasswords(cloud) {
  /** Password → how often it was seen. */
  cloud.leakedPasswords = new Map([["password", 52_256_179]]);

  cloud.answer("GET /range/*", ({ name }) => {
    // Every list holds others too.
    const lines = [`${"0".repeat(35)}:3`];
    for (const [password, count] of cloud.leakedPasswords) {
      const digest = createHash("sha1").update(password).digest("hex").toUpperCase();
      if (digest.startsWith(name)) lines.push(`${digest.slice(5)}:${count}`);
    }
    return { text: lines.join("\r\n") };
  });
}

// The threat database: digests of files, and how many it holds.

const harmlessTestFile = { threat_name: "EICAR-Test-File", severity: "low", family: "test" };

export function addThreats(cloud) {
  /** Digest in lower case → {threat_name, severity, family}. */
  cloud.threats = new Map([
    ["275a021bbfb6489e54d471899f7db9d1663fc695ec2fe2a2c4538aabf651fd0f", harmlessTestFile],
    ["44d88612fea8a8f36de82e1278abb02f", harmlessTestFile],
  ]);

  cloud.answer("POST /api/v1/desktop/threat/lookup", ({ body }) => ({
    json: body.hashes.map((hash) => {
      const threat = cloud.threats.get(hash.toLowerCase());
      return { hash, known: threat !== undefined, ...threat };
    }),
  }));
  cloud.answer("GET /api/health", () => ({
    json: { status: "ok", signatures: { signatures: cloud.threats.size, last_success_at: new Date().toISOString() } },
  }));
}

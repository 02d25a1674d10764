// Newer versions of the program with their release notes, and newer data for scanning.

export function addUpdates(cloud) {
  const offer = {
    version: "2026.12.1",
    download_url: "https://downloads.quelvane.invalid/2026.12.1",
    sha256: "0".repeat(64),
    size_bytes: 1024,
    released_at: "2026-12-01T00:00:00Z",
  };
  for (const kind of ["models", "signatures"]) {
    cloud.answer(`GET /api/v1/desktop/${kind}/latest`, ({ query }) => {
      return query.current === offer.version ? { status: 304 } : { json: offer };
    });
  }

  /** What the feed offers: {version, notes, pub_date, program, signature}, with the program's bytes; or nothing. */
  cloud.release = undefined;
  cloud.answer("GET /api/v1/desktop/update/darwin/x86_64/*", () => {
    if (!cloud.release) return { status: 204 };
    const { program, ...offer } = cloud.release;
    return { json: { ...offer, url: `${cloud.url}/programs/${offer.version}` } };
  });
  cloud.answer("GET /programs/*", () => {
    const { program } = cloud.release;
    return { text: program, headers: { "Content-Type": "application/octet-stream", "Content-Length": program.length } };
  });

  /** Every published version: {version, published_at, notes}, newest first. */
  cloud.releases = [
    {
      version: "0.4.16",
      published_at: "2026-11-20",
      notes: "## Scans\n\n- **Archives** inside archives are looked at\n- A full scan takes half the time",
    },
    { version: "0.4.15", published_at: "2026-10-02", notes: "Passwords can be brought along from other programs." },
  ];
  cloud.answer("GET /api/v1/desktop/releases", () => ({ json: { data: cloud.releases } }));
}

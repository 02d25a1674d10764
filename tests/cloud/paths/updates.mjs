// Newer data for scanning.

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
}

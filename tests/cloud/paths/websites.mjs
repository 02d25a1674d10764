// What the service sees of a website, from outside the asking computer's network.

export function addWebsites(cloud) {
  /** By host: {state, at, addresses, certificate: {sha256, until, issuer, problem}}. Any other has no address. */
  cloud.websites = {};

  cloud.answer("POST /api/v1/desktop/website-certificate", ({ body }) => ({
    json: { data: cloud.websites[body.host] ?? { state: "no_address" } },
  }));
  cloud.answer("GET /up", () => ({ text: "up" }));
}

// Sites that people say are no scam.

export function addSafeSites(cloud) {
  cloud.answer("POST /api/v1/desktop/web-protection/reports", ({ account }) => ({ status: account ? 204 : 401 }));
}

// What the service does regularly for people who are signed in: it hears which computer they use, and watches their
// address for data breaches.

const refused = { status: 401, json: { message: "Unauthenticated." } };
const oncePerDay = "Check now can be used once a day.";

export function addBreaches(cloud) {
  /** How the watch of everybody's address stands. */
  cloud.breachWatch = {
    state: "checked",
    checked_at: new Date(Date.now() - 30 * 3600e3).toISOString(),
    can_check_now: true,
    breaches: ["Harbour Books", "Paperlane", "Tin Post"].map((id, at) => ({
      id,
      date: `202${at + 1}-03-01`,
      domain: `${id.replace(" ", "").toLowerCase()}.example`,
      exposed: ["Email addresses", "Passwords"],
      description: `The customers of ${id} were copied and published.`,
    })),
    source: { name: "Tidemark", url: "https://tidemark.example" },
  };
  const status = ({ email }) => ({ ...cloud.breachWatch, email });

  cloud.answer("POST /api/v1/desktop/check-in", ({ account }) => (account ? { status: 204 } : refused));
  cloud.answer("GET /api/v1/desktop/breaches", ({ account }) => {
    return account ? { json: { data: status(account) } } : refused;
  });
  cloud.answer("POST /api/v1/desktop/breaches/check", ({ account }) => {
    if (!account) return refused;
    if (!cloud.breachWatch.can_check_now) return { status: 429, json: { data: status(account), message: oncePerDay } };
    cloud.breachWatch = { ...cloud.breachWatch, checked_at: new Date().toISOString(), can_check_now: false };
    return { json: { data: status(account) } };
  });
}

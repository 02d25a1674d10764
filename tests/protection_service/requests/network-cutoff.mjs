// A cut-off by the company: tests put it in place with cutOff(), and one release code ends it. By hand, a trial does:
//   curl -d '{"op":"network_cutoff_trial"}' ADDRESS

export function addNetworkCutoff(service) {
  service.releaseCode = "B3ZN-6YHF-2GLC";
  service.cutoff = { on: false };
  service.cutOff = (more = {}) => {
    service.cutoff = {
      on: true,
      since: new Date().toISOString(),
      organization: "Acme",
      by: "Ravi",
      contact: "ravi@example.org",
      reason: "A stolen laptop",
      trial: false,
      ends_at: null,
      wait_until: null,
      ...more,
    };
  };

  service.answer("network_cutoff_trial", () => {
    service.cutOff({ trial: true, ends_at: new Date(Date.now() + 600_000).toISOString() });
    service.releaseCode = "KIWI-KIWI-KIWI";
    return { done: true };
  });

  const letters = (code) => code.toUpperCase().replace(/[\s-]/g, "");
  service.answer("network_cutoff", () => ({ data: service.cutoff }));
  service.answer("network_cutoff_release", ({ code }) => {
    if (letters(code) !== letters(service.releaseCode)) return { refused: "That code is not right." };
    service.cutoff = { on: false };
    return { data: { said: "Network given back." } };
  });
}

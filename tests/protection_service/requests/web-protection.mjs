// Web protection, with a site that it stopped.

export function addWebProtection(service) {
  service.webProtection = {
    mode: "off",
    pointed: false,
    pointing_error: null,
    company: null,
    stopped: {
      sites: [
        {
          host: "acmebank-kyc.example.org",
          why: "brand",
          category: null,
          brand: "Acme Bank",
          words: ["kyc"],
          sign: "scam_words",
          times: 2,
          last_at: "2026-03-05T09:37:00Z",
        },
      ],
      total: 2,
    },
    allowed_here: [],
    brands: null,
    list_size: 184206,
  };

  service.answer("web_protection", ({ mode }) => {
    if (mode) Object.assign(service.webProtection, { mode, pointed: mode === "on" });
    return { data: service.webProtection };
  });
  service.answer("web_allow", ({ host, allow }) => {
    const others = service.webProtection.allowed_here.filter((each) => each !== host);
    service.webProtection.allowed_here = allow ? [...others, host] : others;
    return { done: true };
  });
  service.answer("web_forget", () => {
    service.webProtection.stopped = { sites: [], total: 0 };
    return { done: true };
  });
}

import type {
  StoppedSite,
  WebProtectionCommands,
  WebProtectionStatus,
} from "../../../src/core/features/webProtection";
import { asked, hoursAgo } from "../asked";

/** &web=on, off, starting, broken or company */
const state = asked.get("web");
const empty = asked.get("list") === "empty";

const brand = { why: "brand", brand: "Harbour Bank" };
const sites: StoppedSite[] = [
  {
    ...brand,
    host: "harbourbank-kyc-update.example",
    sign: "scam_words",
    words: ["kyc", "update"],
    times: 6,
    last_at: hoursAgo(3),
  },
  { ...brand, host: "harb0urbank.example", sign: "look_alike_letters", times: 1, last_at: hoursAgo(30) },
  { host: "free-tape-codecs.example", why: "listed", category: "malware", times: 2, last_at: hoursAgo(60) },
  { host: "test-site.quelvane.example", why: "test", times: 1, last_at: hoursAgo(90) },
];

const status: WebProtectionStatus = {
  mode: state === "off" ? "off" : "on",
  pointed: state === "on" || state === "company",
  pointing_error: state === "broken" ? "Another program answers on port 53." : "Starting.",
  company: state === "company" ? true : null,
  stopped: { sites: empty ? [] : sites, total: empty ? 0 : 41 },
  allowed_here: empty ? [] : ["marlow-finch-courier.example"],
  brands: null,
  list_size: 184206,
};

export const answers: WebProtectionCommands = {
  web_protection_status: () => ({
    available: state !== null,
    status: state === null ? null : status,
    goes_past: empty ? [] : [{ browser: "Northfield Browser", settings: "northfield://settings/security" }],
  }),
  set_web_protection({ on }) {
    status.mode = on ? "on" : "off";
    return status;
  },
  check_web_protection: () => (asked.has("offline") ? "offline" : "works"),
  open_web_test_site: () => {},
  report_safe_site: () => {},
  allow_web_site({ host, allow }) {
    status.allowed_here = status.allowed_here.filter((each) => each !== host);
    if (allow) status.allowed_here.push(host);
  },
  forget_stopped_sites() {
    status.stopped = { sites: [], total: 0 };
  },
};

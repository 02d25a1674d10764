import type {
  Leftover,
  RemovedItem,
  Removing,
  Watcher,
  WatchingCommands,
} from "../../../src/core/features/watching";
import { asked, hoursAgo } from "../asked";

const supported = asked.get("os") === "windows";

const own: Watcher = {
  id: "this-app",
  area: "this_app",
  verdict: "safe",
  title: "Quelvane (this app)",
  detail: "Signed in, not in a company",
  can:
    "Checks files by their fingerprints (hashes) with Quelvane's threat database, never the files themselves. It sends " +
    "the problems it meets, never a file's name or contents, a person's name or an email address. Signed in, it checks " +
    "in with this computer's name, system version and app version.",
  why: "Everything it shares is listed here and in Settings → Organisation.",
  known: false,
};

const watchers: Watcher[] = [
  {
    id: "proxy:1",
    area: "traffic",
    verdict: "not_safe",
    title: "Web traffic goes through Coupon Finder",
    detail: "127.0.0.1:8877, C:\\Users\\rosa\\AppData\\Local\\CouponFinder\\helper.exe",
    can: "See every site you open, and change what its pages show.",
    why: "It set itself as this computer's proxy, and its maker is not known.",
    known: false,
    path: "C:\\Users\\rosa\\AppData\\Local\\CouponFinder",
    removal: { by: "here" },
  },
  {
    id: "cert:1",
    area: "certificates",
    verdict: "not_safe",
    title: "Coupon Finder Root CA",
    detail: "SHA-256 5e 19 c0 7a 44 d1 8b 02 f6 3c",
    can: "Read pages that look private, your bank's among them.",
    why: "It was made on this computer, and Coupon Finder holds its key.",
    known: false,
    removal: { by: "here" },
  },
  {
    id: "extension:1",
    area: "browsers",
    verdict: "check",
    title: "Page Translator, in Northfield Browser",
    detail: "Extension kbfnbcaeplbcioakkpcpgfkobkghlhen",
    can: "Read and change every page you open.",
    why: "Extensions that translate need this. Keep it if you use it.",
    known: false,
  },
  {
    id: "remote:1",
    area: "remote_access",
    verdict: "check",
    title: "Harbour Remote Help",
    detail: "C:\\Program Files\\Harbour\\RemoteHelp.exe, running",
    can: "Show this screen to somebody else, and let them use it.",
    why: "It starts with Windows and waits for a connection.",
    known: false,
    path: "C:\\Program Files\\Harbour",
  },
  {
    id: "policy:1",
    area: "browsers",
    verdict: "check",
    title: "Search is set by a policy",
    detail: "Software\\Policies\\Northfield\\DefaultSearchProvider",
    can: "Send what you search for to somebody else.",
    why: "Companies set such policies. So do unwanted programs.",
    known: true,
  },
  own,
];

const leftovers: Leftover[] = [
  {
    id: "startup:1",
    kind: "startup",
    title: "Tape Deck Updater",
    detail: "C:\\Program Files\\TapeDeck\\update.exe",
    effect: "Windows looks for it at each start.",
    scope: "user",
    removal: { by: "here" },
  },
  {
    id: "service:1",
    kind: "service",
    title: "Old Scanner Service",
    detail: "C:\\Program Files\\OldScan\\svc.exe",
    effect: "Windows tries to start it, and logs an error.",
    scope: "computer",
    removal: { by: "admin" },
  },
  {
    id: "service:2",
    kind: "service",
    title: "Tape Helper Service",
    detail: "C:\\Windows\\tapehelp.exe",
    effect: "Windows tries to start it, and logs an error.",
    scope: "computer",
    removal: { by: "no", why: "It is Microsoft's or Windows' own, so Quelvane leaves it alone." },
  },
];

/** Kept from before with &removed, or by a removal. */
const removed: RemovedItem[] = !asked.has("removed")
  ? []
  : [
      {
        id: "proxy:0",
        kind: "proxy",
        title: "Old Office Proxy",
        detail: "proxy.office.example:3128",
        removed_at: hoursAgo(1),
        undo: { by: "here" },
      },
      {
        id: "cert:0",
        kind: "certificate",
        title: "Price Helper CA",
        detail: "SHA-256 0b 77 e2 9d 13 5a c8 40",
        removed_at: hoursAgo(24 * 14),
        undo: { by: "here" },
        watching: true,
      },
    ];

/** Takes the first away, and refuses the others. */
function removeFrom(items: (Watcher | Leftover)[], ids: string[]): Removing {
  const [first, ...others] = ids;
  const at = items.findIndex(({ id }) => id === first);
  const { id, title, detail } = items.splice(at, 1)[0]!;
  const item: RemovedItem = {
    id,
    kind: "proxy",
    title,
    detail,
    removed_at: hoursAgo(0),
    undo: { by: "here" },
  };
  removed.unshift(item);
  return {
    removed: [item],
    not_removed: others.map((other) => ({ id: other, why: "It changed since this page showed it." })),
  };
}

export const answers: WatchingCommands = {
  look_at_watchers: () => ({
    checked_at: hoursAgo(0),
    watchers: supported ? watchers : [own],
    leftovers: supported && asked.get("list") !== "empty" ? leftovers : [],
    // With &partly not everything could be read.
    not_read: asked.has("partly") ? ["Scheduled tasks"] : [],
    supported,
  }),
  set_watcher_known({ id, knownNow }) {
    watchers.find((each) => each.id === id)!.known = knownNow;
  },
  close_watcher: () => "It was closed.",
  remove_watchers: ({ ids }) => removeFrom(watchers, ids),
  remove_leftovers: ({ ids }) => removeFrom(leftovers, ids),
  removed_leftovers: () => removed,
  undo_leftover_removal() {
    throw "What's Watching puts things back on Windows only.";
  },
};

import type {
  Area,
  Leftover,
  LeftoverKind,
  Removal,
  RemovedItem,
  Verdict,
  Watcher,
} from "../../core/features/watching";

export const VERDICTS: Record<Verdict, { label: string; tone: string }> = {
  not_safe: { label: "Not so safe", tone: "critical" },
  check: { label: "Check", tone: "warning" },
  safe: { label: "Safe", tone: "" },
};

/** In the order in which they are shown. */
export const AREAS: [Area, string, string][] = [
  [
    "traffic",
    "Web traffic",
    "Where this computer's web traffic goes. A proxy sees every site visited through it.",
  ],
  [
    "certificates",
    "Encrypted traffic",
    "Certificate authorities outside Microsoft's list, and settings that switch certificate checks off: either lets someone read pages that look private.",
  ],
  [
    "browsers",
    "Browsers",
    "Policies set for your browsers, and extensions that can read every page you open.",
  ],
  [
    "remote_access",
    "Remote access and monitoring",
    "Programs that let someone see or control this screen, manage this computer, or record what is done on it.",
  ],
  [
    "management",
    "Who manages this computer",
    "A domain, Microsoft Entra ID or device management can install programs and change settings here.",
  ],
  ["this_app", "Quelvane", "What this app sends, and to whom."],
];

export const KINDS: Record<LeftoverKind, string> = {
  startup: "Start-up entry",
  task: "Scheduled task",
  service: "Service",
  proxy: "Proxy setting",
  environment: "Environment variable",
  browser_policy: "Browser policy",
  installed_entry: "Settings → Apps",
  certificate: "Certificate authority",
};

export const SCOPES = { user: "Your own setting.", computer: "The computer's setting." };

export const ACTIONS = {
  here: "Remove",
  admin: "Remove (this computer asks for an administrator)",
  close: "Close it",
};
export type Action = keyof typeof ACTIONS;

/** How it can be taken away from here, if it can. Only what is not safe is. */
export function actionOn({ verdict, removal }: Watcher): Action | null {
  return verdict === "not_safe" && removal && removal.by !== "no" ? removal.by : null;
}

/** Whether it goes and comes back by one click. */
export const isRemovable = (item: Watcher | Leftover) =>
  (!("verdict" in item) || item.verdict === "not_safe") &&
  (item.removal?.by === "here" || item.removal?.by === "admin");

const isCertificate = ({ area, id }: Watcher) => area === "certificates" && id.startsWith("cert:");
/** Then the system asks the person for each. */
export const isOwnCertificate = (watcher: Watcher) =>
  isCertificate(watcher) && watcher.removal?.by === "here";

export const CLOSING =
  "This program is not installed, so there is nothing to uninstall: Close it ends it, as you. Nothing is deleted, and there is no Undo. It can be started again.";

/** What happens when a watcher is taken away, or why it can't be. */
export function tellRemoval(watcher: Watcher): string | null {
  const { verdict, removal } = watcher;
  if (verdict !== "not_safe" || !removal) return null;
  if (removal.by === "no") return removal.why;
  if (removal.by === "close") return CLOSING;
  const note = isOwnCertificate(watcher)
    ? "This computer asks you to confirm, then it is removed. Undo, below, puts it back (this computer asks again)."
    : removal.by === "here"
      ? "Removed as you. Undo, below, puts it back."
      : "This computer asks for an administrator's permission, then it is removed. Undo, below, puts it back.";
  if (!isCertificate(watcher)) return note;
  return `${note} Remove it before the proxy, or with it (Remove all not so safe): once no web traffic goes through a program here, it is only to check, and not removed from here.`;
}

/** The same for what a removed program left behind. */
export function tellLeftoverRemoval(removal: Removal): string | null {
  switch (removal.by) {
    case "here":
      return "Removed at once, as you. Undo puts it back.";
    case "admin":
      return "This computer asks for an administrator's permission, then it is removed. Undo puts it back.";
    case "no":
      return removal.why;
    default:
      return null;
  }
}

export function undoLabel({ kind, undo }: RemovedItem): string {
  if (undo.by === "admin") return "Undo (this computer asks for an administrator)";
  return kind === "certificate" ? "Undo (this computer asks you to confirm)" : "Undo";
}

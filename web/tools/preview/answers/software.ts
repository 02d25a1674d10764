import type {
  App,
  AppStatus,
  SoftwareCommands,
  SoftwareView,
  UpdateRequest,
} from "../../../src/core/features/software";
import { asked, hoursAgo } from "../asked";

function app(
  name: string,
  publisher: string,
  status: AppStatus,
  versions: string,
  more: Partial<App> = {},
): App {
  const [installed, to] = versions.split(" ");
  return {
    id: name.replaceAll(" ", ""),
    name,
    publisher,
    installed: installed!,
    available: to ?? null,
    status,
    for_this_user: false,
    keys: [],
    ...(to && { offer: { to, new_major: false } }),
    ...more,
  };
}

function request(
  name: string,
  state: UpdateRequest["state"],
  more: Partial<UpdateRequest> = {},
): UpdateRequest {
  return {
    package: name.replaceAll(" ", ""),
    for_this_user: false,
    name,
    from: null,
    to: "2.10",
    state,
    attempts: 0,
    at: hoursAgo(1),
    last: null,
    ...more,
  };
}

const advisory = (cve: string, title: string, exploited = false) => ({
  advisory: { id: 1, title, cves: [cve], exploited, url: null },
});

const APPS: App[] = [
  app(
    "Tidemark Viewer",
    "Tidemark",
    "security_update",
    "11.0.3 11.0.7",
    advisory("CVE-2025-1182", "A picture can run code when it is opened", true),
  ),
  app("Ledger", "Marlow & Finch", "security_update", "8.1.2 8.2.0", {
    ...advisory("CVE-2025-0417", "Files from others can read your own"),
    for_this_user: true,
  }),
  app("Harbour Scan Suite", "Harbour Imaging", "end_of_life", "4.2 6.0", {
    offer: { to: "6.0", new_major: true },
  }),
  app("Paperlane Reader", "Paperlane", "update_available", "2.9 2.10"),
  app("Studio Notes", "Halvorsen", "update_available", "24.1 25.0", {
    offer: { to: "25.0", new_major: true },
  }),
  app("Chart Desk", "Northfield", "update_available", "1.18.2 1.19.0"),
  app("Tape Deck", "Northfield", "update_available", "3.3 3.4", { ignored: true }),
  ...Array.from({ length: 41 }, (_, at) => app(`Tool ${at + 1}`, "Northfield", "up_to_date", `1.${at}`)),
  app("Old Panel", "Harbour Imaging", "not_known", "7"),
];

const closeFirst: Partial<UpdateRequest> = {
  last: { kind: "needs_close", programs: ["viewer.exe", "viewer-helper.exe"] },
};
const view: SoftwareView = { check: null, failed: null, checking: false, updates: [] };
// &software=apps has a check that lists other programs.
if (asked.get("software") === "apps") {
  view.check = {
    checked_at: hoursAgo(0.2),
    winget: "1.9.25200",
    apps: APPS,
    store_apps: 23,
    unavailable: null,
  };
  view.updates = [
    request("Paperlane Reader", "running"),
    request("Chart Desk", "gave_up", {
      attempts: 3,
      last: {
        kind: "failed",
        reason: "wrong_signer",
        message: "The installer's signature is not Northfield's.",
        retry: false,
      },
    }),
  ];
}

export const answers: SoftwareCommands = {
  get_software_updates: () => view,
  check_software_updates() {
    if (view.check?.apps.length) return view;
    view.check = {
      checked_at: hoursAgo(0),
      winget: null,
      apps: [],
      store_apps: 0,
      unavailable: { kind: "not_windows" },
    };
    return view;
  },
  update_software({ package: id }) {
    const wanted = APPS.find((each) => each.id === id)!;
    view.updates = [
      ...view.updates,
      request(wanted.name, "waiting_to_close", { to: wanted.offer!.to, ...closeFirst }),
    ];
    return { ...view };
  },
  update_all_software: () => view,
  ignore_software_update() {
    throw "Database error: disk I/O error";
  },
  cancel_software_update({ package: id }) {
    view.updates = view.updates.filter((each) => each.package !== id);
    return { ...view };
  },
};

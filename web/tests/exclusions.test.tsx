import { act, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test } from "vitest";
import { ConfirmationDialog } from "../src/frame/ConfirmationDialog";
import { Exclusions } from "../src/pages/settings/Exclusions";
import { UncheckedFolders } from "../src/parts/UncheckedFolders";
import { confirmation } from "../src/stores/confirmation";
import { exclusions, mayExclude, watchedFolders } from "../src/stores/exclusions";
import { fakeCore, settle } from "./fakeCore";
import { progress, threat } from "./scans";

const stores = [exclusions, watchedFolders] as const;
const fresh = stores.map((store) => store.get());
beforeEach(() => stores.forEach((store, at) => store.set(fresh[at] as never)));

/** Downloads is a link to another disk. */
const WATCHED = [
  { folder: "/home/rosa/Downloads", place: "/data/arrived" },
  { folder: "/home/rosa/Documents", place: "/home/rosa/Documents" },
];

test.each([
  ["/data/arrived", "Files that arrive in Downloads"],
  ["/data", "Files that arrive in Downloads"],
  ["/home/rosa", "Files that arrive in Documents"],
  ["/home/rosa/Documents/Tools", "Files that arrive in Tools"],
  ["/home/rosa/Documents 2", null],
  ["/home/rosa/documents", null],
])("the question before %s is excluded says: %s", async (folder, arriving) => {
  fakeCore({ get_watched_folders: WATCHED });
  const answer = mayExclude(folder);
  await settle();
  const { body } = confirmation.get().question!;
  expect(body).toContain(`No scan will look into ${folder} any more.`);
  expect(/Files that arrive in [\w ]+?(?= will not be checked)/.exec(body!)?.[0] ?? null).toBe(arriving);
  confirmation.answer(false);
  expect(await answer).toBe(false);
});

test("when the watched folders aren't known, the question takes the excluded one for one of them", async () => {
  void mayExclude("/home/rosa/Tools");
  await settle();
  expect(confirmation.get().question!.body).toContain("Files that arrive there will not be checked either.");
});

test.each([
  [["/data/", "/home/rosa/Documents/a", "/data/arrived/b"], "Downloads and a"],
  [["a", "b", "c", "d"].map((name) => `/home/rosa/Documents/${name}`), "4 folders"],
  [["/home/rosa/Projects"], null],
])("of the exclusions %j real-time protection tells: %s", async (folders, told) => {
  const excluded = folders.map((path) => ({ id: path, kind: "folder", path }));
  const safe = { id: "safe", kind: "file", path: "/home/rosa/Documents/safe.sh" };
  fakeCore({ get_watched_folders: WATCHED, list_exclusions: [...excluded, safe] });
  await act(async () => void render(<UncheckedFolders />));
  const link = screen.queryByRole("link");
  expect(link?.textContent ?? null).toBe(told && `Excluded and not checked: ${told}`);
  if (told) expect(link!.getAttribute("href")).toBe("/settings#exclusions");
});

test("what is excluded can be told apart, and a folder that no longer is says what stays unchecked", async () => {
  const safe = (id: string, added_at: string) => ({ id, kind: "file", path: "/home/rosa/a.sh", sha256: id, added_at });
  const folder = { id: "f", kind: "folder", path: "/home/rosa/Tools", sha256: null, added_at: "" };
  const now = safe("now", "2025-03-07T14:30:00"), before = safe("before", "2025-03-07T14:29:00");
  const { answers } = fakeCore({ list_exclusions: [now, folder, before] });
  exclusions.set({ refused: "An old error" });
  await act(async () => void render(<Exclusions />));
  expect(screen.queryByText("An old error")).toBeNull();
  expect(screen.getByText("File marked safe as it was on 07-Mar-2025, 2:30 pm")).toBeTruthy();
  expect(screen.getByText("The same file as it was before: marked safe on 07-Mar-2025, 2:29 pm")).toBeTruthy();

  answers.remove_exclusion = null;
  answers.list_exclusions = [before];
  await userEvent.click(screen.getByLabelText("Remove /home/rosa/Tools"));
  expect(screen.getByRole("status").textContent).toMatch(/^Tools is no longer excluded\. What arrived there/);
  expect(screen.getByText("File marked safe as it was on 07-Mar-2025, 2:29 pm")).toBeTruthy();
});

test.each([
  [null, "/home/rosa/Tools", null],
  [null, "/home/rosa", null],
  ["same", "/home/rosa", null],
  ["same", "/home/rosa/copy", "same"],
])("what another exclusion covers is not said to be free: %s, %s", async (sha256, other, sameAs) => {
  const exclusion = (id: string, path: string, sha256: string | null) =>
    ({ id, kind: sha256 === null ? "folder" : "file", path, sha256, added_at: "" });
  const left = exclusion("b", other, sameAs);
  const { answers } = fakeCore({ list_exclusions: [exclusion("a", "/home/rosa/Tools", sha256), left] });
  await act(async () => void render(<Exclusions />));
  answers.remove_exclusion = null;
  answers.list_exclusions = [left];
  await userEvent.click(screen.getAllByLabelText("Remove /home/rosa/Tools")[0]!);
  expect(screen.getByRole("status").textContent).toBe(`Tools is still excluded, as ${other} is in this list.`);
});

test("a file that is released while others are checked is checked after them", async () => {
  const file = (id: string) => ({ id, kind: "file", path: `/home/rosa/${id}`, sha256: id, added_at: "" });
  const { answers, callsOf } = fakeCore({
    list_exclusions: [file("a"), file("b")],
    remove_exclusion: null,
    recheck_findings: 1,
    get_scan_progress: progress({ status: "scanning", scan_type: "recheck" }),
  });
  await act(async () => void render(<Exclusions />));
  await userEvent.click(screen.getByLabelText("Remove /home/rosa/a"));
  await userEvent.click(screen.getByLabelText("Remove /home/rosa/b"));
  expect(callsOf("recheck_findings")).toHaveLength(1);
  answers.get_scan_progress = progress({ status: "completed", scan_type: "recheck" });
  await waitFor(() => expect(callsOf("recheck_findings")).toHaveLength(2), { timeout: 3000 });
});

test.each([
  ["is checked again", "Quarantined"],
  ["waits while another scan runs", "Waits for a decision"],
])("a file that people no longer call safe %s", async (_, told) => {
  const file = { id: "a", kind: "file", path: "/home/rosa/a.sh", sha256: "a", added_at: "" };
  const found = (state: string, action: string) => [{ ...threat("a"), path: file.path, state, action }];
  const { answers } = fakeCore({
    list_exclusions: [file],
    get_findings: found("marked_safe", "allowed"),
    remove_exclusion() {
      answers.list_exclusions = [];
      answers.get_findings = found("needs_action", "reported");
    },
    get_scan_progress: progress({ status: "completed", scan_type: "recheck" }),
  });
  if (told === "Quarantined")
    answers.recheck_findings = () => ((answers.get_findings = found("quarantined", "quarantined")), 1);
  await act(async () => void render(<Exclusions />));
  await userEvent.click(screen.getByLabelText("Remove /home/rosa/a.sh"));
  await waitFor(() => expect(screen.getByRole("status").textContent).toBe(`a.sh is no longer excluded. ${told}.`));
});

test("a folder that was chosen in Settings is excluded only after a yes", async () => {
  const core = fakeCore({
    list_exclusions: [],
    get_watched_folders: WATCHED,
    choose_folder_to_exclude: "/data/arrived",
    add_excluded_folder: {},
  });
  await act(async () =>
    render(
      <>
        <Exclusions />
        <ConfirmationDialog />
      </>,
    ),
  );
  const choose = () => userEvent.click(screen.getByText("Exclude a folder"));
  await choose();
  await userEvent.click(await screen.findByText("Cancel"));
  expect(core.callsOf("add_excluded_folder")).toEqual([]);

  await choose();
  await userEvent.click(await screen.findByText("Exclude"));
  expect(core.callsOf("add_excluded_folder").map(({ args }) => args)).toEqual([{ folder: "/data/arrived" }]);
  // What was found there must not wait any more.
  expect(core.callsOf("recheck_findings")).toHaveLength(1);

  core.answers.choose_folder_to_exclude = () => Promise.reject("The system's folders cannot be excluded.");
  await choose();
  expect(screen.getByRole("alert").textContent).toBe("The system's folders cannot be excluded.");
});

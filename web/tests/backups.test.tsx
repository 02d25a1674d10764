import { act, cleanup, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test } from "vitest";
import type { BackupEntry, RestoreOutcome } from "../src/core/features/backups";
import { ConfirmationDialog } from "../src/frame/ConfirmationDialog";
import { Backups } from "../src/pages/protection/Backups";
import { tellNotMoved, tellRestored } from "../src/pages/protection/backupSentences";
import { backups } from "../src/stores/backups";
import { fakeCore, later, settle } from "./fakeCore";

const fresh = backups.get();
beforeEach(() => backups.set(fresh));

const PLAN = "/Users/rosa/Plan.docx";
const kept = (version: number, path = PLAN): BackupEntry => ({
  original_path: path,
  file_name: path.split("/").pop()!,
  size_bytes: 1536,
  backed_up_at: "2025-03-07T12:00:00+00:00",
  version,
});
const STATS = {
  total_files: 1,
  total_versions: 2,
  total_size_bytes: 3 * 1024 ** 3,
  max_versions: 5,
  protected: false,
  all_kept_for_days: 0,
  not_moved: 0,
};
const outcome = (some: Partial<RestoreOutcome>): RestoreOutcome => ({
  version: 2,
  kept_as: null,
  kept_new: false,
  removed: null,
  unchanged: false,
  could_not_keep: null,
  not_kept: false,
  ...some,
});

async function open(entries: BackupEntry[], answers: Record<string, unknown> = {}) {
  const core = fakeCore({ get_backup_stats: STATS, list_backups: () => [...entries], ...answers });
  await act(async () => {
    render(
      <>
        <Backups />
        <ConfirmationDialog />
      </>,
    );
    await settle();
  });
  return core;
}
const button = (label: string) =>
  screen.getAllByRole<HTMLButtonElement>("button").find((each) => each.textContent === label)!;
const press = (label: string) => userEvent.click(button(label));
const field = () => screen.getByLabelText<HTMLInputElement>("File to back up");

test("a pasted path is cleaned, and its file backed up", async () => {
  const entries: BackupEntry[] = [];
  const core = await open(entries, {
    backup_file: ({ path }: { path: string }) => {
      entries.push(kept(1, path));
      return kept(1, path);
    },
  });
  expect(screen.getByText(/^No backups yet\./)).toBeTruthy();
  await userEvent.type(field(), `  " ${PLAN} " `);
  await press("Back up");
  expect(core.callsOf("backup_file")[0]!.args).toEqual({ path: PLAN });
  expect(screen.getByText("Backed up Plan.docx as v1.")).toBeTruthy();
  expect(field().value).toBe("");
  expect(screen.getByText("Restore v1")).toBeTruthy();

  core.answers.backup_file = () => Promise.reject("No file was found at that path.");
  await userEvent.type(field(), "/none");
  await press("Back up");
  expect(screen.getByRole("alert").textContent).toBe(
    "Could not back up that file: No file was found at that path.",
  );
  expect(field().value).toBe("/none");
});

test("a restore asks, keeps what is there, and tells how to undo it", async () => {
  const answer = later();
  const versions = [2, 3, 4, 5, 6].map((version) => kept(version));
  const core = await open(versions, { restore_backup: () => answer.promise });
  await press("Restore v2");
  const question = within(screen.getByRole("alertdialog"));
  expect(question.getByText(/keeping it may remove the oldest, v3\./)).toBeTruthy();
  await userEvent.click(question.getByText("Restore v2"));
  expect(button("Restore v6").disabled).toBe(true);
  await act(async () => answer.resolve(outcome({ kept_as: 7, kept_new: true, removed: 3 })));
  expect(core.callsOf("restore_backup")[0]!.args).toEqual({ originalPath: PLAN, version: 2 });
  expect(screen.getByRole("status").textContent).toBe(
    "Restored v2 of Plan.docx. What it held before is kept as v7: restore that to undo this. The oldest version, v3, made room for it.",
  );
});

test("without keeping what the file holds, it is replaced only after a second question", async () => {
  const core = await open([kept(2)], { restore_backup: outcome({ could_not_keep: "The disk is full" }) });
  const restore = async (reply: string) => {
    await press("Restore v2");
    await userEvent.click(within(screen.getByRole("alertdialog")).getByText("Restore v2"));
    expect(screen.getByText(/could not be kept first: The disk is full\. Nothing has been/)).toBeTruthy();
    await userEvent.click(screen.getByText(reply));
  };
  await restore("Leave it as it is");
  expect(core.callsOf("restore_backup")).toHaveLength(1);
  expect(screen.getByText("Nothing was restored: Plan.docx is as it was.")).toBeTruthy();

  core.answers.restore_backup = ({ keepCurrent }: { keepCurrent?: boolean }) =>
    outcome(keepCurrent === false ? { not_kept: true } : { could_not_keep: "The disk is full" });
  await restore("Restore anyway");
  expect(screen.getByText(/What it held before was not kept, as you chose\./)).toBeTruthy();
});

test("the last version of a file is deleted after a question, and says so where the file was", async () => {
  const entries = [kept(1)];
  await open(entries, { delete_backup_version: () => void entries.pop() });
  await userEvent.type(field(), PLAN.toLowerCase());
  await userEvent.click(screen.getByRole("button", { name: "More for v1 of Plan.docx" }));
  await userEvent.click(screen.getByText("Delete v1"));
  expect(screen.getByText(/^It is the only version of Plan\.docx kept/)).toBeTruthy();
  await userEvent.click(within(screen.getByRole("alertdialog")).getByText("Delete v1"));
  expect(screen.getByText("Deleted v1 of Plan.docx. No version of it is kept now.")).toBeTruthy();
  expect(field().value).toBe("");
});

test("a number that means another version by now touches none", async () => {
  const entries = [kept(2), { ...kept(3), backed_up_at: "2025-03-08T12:00:00+00:00" }];
  const core = await open(entries);
  await press("Restore v2");
  entries.shift();
  entries[0] = { ...entries[0]!, version: 2 }; // the protection service took them over
  await userEvent.click(within(screen.getByRole("alertdialog")).getByText("Restore v2"));
  expect(screen.getByRole("alert").textContent).toMatch(
    /^Could not restore Plan\.docx: Its versions are others/,
  );
  expect(core.callsOf("restore_backup")).toHaveLength(0);
  expect(screen.queryByText("Restore v3")).toBeNull();
});

test("what was done while nobody looked is told when they come back, once", async () => {
  const answer = later();
  const core = await open([kept(2)], { restore_backup: () => answer.promise });
  await press("Restore v2");
  await userEvent.click(within(screen.getByRole("alertdialog")).getByText("Restore v2"));
  cleanup();
  await open([kept(2)], core.answers);
  expect(button("Restore v2").disabled).toBe(true);
  cleanup();
  await act(async () => answer.reject("The disk is full"));
  await open([kept(2)]);
  expect(screen.getByRole("alert").textContent).toBe("Could not restore Plan.docx: The disk is full");
  cleanup();
  await open([kept(2)]);
  expect(screen.queryByRole("alert")).toBeNull();
});

test("a path that is typed during a backup stays", async () => {
  const answer = later();
  await open([], { backup_file: () => answer.promise });
  await userEvent.type(field(), PLAN);
  await press("Back up");
  await userEvent.type(field(), "2");
  await act(async () => answer.resolve(kept(1)));
  expect(field().value).toBe(`${PLAN}2`);
});

test("the last good list stays when it can't be read again", async () => {
  const { answers } = await open([kept(1)]);
  expect(screen.getByText("3072.0 MB")).toBeTruthy();
  answers.list_backups = () => Promise.reject("poisoned lock");
  await press("Refresh");
  expect(screen.getByRole("alert").textContent).toBe("Could not read the backups: poisoned lock");
  expect(screen.getByText("Restore v1")).toBeTruthy();
});

test.each([
  [{ unchanged: true, kept_as: 2 }, "Plan.docx already holds v2: nothing was changed."],
  [{}, "Restored v2 of Plan.docx. There was no file there, so there was nothing to keep."],
  [{ kept_as: 4 }, "What it held before was already kept as v4: restore that to undo this."],
])("what a restore did: %j", (some, told) => {
  expect(tellRestored(kept(2), outcome(some))).toContain(told);
});

test("versions that the service does not have yet", () => {
  expect(tellNotMoved(1)).toMatch(/^1 version kept .* it is not listed, .* could delete it\. Moving/);
  expect(tellNotMoved(3)).toMatch(/^3 versions kept .* they are not listed, .* could delete them\. Moving/);
});

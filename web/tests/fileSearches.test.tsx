import { act, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test } from "vitest";
import type { FileSearchProgress, ListedFile } from "../src/core/features/cleanup";
import { platform } from "../src/core/platform";
import { tellLeftOut, tellProgress } from "../src/formats/fileSearches";
import { ConfirmationDialog } from "../src/frame/ConfirmationDialog";
import { DuplicateFiles } from "../src/pages/performance/DuplicateFiles";
import { LargeFiles } from "../src/pages/performance/LargeFiles";
import { duplicateFiles, largeFiles } from "../src/stores/fileSearches";
import { fakeCore, later, settle } from "./fakeCore";

const stores = [largeFiles, duplicateFiles] as const;
const fresh = stores.map((store) => store.get());
beforeEach(() => stores.forEach((store, at) => store.set(fresh[at] as never)));

const file = (path: string): ListedFile => ({
  id: path,
  path,
  name: path.split("/").pop()!,
  folder: "/Users/rosa",
  size_bytes: 1024 ** 3,
  modified: "2025-03-07T08:00:00+00:00",
});
const counts = { looked_at: 7, not_read: 0, left_out: 0, stopped: false };
const large = (...files: ListedFile[]) => ({ root: "/", min_bytes: 1024 ** 2, files, more: 0, ...counts });
const duplicates = (...groups: ListedFile[][]) => ({
  roots: ["/Users/rosa"],
  min_bytes: 102400,
  groups: groups.map((files, at) => ({ id: `group-${at}`, size_bytes: 1024 ** 3, files })),
  more_groups: 0,
  cut: false,
  ...counts,
});

const show = () =>
  render(
    <>
      <LargeFiles drive="/" />
      <DuplicateFiles />
      <ConfirmationDialog />
    </>,
  );
const press = (label: string | RegExp) => userEvent.click(screen.getByRole("button", { name: label }));
const confirm = () =>
  userEvent.click(within(screen.getByRole("alertdialog")).getByText("Move to the Recycle Bin"));
const refuse = ({ ids }: { ids: string[] }) => ({
  deleted: [],
  not_deleted: ids.map((id) => ({ id, why: "It stays." })),
  freed_bytes: 0,
});

test("a search goes on while people look at another page, and can be stopped when they are back", async () => {
  const answer = later<unknown>();
  const core = fakeCore({ find_large_files: () => answer.promise, stop_file_search: null });
  const page = show();
  await press("Find on /");
  page.unmount();

  show();
  const progress = { phase: "looking", files_total: 0, bytes_done: 0, bytes_total: 0, folder: "/opt" };
  act(() => core.emit("files://progress", { ...progress, tool: "duplicates", files: 1 }));
  expect(screen.getByText("Starting…")).toBeTruthy();
  act(() => core.emit("files://progress", { ...progress, tool: "large", files: 1204 }));
  expect(screen.getByText("Looked at 1,204 files.")).toBeTruthy();
  await press("Stop");
  expect(core.callsOf("stop_file_search")).toEqual([
    { command: "stop_file_search", args: { tool: "large" } },
  ]);

  await act(async () => {
    answer.resolve({ ...large(file("/a")), stopped: true });
    await settle();
  });
  expect(screen.getByText("Stopped: this is what was found before it stopped.")).toBeTruthy();
  expect(screen.queryByText("Stop")).toBeNull();
});

test("whoever chooses no folder, or whose search fails, keeps what was found before", async () => {
  const { answers } = fakeCore({ find_large_files: large(file("/a")) });
  show();
  await press("Find on /");
  answers.find_large_files = null;
  await userEvent.click(screen.getAllByText("Choose a folder…")[0]!);
  expect(screen.getByLabelText("Choose a")).toBeTruthy();
  delete answers.find_large_files;
  await press("Find on /");
  expect(screen.getByRole("alert").textContent).toBe("The search did not run: find_large_files is not there");
  expect(screen.getByLabelText("Choose a")).toBeTruthy();
});

test("chosen files are moved after a question, and those that stay say why", async () => {
  const { answers, callsOf } = fakeCore({
    find_large_files: large(file("/film"), file("/Film"), file("/c")),
    delete_found_files: refuse,
  });
  show();
  await press("Find on /");
  await userEvent.click(screen.getByLabelText("Choose Film"));
  expect(screen.getByLabelText<HTMLInputElement>("Choose film").checked).toBe(false);

  await press("Move 1 to the Recycle Bin (1.0 GB)");
  await userEvent.click(screen.getByText("Cancel"));
  expect(callsOf("delete_found_files")).toEqual([]);

  await press("Move 1 to the Recycle Bin (1.0 GB)");
  await confirm();
  expect(callsOf("delete_found_files")[0]!.args).toEqual({ tool: "large", ids: ["/Film"] });
  expect(screen.getByRole("status").textContent).toBe("1 not moved:Film: It stays.");

  answers.delete_found_files = { deleted: ["/Film"], not_deleted: [], freed_bytes: 1024 ** 3 };
  await press("Move 1 to the Recycle Bin (1.0 GB)");
  await confirm();
  expect(screen.getByRole("status").textContent).toMatch(/^Moved 1 file \(1\.0 GB\) to the Recycle Bin/);
  expect(screen.queryByLabelText("Choose Film")).toBeNull();
  expect(screen.getByLabelText("Choose film")).toBeTruthy();
});

test("of each group one copy stays, the one that people keep", async () => {
  const { answers, callsOf } = fakeCore({
    find_duplicate_files: duplicates([file("/a"), file("/b")], [file("/c"), file("/d"), file("/e")]),
    delete_found_files: refuse,
  });
  show();
  await press("Find duplicates in your folders");
  expect(screen.getByText("2 files have copies: moving every copy but one frees 3.0 GB.")).toBeTruthy();
  await userEvent.click(screen.getByLabelText("Keep /b"));
  await press("Move the other copy to the Recycle Bin");
  await confirm();
  await press("Move every other copy to the Recycle Bin (3, 3.0 GB)");
  await confirm();
  expect(callsOf("delete_found_files").map(({ args }) => (args as { ids: string[] }).ids)).toEqual([
    ["/a"],
    ["/a", "/d", "/e"],
  ]);

  answers.delete_found_files = { deleted: ["/a"], not_deleted: [], freed_bytes: 1 };
  await press("Move the other copy to the Recycle Bin");
  await confirm();
  expect(screen.queryByLabelText("Keep /b")).toBeNull();
  expect(screen.getByLabelText("Keep /c")).toBeTruthy();
});

test("where no file can be moved, the results say so and give each file's location", async () => {
  platform.set({ os: "macos" });
  fakeCore({
    find_large_files: large(file("/film")),
    find_duplicate_files: duplicates([file("/a"), file("/b")]),
  });
  show();
  await press("Find on /");
  await press("Find duplicates in your folders");
  expect(screen.getAllByText(/^Quelvane can't move files here\./)).toHaveLength(2);
  for (const path of ["/film", "/a", "/b"])
    expect(screen.getByLabelText(`Copy the location ${path}`)).toBeTruthy();
  expect(document.querySelector(".tick")).toBeNull();
  expect(document.body.textContent).not.toMatch(/Recycle Bin|[Cc]hoose a/);
});

test("the core is asked about no more files at once than it takes", async () => {
  const { callsOf } = fakeCore({ delete_found_files: refuse });
  await duplicateFiles.move(Array.from({ length: 2100 }, (_, at) => file(`/${at}`)));
  const asked = callsOf("delete_found_files").map(({ args }) => (args as { ids: string[] }).ids.length);
  expect(asked).toEqual([1000, 1000, 100]);
  expect(duplicateFiles.get().moved?.lines).toHaveLength(2100);
});

test.each<[Partial<FileSearchProgress>, ReturnType<typeof tellProgress>]>([
  [{ phase: "looking", files: 1 }, { text: "Looked at 1 file." }],
  [
    { phase: "comparing", files: 30, files_total: 1200 },
    { text: "Comparing files of the same size: 30 of 1,200.", percent: 3 },
  ],
  [
    { phase: "reading", bytes_done: 3072, bytes_total: 2048 },
    { text: "Reading the files that start the same: 3.0 KB of 2.0 KB.", percent: 100 },
  ],
  [
    { phase: "reading", bytes_done: 0, bytes_total: 0 },
    { text: "Reading the files that start the same: 0 B of 0 B.", percent: undefined },
  ],
])("progress reads as people would say it", (progress, told) => {
  expect(tellProgress(progress as FileSearchProgress)).toEqual(told);
});

test("what was left out is told, and nothing when nothing was", () => {
  expect(tellLeftOut(large())).toEqual([]);
  expect(tellLeftOut({ ...duplicates(), not_read: 1, left_out: 2, cut: true, more_groups: 3 })).toEqual([
    "1 folder this computer did not let Quelvane read.",
    "2 links and cloud files were left out.",
    "More files than one search compares: choose a smaller folder to look through the rest.",
    "3 more groups of copies, freeing less, are not listed.",
  ]);
});

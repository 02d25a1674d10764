import type {
  CleanupCommands,
  DiskUsage,
  DuplicateGroup,
  FileTool,
  JunkSummary,
  ListedFile,
} from "../../../src/core/features/cleanup";
import { asked, many } from "../asked";
import { tell } from "../events";

const MB = 1024 ** 2;
const GB = 1024 ** 3;
/** With &search=running a search never ends. */
const searches = asked.get("search");
const never = () => new Promise<never>(() => {});

const file = (path: string, size_bytes: number, modified: string): ListedFile => ({
  id: path,
  path,
  name: path.split("/").pop()!,
  folder: path.split("/").slice(0, -1).join("/"),
  size_bytes,
  modified,
});

const largeFiles = [
  file("/Users/rosa/Movies/Harbour/Takes/harbour-master-take-4.mov", 41.2 * GB, "2025-01-12T09:12:00+00:00"),
  file("/Users/rosa/Documents/Old computer/archive-2019.zip", 18.6 * GB, "2021-06-03T14:40:00+00:00"),
  file("/Users/rosa/Downloads/studio-disk.img", 12 * GB, "2025-02-27T18:02:00+00:00"),
  file("/Users/rosa/Movies/Harbour/Takes/harbour-master-take-3.mov", 9.8 * GB, "2025-01-12T08:31:00+00:00"),
  file("/Users/rosa/Music/Instruments/Strings/samples.pack", 7.4 * GB, "2024-11-19T20:15:00+00:00"),
  file("/Users/rosa/Music/Instruments/Brass/samples.pack", 6.1 * GB, "2024-11-19T20:11:00+00:00"),
];

const copies = (size_bytes: number, ...files: [path: string, modified: string][]): DuplicateGroup => ({
  id: `${size_bytes}-${files[0]![0]}`,
  size_bytes,
  files: files.map(([path, modified]) => file(path, size_bytes, modified)),
});
const groups = [
  copies(
    1.5 * GB,
    ["/Users/rosa/Movies/Harbour/opening-night.mov", "2024-09-14T21:00:00+00:00"],
    ["/Users/rosa/Desktop/To send/opening-night.mov", "2024-10-02T10:00:00+00:00"],
  ),
  copies(
    48.1 * MB,
    [
      "/Users/rosa/Documents/Clients/Halvorsen/2024/Contracts/Signed/lease-agreement-final.pdf",
      "2024-03-18T10:00:00+00:00",
    ],
    ["/Users/rosa/Downloads/lease-agreement-final.pdf", "2024-03-21T10:00:00+00:00"],
    ["/Users/rosa/Downloads/lease-agreement-final (1).pdf", "2024-04-04T10:00:00+00:00"],
  ),
];

const LOOKING = {
  phase: "looking",
  files: 48_210,
  files_total: 0,
  bytes_done: 0,
  bytes_total: 0,
  folder: "/Users/rosa/Documents/Clients/Halvorsen/2024/Contracts",
} as const;
const READING = {
  ...LOOKING,
  phase: "reading",
  files: 0,
  bytes_done: 1.2 * GB,
  bytes_total: 3.9 * GB,
  folder: "",
} as const;

const stops: Partial<Record<FileTool, () => void>> = {};

/** Ends at once, or with &search=running when it is stopped. */
async function search<Found>(tool: FileTool, found: Found): Promise<Found> {
  if (searches !== "running") return found;
  tell("files://progress", { tool, ...(tool === "large" ? LOOKING : READING) });
  await new Promise<void>((stop) => (stops[tool] = stop));
  return { ...found, stopped: true };
}

const junk: JunkSummary = {
  total_files: 812,
  total_size_bytes: 1.8 * GB,
  categories: [
    { name: "Temporary Files", file_count: 741, size_bytes: 1.6 * GB, folder_count: 0 },
    { name: "Log Files", file_count: 71, size_bytes: 204.6 * MB, folder_count: 0 },
  ],
  files: Array.from({ length: 812 }, (_, at) => ({
    path: `/tmp/render-${at}.part`,
    size_bytes: (1.8 * GB) / 812,
    category: at < 741 ? "Temporary Files" : "Log Files",
    file_count: 1,
    folder: false,
  })),
  in_use_files: 0,
  in_use_bytes: 0,
  in_use_folders: 0,
  in_use_folder_bytes: 0,
  recent_bytes: 212.4 * MB,
  folders_not_checked: 0,
};
const noJunk = { ...junk, total_files: 0, total_size_bytes: 0, categories: [], files: [] };
/** &junk=none has no junk, and &junk=cleaning cleans for ever. */
let junkIsGone = asked.get("junk") === "none";

const browsers = [
  { browser: "Google Chrome", cache_size_bytes: 812.4 * MB },
  { browser: "Mozilla Firefox", cache_size_bytes: 96.1 * MB },
];

const drive = (name: string, used_bytes: number, free_bytes: number): DiskUsage => ({
  drive: name,
  total_bytes: used_bytes + free_bytes,
  used_bytes,
  free_bytes,
  usage_percent: (100 * used_bytes) / (used_bytes + free_bytes),
  top_folders: [],
});
const drives = [drive("/", 312.4 * GB, 181.2 * GB), drive("/Volumes/Archive", 1.4 * 1024 * GB, 491.3 * GB)];
const folder = (path: string, size_bytes: number) => ({ path, name: path.split("/").pop()!, size_bytes });

type Answers = { [Name in keyof CleanupCommands]: (...args: Parameters<CleanupCommands[Name]>) => unknown };

export const answers: Answers = {
  find_large_files: ({ drive, minMb }) =>
    search("large", {
      root: drive ?? "/Users/rosa/Movies",
      min_bytes: minMb * MB,
      files: many(largeFiles),
      more: 61,
      looked_at: 1_284_911,
      not_read: 14,
      left_out: 2310,
      stopped: false,
    }),
  find_duplicate_files: () =>
    search("duplicates", {
      roots: ["/Users/rosa/Documents", "/Users/rosa/Downloads"],
      min_bytes: 102_400,
      groups: many(groups),
      more_groups: 0,
      looked_at: 18_204,
      not_read: 0,
      left_out: 0,
      cut: false,
      stopped: false,
    }),
  stop_file_search: ({ tool }) => stops[tool]?.(),
  delete_found_files: ({ ids }) => ({
    deleted: [],
    not_deleted: ids.map((id) => ({
      id,
      why: "Only a file on this computer's own drives is deleted from here.",
    })),
    freed_bytes: 0,
  }),
  scan_junk: () => (junkIsGone ? noJunk : junk),
  clean_junk() {
    const half = { files_cleaned: 406, bytes_freed: 0.9 * GB, files_left: 0, bytes_left: 0 };
    tell("junk://progress", half);
    if (asked.get("junk") === "cleaning") return never();
    junkIsGone = true;
    return { files_cleaned: 809, bytes_freed: 1.7 * GB, files_left: 3, bytes_left: 14.2 * MB };
  },
  scan_browsers: () =>
    browsers.map((each) => ({ ...each, cache_paths: ["/Users/rosa/.cache"], found: true })),
  clean_browser({ browser }) {
    const cleaned = browsers.find((each) => each.browser === browser);
    const cleaned_bytes = cleaned?.cache_size_bytes ?? 0;
    if (cleaned) cleaned.cache_size_bytes = 0;
    return { browser, cleaned_bytes, files_removed: 1204, files_left: 0, bytes_left: 0 };
  },
  get_disk_drives: () => drives,
  analyze_disk_usage: ({ root }) => ({
    ...(drives.find((each) => each.drive === root) ?? drives[0]!),
    top_folders: [
      folder("/Library", 41.3 * GB),
      folder("/Users", 12.8 * GB),
      folder("/opt", 6.4 * GB),
      folder("/private", 1.1 * GB),
    ],
  }),
};

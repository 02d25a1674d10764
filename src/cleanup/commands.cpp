/*
 * Binds the names of the cleanup commands to the functions that do the work, and hands the stop
 * token of the app's tasks to the scans and cleanings started here. Disk analysis also records its
 * top folders for the shell's reveal feature. The junk commands get their folders and clock from
 * the caller.
 */
#include "cleanup/commands.h"

#include "base/text.h"
#include "cleanup/browser_caches.h"
#include "cleanup/drives.h"
#include "cleanup/file_searches.h"
#include "shell/app.h"
#include "shell/reveal.h"

namespace cleanup {

namespace {

using shell::App;
using Paths = std::vector<std::string>;

DiskUsage analyze_disk_usage(const std::string& root, const std::stop_token& stop) {
  DiskUsage analysed = analyze_disk(root, stop);
  // Maps the text that a page gets to the path as it is on disk. File names on Linux may hold
  // bytes that are not valid UTF-8, so the text alone might not lead back to the folder.
  reveal::Listed folders;
  // A page knows a path as text.
  for (const FolderSize& folder : analysed.top_folders) folders[text::valid_utf8(folder.path)] = folder.path;
  reveal::remember("disk", std::move(folders));
  return analysed;
}

void add_file_search_commands(shell::Commands& commands) {
  // All four commands share this one object, so stopping and deleting work on the same state as
  // the searches. Each lambda holds a shared pointer, which keeps it alive as long as any of the
  // commands.
  const auto searches = std::make_shared<FileSearches>();
  commands.add("find_large_files", [searches](App& app, Arg<"drive", std::optional<std::string>> drive,
                                              Arg<"minMb", uint64_t> smallest) {
    return searches->find_large_files(app, drive, smallest);
  });
  commands.add("find_duplicate_files", [searches](App& app, Arg<"choose", bool> choose) {
    return searches->find_duplicate_files(app, choose);
  });
  commands.add("stop_file_search",
               [searches](Arg<"tool", std::string> tool) { return searches->stop(tool); });
  commands.add("delete_found_files", [searches](Arg<"tool", std::string> tool, Arg<"ids", Paths> ids) {
    return searches->delete_found_files(tool, ids);
  });
}

}  // namespace

void add_cleanup_commands(shell::Commands& commands) {
  add_file_search_commands(commands);
  add_junk_commands(commands, JunkFolders::of_this_computer, system_clock());
  commands.add("scan_browsers", [](App& app) { return scan_browser_data(app.tasks().stopping()); });
  commands.add("clean_browser", [](App& app, Arg<"browser", std::string> browser) {
    return clean_browser_cache(browser, app.tasks().stopping());
  });
  commands.add("get_disk_drives", [] { return list_drives(); });
  commands.add("analyze_disk_usage", [](App& app, Arg<"root", std::string> root) {
    return analyze_disk_usage(root, app.tasks().stopping());
  });
}

void add_junk_commands(shell::Commands& commands, std::function<JunkFolders()> folders, const Clock& clock) {
  // The folders are asked for anew at each call, not once at registration. The clock is captured
  // by reference and must outlive the commands.
  commands.add("scan_junk", [folders, &clock](App& app) {
    // The scan gets one fixed moment for all files, whereas cleaning below gets the clock itself.
    return scan_junk_files(folders(), clock.now(), app.tasks().stopping());
  });
  commands.add("clean_junk", [folders, &clock](App& app, Arg<"filePaths", Paths> paths) {
    return clean_junk_files(paths, folders(), clock, app.tasks().stopping(), [&](const CleanTally& tally) {
      app.desktop().emit("junk://progress", record::to_json(tally));
    });
  });
}

}  // namespace cleanup

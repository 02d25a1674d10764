/*
 * Runs the two file searches for the pages, and deletes from what they listed last. Each search
 * goes through its own OneSearch, which gives it a stop token and refuses a second run of the same
 * kind, while the two kinds can run side by side. What is found is kept twice: as paths by id
 * through reveal::remember(), and in listed_. Deletion takes ids only and plans from listed_, so a
 * search has to come before it. Roots are checked here before anything is walked.
 */
#include "cleanup/file_searches.h"

#include <algorithm>
#include <array>

#include "base/text.h"
#include "cleanup/drives.h"
#include "cleanup/search_roots.h"
#include "shell/folder_dialog.h"
#include "shell/reveal.h"

namespace cleanup {

namespace {

using namespace std::chrono_literals;
using std::filesystem::path;

constexpr std::string_view kLarge = "large";
constexpr std::string_view kDuplicates = "duplicates";
constexpr auto kBetweenTold = 150ms;

struct Told {
  std::string tool;
  Progress progress;

  static constexpr auto fields =
      record::fields(record::field("tool", &Told::tool), record::flattened(&Told::progress));
};

/// Tells the pages how far a search is: each new phase at once, and then so often that people can follow.
std::function<void(const Progress&)> teller(shell::App& app, std::string_view tool) {
  // The app is held by reference and the tool's name as a view, so both must outlive the search.
  // The lambda is mutable because it remembers what it told last.
  return [&app, tool, phase = std::optional<Phase>(),
          told = std::chrono::steady_clock::time_point()](const Progress& progress) mutable {
    const auto now = std::chrono::steady_clock::now();
    // The phase starts out empty, which equals no real one, so the first call is told. After that,
    // calls 40 ms and 120 ms later in the same phase are dropped and one at 160 ms passes.
    if (phase == progress.phase && now - told < kBetweenTold) return;
    phase = progress.phase;
    told = now;
    app.desktop().emit("files://progress", record::to_json(Told{std::string(tool), progress}));
  };
}

SearchTerms terms(shell::App& app, std::string_view tool, std::stop_token stop) {
  return {recycle::Protected::this_computer(), std::move(stop), teller(app, tool)};
}

Result<path> looked_in(const path& folder) {
  std::error_code unreadable;
  // The order matters: is_directory() asks the disk, so a path that isn't local is turned away
  // before that question could wait on another computer.
  if (!reveal::is_local(folder.native()) || !std::filesystem::is_directory(folder, unreadable)) {
    return error::config("Only a folder on this computer's own drives is looked in.");
  }
  if (recycle::Protected::this_computer().holds(folder.native())) {
    return error::config(
        "Nothing in Windows, Program Files or Quelvane's own folders is deleted from here, so they are not "
        "looked in.");
  }
  return folder;
}

Result<std::optional<path>> pick_folder(shell::App& app, const std::string& title) {
  const std::optional<path> chosen = shell::ask_for_folder(app, title);
  // Choosing nothing is not an error: the empty answer goes up to the search, which then gives
  // nothing as well.
  if (!chosen) return chosen;
  if (!chosen->is_absolute()) return error::config("That is not a folder on this computer.");
  return std::optional(TRY(looked_in(*chosen)));
}

// Takes a name only when it equals one that list_drives() gives at this moment, so a page can't
// pass some other folder as a drive.
Result<path> listed_drive(const std::string& name) {
  const std::vector<DiskUsage> drives = list_drives();
  if (std::ranges::find(drives, name, &DiskUsage::drive) == drives.end()) {
    return error::config("That is not one of this computer's drives.");
  }
  return path(name);
}

void remember_paths(const std::vector<FoundFile>& files, reveal::Listed& paths) {
  for (const FoundFile& file : files) paths[file.id] = file.path;
}

AppError no_such_tool() { return error::config("That is not one of Performance's file tools."); }

// Checks the form only: 16 hexadecimal digits, the length that FoundFile::make() cuts its ids to.
// Whether an id was listed is settled later, against the list.
bool is_id(const std::string& text) {
  const auto is_digit = [](char c) {
    return text::is_ascii_digit(c) || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F');
  };
  return text.size() == 16 && std::ranges::all_of(text, is_digit);
}

}  // namespace

Result<std::stop_source> OneSearch::begin() {
  // The lock covers both the test and the emplace(), so of two calls at once only one can begin.
  const auto running = running_.lock_anyway();
  if (*running) return error::config("This search is already running: wait for it, or stop it.");
  // The caller gets a copy that shares its state with the one kept here, which is how stop()
  // reaches the running search. The copy kept here is cleared by Ended when run() returns.
  return running->emplace();
}

void OneSearch::stop() {
  // With no search running this does nothing, and nothing is left behind that would stop the next
  // one.
  if (const auto running = running_.lock_anyway(); *running) (*running)->request_stop();
}

Result<std::optional<LargeFiles>> FileSearches::find_large_files(shell::App& app,
                                                                 const std::optional<std::string>& drive,
                                                                 uint64_t min_megabytes) {
  constexpr std::array<uint64_t, 5> kOffered = {50, 100, 500, 1024, 5120};
  constexpr uint64_t kMegabyte = 1024 * 1024;
  constexpr std::size_t kMostFiles = 200;
  // Only the sizes in the list pass, which also keeps the multiplication by kMegabyte far from
  // overflowing: 5120 gives 5 GiB.
  if (std::ranges::find(kOffered, min_megabytes) == kOffered.end()) {
    return error::config("That is not one of the sizes offered.");
  }
  using Answer = Result<std::optional<LargeFiles>>;
  // The folder is asked for inside run(), so an open dialog already counts as a running search and
  // a second request fails.
  return large_.run(app.tasks().stopping(), [&](const std::stop_token& stop) -> Answer {
    const std::optional<path> root =
        drive ? TRY(listed_drive(*drive))
              : TRY(pick_folder(app, "Choose a folder to look in for large files"));
    if (!root) return std::optional<LargeFiles>();
    LargeFiles found =
        large_files_up_to(*root, min_megabytes * kMegabyte, kMostFiles, terms(app, kLarge, stop));
    reveal::Listed paths;
    remember_paths(found.files, paths);
    reveal::remember("large_files", std::move(paths));
    // Replaces the list of the search before, so ids found only by that one no longer count for
    // deletion. The copy is made before `found` is moved into the answer.
    if (const auto listed = listed_.lock(); listed.ok()) (*listed)->large = found.files;
    return std::optional(std::move(found));
  });
}

Result<std::optional<Duplicates>> FileSearches::find_duplicate_files(shell::App& app, bool choose) {
  constexpr uint64_t kSmallest = 100 * 1024;
  using Answer = Result<std::optional<Duplicates>>;
  return duplicates_.run(app.tasks().stopping(), [&](const std::stop_token& stop) -> Answer {
    std::vector<path> roots;
    if (choose) {
      const auto chosen = TRY(pick_folder(app, "Choose a folder to look in for duplicate files"));
      if (!chosen) return std::optional<Duplicates>();
      roots = {*chosen};
    } else {
      roots = own_folders();
    }
    if (roots.empty()) {
      return error::config("This computer did not say where your folders are: choose a folder instead.");
    }
    Duplicates found = duplicates(roots, kSmallest, terms(app, kDuplicates, stop));
    reveal::Listed paths;
    // The files of all listed groups go into one map, since an id alone has to lead to a path.
    for (const DuplicateGroup& group : found.groups) remember_paths(group.files, paths);
    reveal::remember("duplicate_files", std::move(paths));
    if (const auto listed = listed_.lock(); listed.ok()) (*listed)->duplicates = found.groups;
    return std::optional(std::move(found));
  });
}

Result<> FileSearches::stop(const std::string& tool) {
  if (tool != kLarge && tool != kDuplicates) return no_such_tool();
  (tool == kLarge ? large_ : duplicates_).stop();
  return {};
}

Result<Deleting> FileSearches::delete_found_files(const std::string& tool,
                                                  const std::vector<std::string>& ids) {
  constexpr std::size_t kMostIds = 1000;
  if (tool != kLarge && tool != kDuplicates) return no_such_tool();
  // Checked before the lock is taken: an empty list, more than 1000 ids or one malformed id
  // refuses the whole request, and nothing is deleted.
  if (ids.empty() || ids.size() > kMostIds || !std::ranges::all_of(ids, is_id)) {
    return error::config("Those are not files on this list.");
  }
  // A lambda of its own, so that the lock on the lists is let go before carry_out() starts to
  // delete. Otherwise a search that ends meanwhile would have to wait to store its results.
  const auto make_plan = [&]() -> Result<Plan> {
    const auto listed = TRY(listed_.lock());
    return tool == kLarge ? plan_large(ids, listed->large) : plan_duplicates(ids, listed->duplicates);
  };
  return carry_out(TRY(make_plan()), recycle::Protected::this_computer());
}

}  // namespace cleanup

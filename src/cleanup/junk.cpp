/*
 * Lists old temporary and log files, and deletes those that are picked from the list. The scan
 * looks only at what lies directly in the junk folders, sets aside what changed within the last 24
 * hours and sums up the rest by category. Cleaning shares no state with the scan: it takes plain
 * paths, so it works out anew for each whether it lies in a junk folder and how old it may be.
 * Both end early on a stop request and give what they have so far.
 */
#include "cleanup/junk.h"

#include <algorithm>
#include <set>

#include "base/folder_entries.h"
#include "base/logging.h"
#include "base/text.h"
#include "platform/temporary_files.h"

namespace cleanup {

namespace {

using namespace std::chrono_literals;
namespace fs = std::filesystem;

/// What changed since then may still be needed.
times::Time newest_junk(times::Time now) { return now - 24h; }

// Only the last extension counts, in any case: "app.LOG" is a log, "app.log.1" is not.
bool is_log(const fs::path& name) {
  const std::string extension = text::ascii_lower(name.extension().native());
  return extension == ".log" || extension == ".old";
}

// Call look_into() for each folder and then result() once, since that adds to the totals and moves
// them out. The stop token is held by reference and must outlive the scan.
class JunkScan {
 public:
  JunkScan(times::Time now, const std::stop_token& stop) : newest_(newest_junk(now)), stop_(stop) {}

  void look_into(const fs::path& folder, bool only_logs) {
    std::error_code unresolved;
    // TEMP may name /tmp itself or a link to it. Comparing the resolved paths keeps such a folder
    // from being counted twice. When it can't be resolved, the path as given stands in.
    const fs::path place = fs::canonical(folder, unresolved);
    if (!seen_.insert(unresolved ? folder : place).second) return;
    for (const auto& entry : FolderEntries(folder)) {
      if (stop_.stop_requested()) return;
      const fs::path name = entry.path().filename();
      if (!only_logs || is_log(name)) look_at(folder, name);
    }
  }

  JunkSummary result() {
    for (const JunkFile& file : found_.files) {
      auto category = std::ranges::find(found_.categories, file.category, &JunkCategory::name);
      if (category == found_.categories.end()) {
        // insert() gives back the place of the new category, so the counting below works the same
        // for new and known ones.
        category = found_.categories.insert(category, {.name = file.category});
      }
      ++category->file_count;
      category->size_bytes += file.size_bytes;
      ++found_.total_files;
      found_.total_size_bytes += file.size_bytes;
    }
    std::ranges::stable_sort(found_.categories, std::greater(), &JunkCategory::size_bytes);
    return std::move(found_);
  }

 private:
  void look_at(const fs::path& folder, const fs::path& name) {
    // A page could not say that this one is to go.
    if (!text::is_valid_utf8(name.native())) return;
    const auto file = platform::find_temporary_file(folder, name);
    if (!file) return;
    // A file changed exactly 24 hours ago is old enough. Newer ones only add to recent_bytes and
    // are not listed.
    if (file->changed > newest_) {
      found_.recent_bytes += file->size;
      return;
    }
    found_.files.push_back({.path = folder / name,
                            .size_bytes = file->size,
                            .category = is_log(name) ? "Log Files" : "Temporary Files"});
  }

  const times::Time newest_;
  const std::stop_token& stop_;
  std::set<fs::path> seen_;
  JunkSummary found_;
};

/// The folder of junk that a path lies in, and its way from there.
struct Place {
  fs::path folder;
  fs::path below;
};
std::optional<Place> place_of(const fs::path& path, const JunkFolders& folders) {
  for (const auto& kind : {folders.temporary, folders.logs}) {
    for (const fs::path& folder : kind) {
      // Seen from /tmp, "/tmp/a/b.txt" becomes "a/b.txt" and is accepted, "/etc/x" becomes
      // "../etc/x" and is not. The folder itself gives ".", which is refused too, so that it is
      // never the thing to delete.
      const fs::path below = path.lexically_relative(folder);
      if (!below.empty() && below != "." && *below.begin() != "..") return Place{folder, below};
    }
  }
  return std::nullopt;
}

/// Whether there is something of which people would say that it was left.
bool is_file(const fs::path& path) {
  std::error_code unreadable;
  // Doesn't follow links, so a link counts as a file even when its target is gone.
  const fs::file_type type = fs::symlink_status(path, unreadable).type();
  return type != fs::file_type::none && type != fs::file_type::not_found && type != fs::file_type::directory;
}

}  // namespace

JunkFolders JunkFolders::of_this_computer() {
  JunkFolders folders{.temporary = {}, .logs = {"/var/log"}};
  for (const char* variable : {"TEMP", "TMP"}) {
    if (const auto folder = platform::temporary_folder(variable)) folders.temporary.push_back(*folder);
  }
  folders.temporary.insert(folders.temporary.end(), {"/tmp", "/var/tmp"});
  return folders;
}

JunkSummary scan_junk_files(const JunkFolders& folders, times::Time now, const std::stop_token& stop) {
  JunkScan scan(now, stop);
  // Temporary folders go first: one that is also named as a folder of logs is then looked at
  // whole, and skipped the second time.
  for (const fs::path& folder : folders.temporary) scan.look_into(folder, false);
  for (const fs::path& folder : folders.logs) scan.look_into(folder, true);
  return scan.result();
}

CleanTally clean_junk_files(const std::vector<std::string>& paths, const JunkFolders& folders,
                            const Clock& clock, const std::stop_token& stop,
                            const std::function<void(const CleanTally&)>& tell) {
  constexpr auto kBetweenTold = 100ms;
  // Counted from the start, so a quick run tells only its final tally.
  auto told = std::chrono::steady_clock::now();
  CleanTally tally;
  for (const std::string& path : paths) {
    if (stop.stop_requested()) break;
    const auto place = place_of(path, folders);
    if (!place || !is_file(path)) {
      logging::warn("clean_junk: refused {} - outside the scanned directories", path);
      // A refused path counts neither as cleaned nor as left, so the two can add up to less than
      // the paths given.
      continue;
    }
    // The clock is asked for each file, so the limit of 24 hours moves along during a long run.
    const auto [outcome, size] =
        platform::delete_old_file(place->folder, place->below, newest_junk(clock.now()));
    const bool is_gone = outcome == platform::Deletion::Deleted;
    ++(is_gone ? tally.files_cleaned : tally.files_left);
    (is_gone ? tally.bytes_freed : tally.bytes_left) += size;
    if (const auto now = std::chrono::steady_clock::now(); now - told >= kBetweenTold) {
      told = now;
      tell(tally);
    }
  }
  // Told whatever the time since the last one, so that the final numbers arrive even after a stop
  // or with no paths at all.
  tell(tally);
  return tally;
}

}  // namespace cleanup

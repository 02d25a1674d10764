/*
 * Measures temporary folders for the setup check and clears old files from one. temp_files_check()
 * counts until a deadline or a stop and judges the fullest folder by its size;
 * delete_old_temporary_files() goes by age instead and is what fix_vulnerability() runs. As the
 * two rules differ, the warning can remain after a fix, when the space is taken by newer files.
 */
#include "setup_checks/temporary_files.h"

#include <fmt/format.h>

#include "base/folder_entries.h"
#include "base/text.h"
#include "platform/own_files.h"
#include "platform/temporary_files.h"

namespace setup_checks {

namespace {

using namespace std::chrono_literals;
using std::chrono::steady_clock;

/// "300 bytes", "1.5 KB"
std::string size_text(uint64_t bytes) {
  if (bytes < 1024) return fmt::format("{} bytes", bytes);
  double size = static_cast<double>(bytes) / 1024;
  const char* units[] = {"KB", "MB", "GB", "TB"};
  std::size_t unit = 0;
  // The second condition keeps `unit` inside the table: 1536 bytes become "1.5 KB", while 2048 TB
  // stay "2048.0 TB" for want of a larger unit.
  for (; size >= 1024 && unit + 1 < std::size(units); ++unit) size /= 1024;
  return fmt::format("{:.1f} {}", size, units[unit]);
}

std::string items(std::size_t count) {
  return fmt::format("{} temporary item{}", count, count == 1 ? "" : "s");
}

}  // namespace

std::filesystem::path temporary_folder() { return platform::temporary_folder("TMPDIR").value_or("/tmp"); }

VulnerabilityCheck temp_files_check(const std::vector<std::filesystem::path>& folders,
                                    const std::stop_token& stop, std::chrono::nanoseconds longest) {
  constexpr uint64_t kMuch = 1024 * 1024 * 1024;
  // One deadline for all folders together, so a slow first folder leaves less time for the next.
  const auto deadline = steady_clock::now() + longest;
  const auto go_on = [&] { return !stop.stop_requested() && steady_clock::now() < deadline; };
  platform::OwnFiles fullest;
  for (const std::filesystem::path& folder : folders) {
    std::error_code missing;
    if (!std::filesystem::is_directory(folder, missing)) continue;
    const platform::OwnFiles found = platform::count_own_files(folder, go_on);
    // Compares the size first and the count only when sizes are equal. On a full tie the later
    // folder wins and brings its own is_complete along.
    if (std::pair(found.size, found.count) >= std::pair(fullest.size, fullest.count)) fullest = found;
  }

  VulnerabilityCheck check{
      .id = "temp_files",
      .category = "System",
      .name = "Temporary Files",
      .description = fmt::format("{}{} {} ({}) in the Temp folder", fullest.is_complete ? "" : "At least ",
                                 text::grouped(fullest.count), fullest.count == 1 ? "file" : "files",
                                 size_text(fullest.size)),
      .status = CheckStatus::Pass,
      .severity = "low"};
  if (fullest.size >= kMuch) {
    check.status = CheckStatus::Warning;
    check.recommendation =
        "Temporary files take up a lot of space. Clean them with Fix, or in Performance → Junk File Cleaner.";
  }
  return check;
}

Result<std::string> delete_old_temporary_files(const std::filesystem::path& folder,
                                               const std::stop_token& stop, const Clock& clock) {
  using platform::Deletion;
  constexpr auto kOld = 7 * 24h;
  const times::Time unchanged_since = clock.now() - kOld;
  std::size_t old = 0, removed = 0;
  std::vector<std::filesystem::path> names;
  // The names are gathered before anything is deleted, so the folder does not change while it is
  // being listed.
  for (const auto& entry : FolderEntries(folder)) names.push_back(entry.path().filename());
  for (const std::filesystem::path& name : names) {
    if (stop.stop_requested()) break;
    const Deletion deletion = platform::delete_old_file(folder, name, unchanged_since);
    // A file in use is old too, but stays. With 5 old files of which 2 are in use, the answer is
    // "Removed 3 of 5 temporary items."
    if (deletion.outcome == Deletion::Deleted || deletion.outcome == Deletion::InUse) ++old;
    if (deletion.outcome == Deletion::Deleted) ++removed;
  }
  if (names.empty()) return std::string("The Temp folder was already empty.");
  if (old == 0) return std::string("None of your files directly in the Temp folder is older than 7 days.");
  if (removed == 0) {
    return error::config(fmt::format(
        "None of the {} could be removed: they are in use or locked. Close other programs and try again.",
        items(old)));
  }
  if (removed == old) return fmt::format("Removed {}.", items(removed));
  return fmt::format("Removed {} of {}. The rest are in use by programs that are open.", removed, items(old));
}

Result<std::string> fix_vulnerability(const std::string& check_id, const std::stop_token& stop) {
  // This id must stay the same as the one temp_files_check() puts into its result.
  if (check_id == "temp_files") return delete_old_temporary_files(temporary_folder(), stop);
  return error::config(
      fmt::format("No automatic fix available for '{}'. Please follow the recommendation.", check_id));
}

}  // namespace setup_checks

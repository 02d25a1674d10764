#include "backups/restoring.h"

#include <fmt/format.h>
#include <mutex>

#include "backups/original_file.h"
#include "base/hasher.h"
#include "platform/file_rights.h"

namespace backups {

namespace {

namespace fs = std::filesystem;

/// Two restores of one file would write into the same unfinished one.
std::mutex one_restore;

AppError has_changed() {
  return error::config("It changed in the meantime, so nothing was restored. Try again.");
}

/// What the path names once its links are followed; also where the last of them leads to nothing.
fs::path follow_links(fs::path path) {
  constexpr int kMostLinks = 40;
  std::error_code ignored;
  for (int i = 0; i < kMostLinks && fs::is_symlink(path, ignored); ++i)
    path = path.parent_path() / fs::read_symlink(path, ignored);
  return path;
}

/// Always the same for one file, so that its next restore removes what a crash left. Every disk has room for
/// such a name.
fs::path unfinished_name(const fs::path& place) {
  const std::string digest = hasher::sha256_bytes(place.filename().native());
  return place.parent_path() / fmt::format(".{}.restoring", digest.substr(0, 16));
}

/// `before` is what was known of the file when it was kept; nothing when there was none.
Result<> put_in_place(const fs::path& path, const std::optional<files::Facts>& before,
                      const Restore& restore) {
  const fs::path place = follow_links(path);
  const fs::path unfinished = unfinished_name(place);
  if (!before) TRY(explain("Failed to create restore directory", files::create_folder(place.parent_path())));
  const std::lock_guard one_at_a_time(one_restore);
  const auto put = [&]() -> Result<> {
    TRY(files::remove(unfinished));
    const OpenFile target = TRY(files::create_new(unfinished));
    TRY(restore.write(target));
    // Some disks refuse these, and the content matters more.
    if (before) platform::take_over_rights(place, target);
    else files::set_mode(target, restore.mode).ignore();
    TRY(files::flush(target));
    if (files::facts(path).optional() != before) return has_changed();
    return before ? files::rename(unfinished, place) : files::rename_new(unfinished, place);
  };
  const Result<> done = put();
  if (!done.ok()) {
    files::remove(unfinished).ignore();
    return done.error().system_error == EEXIST ? has_changed() : explain("Failed to restore file", done);
  }
  files::flush_folder(place.parent_path()).ignore();  // the file is flushed, and not every disk can do this
  return {};
}

}  // namespace

Result<RestoreOutcome> restore_over(const fs::path& path, const Restore& restore, bool keep_current) {
  TRY(check_path(path));
  RestoreOutcome outcome{.version = restore.version};
  const std::optional<files::Facts> before = files::facts(path).optional();
  if (before) {
    if (!before->is_regular) {
      return error::config("Something that is not a file is in its place now, so nothing was restored.");
    }
    outcome.kept_as = TRY(restore.find_held());
    outcome.unchanged = outcome.kept_as == restore.version;
    if (outcome.unchanged) return outcome;
    if (!outcome.kept_as && keep_current) {
      const Result<NewVersion> kept = restore.keep();
      if (!kept.ok()) {
        outcome.could_not_keep = kept.error().for_person();
        return outcome;
      }
      outcome.kept_as = kept->version;
      outcome.kept_new = true;
      outcome.removed = kept->removed;
    }
    outcome.not_kept = !outcome.kept_as;
  }
  TRY(put_in_place(path, before, restore));
  return outcome;
}

}  // namespace backups

/*
 * Decides which of the person's files may be backed up, and reads, copies and compares their
 * content. A path is checked as text first, then resolved to a place, and then the facts found
 * there are tested for kind and size. Copying works in pieces and compares the facts from before
 * and after, so that a file changed midway is refused. The copying functions pass Io errors up as
 * they are, and explain() makes sentences of them.
 */
#include "backups/original_file.h"

#include <cerrno>
#include <fmt/format.h>

#include "base/folder_entries.h"
#include "base/logging.h"
#include "base/named_locks.h"
#include "base/text.h"
#include "platform/file_rights.h"
#include "platform/file_times.h"
#include "platform/mounts.h"

namespace backups {

namespace {

constexpr std::size_t kPiece = 256 * 1024;

AppError no_file() { return error::config("No file was found at that path."); }

}  // namespace

AppError explain(std::string_view what_failed, const AppError& failure) {
  if (failure.kind != error::Kind::Io) return failure;
  return error::config(fmt::format("{}: {}", what_failed, failure.message));
}

Result<> explain(std::string_view what_failed, const Result<>& result) {
  return result.ok() ? result : explain(what_failed, result.error());
}

AppError does_not_answer() { return error::config("Its folder does not answer."); }

Result<> check_path(const std::filesystem::path& path) {
  const std::string& bytes = path.native();
  // An empty path passes here; files_in() then answers that the directory does not exist.
  if (!bytes.empty() && !path.is_absolute())
    return error::config("Give the whole path, from the first \"/\" on.");
  if (!text::is_valid_utf8(bytes))
    return error::config("Its path is not valid text, so its versions could not be told from others.");
  // The system ends a path at the first zero byte, so "/a", a zero byte and "b" would open "/a",
  // which is not the file that was named.
  if (bytes.find('\0') != std::string::npos) return no_file();
  return {};
}

Result<platform::FilePlace> find_file(const std::filesystem::path& path) {
  TRY(check_path(path));
  std::error_code missing;
  if (std::filesystem::is_directory(path, missing))
    return error::config("That is a folder. Back up one file at a time.");
  Result<platform::FilePlace> place = platform::find_place(path);
  if (place.ok()) return place;
  // ELOOP keeps its own message, since a link stood in the way and the file may well exist behind
  // it. Other failures count as not found.
  if (place.error().system_error == ELOOP) return explain("It was not backed up", place.error());
  return no_file();
}

std::mutex& turn_in(const platform::HeldFolder& folder) {
  // Static, so that the whole program shares these locks and the reference given out stays good
  // after the call. Folders for which mount_elsewhere() gives the same result take turns with each
  // other.
  static NamedLocks turns;
  return turns.of(platform::mount_elsewhere(folder.real_path().value_or("/")));
}

Result<files::Facts> check_file(const platform::FilePlace& file) {
  const Result<files::Facts> facts = files::facts(file.path(), files::Links::Refuse);
  if (!facts.ok() || !facts->is_regular) return no_file();
  // Exactly 104857600 bytes still pass; one more is refused.
  if (facts->size > kLargestFile) return error::config("File too large for backup (>100MB)");
  return facts;
}

Result<std::vector<std::filesystem::path>> files_in(const std::filesystem::path& folder) {
  constexpr std::string_view kListing = "Failed to read directory";
  TRY(check_path(folder));
  std::error_code failure;
  if (!std::filesystem::is_directory(folder, failure)) return error::config("Directory does not exist");
  const auto held = platform::HeldFolder::open(folder, platform::LinksOf::PersonAndRoot);
  if (!held.ok()) return explain(kListing, held.error());
  FolderEntries entries(held->itself());
  TRY(explain(kListing, entries.listed()));
  std::vector<std::filesystem::path> found;
  for (const auto& entry : entries) {
    std::error_code vanished;  // what is mounted there may not answer
    if (entry.is_symlink(vanished) || !entry.is_regular_file(vanished)) continue;
    const auto facts = files::facts(entry.path(), files::Links::Refuse);
    if (facts.ok() && facts->is_regular && facts->size <= kLargestFile)
      found.push_back(folder / entry.path().filename());
  }
  return found;
}

void warn_of_skipped(const std::filesystem::path& file, const AppError& why) {
  logging::warn("Skipping backup of {}: {}", file.string(), why.for_person());
}

AppError no_version(uint32_t version) { return error::config(fmt::format("Version {} not found", version)); }

std::string name_of(const std::filesystem::path& path) {
  const std::filesystem::path name = path.filename();
  // "/" and "/a/" have an empty last name, so they give empty text, too.
  return name == ".." || name == "." ? "" : text::valid_utf8(name.native());
}

Result<> read_unchanged(const OpenFile& file, const files::Facts& before, std::size_t piece_size,
                        const TakePiece& take) {
  // Whoever writes through a mapping shows it only from here on.
  platform::shows_next_change(file);
  std::string piece(piece_size, '\0');
  uint64_t total = 0;
  // At exactly the noted size one more read looks for the end: 10 bytes in pieces of 4 give 4, 4,
  // 2 and then 0. If something was added meanwhile, total passes 10, the loop ends and the test
  // below fails.
  while (total <= before.size) {  // a file may grow as fast as it is read
    const std::size_t count = TRY(files::read_piece(file, piece));
    if (count == 0) break;
    TRY(take({piece.data(), count}));
    total += count;
  }
  // Some disks tell a size that isn't so, such as 0 for what is still to be fetched.
  if (total == before.size && TRY(files::facts(file)) == before) return {};
  return error::config("The file changed while it was being backed up. Try again.");
}

Result<files::Facts> make_copy(const std::filesystem::path& file, const std::filesystem::path& copy_path) {
  const OpenFile source = TRY(files::open_regular(file, files::Links::Refuse));
  // Asked of the open file rather than its path, and before the first byte is read, since
  // read_unchanged() compares with it at the end.
  const files::Facts facts = TRY(files::facts(source));
  const OpenFile copy = TRY(files::create_new(copy_path));
  const auto write = [&](std::string_view piece) { return files::write_all(copy, piece); };
  TRY(read_unchanged(source, facts, kPiece, write));
  platform::give_rights(platform::rights_of_restored(TRY(platform::rights_of(source)), copy), copy);
  // This only ever adds the owner's right to read: 0200 becomes 0600, and 0644 stays as it is. It
  // comes after give_rights(), which could otherwise leave a copy that we can't open again.
  files::set_mode(copy, TRY(files::facts(copy)).mode | 0400).ignore();  // not every disk has them
  return facts;
}

Result<> write_version(const OpenFile& copy, const OpenFile& target) {
  std::string piece(kPiece, '\0');
  for (uint64_t done = 0;;) {
    // Reads at its own offset, so it starts at the first byte wherever the handle stands.
    const std::size_t count = TRY(files::read_piece_at(copy, done, piece));
    if (count == 0) return {};
    TRY(files::write_all(target, std::string_view(piece).substr(0, count)));
    done += count;
  }
}

Result<bool> same_contents(const std::filesystem::path& a, const std::filesystem::path& b) {
  const OpenFile first = TRY(files::open_regular(a)), second = TRY(files::open_regular(b));
  if (TRY(files::facts(first)).size != TRY(files::facts(second)).size) return false;
  std::string piece(kPiece, '\0'), other(kPiece, '\0');
  for (;;) {
    const std::size_t count = TRY(files::read_piece(first, piece));
    // Equal sizes above don't settle this, as either file may be cut short or grow while both are
    // read.
    if (TRY(files::read_piece(second, other)) != count) return false;
    if (std::string_view(piece).substr(0, count) != std::string_view(other).substr(0, count)) return false;
    // Both ended at the same point, and all pieces before it were alike. Two empty files get here
    // at once.
    if (count == 0) return true;
  }
}

}  // namespace backups

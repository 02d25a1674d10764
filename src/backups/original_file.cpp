#include "backups/original_file.h"

#include <cerrno>
#include <fmt/format.h>

#include "base/folder_entries.h"
#include "base/logging.h"
#include "base/text.h"
#include "platform/answering.h"
#include "platform/file_times.h"

namespace backups {

namespace {

AppError no_file() { return error::config("No file was found at that path."); }

}  // namespace

AppError explain(std::string_view what_failed, const AppError& failure) {
  if (failure.kind != error::Kind::Io) return failure;
  return error::config(fmt::format("{}: {}", what_failed, failure.message));
}

Result<> explain(std::string_view what_failed, const Result<>& result) {
  return result.ok() ? result : explain(what_failed, result.error());
}

Result<> check_path(const std::filesystem::path& path) {
  const std::string& bytes = path.native();
  if (!bytes.empty() && !path.is_absolute())
    return error::config("Give the whole path, from the first \"/\" on.");
  if (!text::is_valid_utf8(bytes))
    return error::config("Its path is not valid text, so its versions could not be told from others.");
  if (bytes.find('\0') != std::string::npos) return no_file();
  // Whoever waits there keeps every other file's versions waiting, too.
  if (!platform::answers(path)) return error::config("Its folder does not answer.");
  return {};
}

Result<platform::FilePlace> find_file(const std::filesystem::path& path) {
  TRY(check_path(path));
  std::error_code missing;
  if (std::filesystem::is_directory(path, missing))
    return error::config("That is a folder. Back up one file at a time.");
  Result<platform::FilePlace> place = platform::find_place(path);
  if (place.ok()) return place;
  if (place.error().system_error == ELOOP) return explain("It was not backed up", place.error());
  return no_file();
}

Result<files::Facts> check_file(const platform::FilePlace& file) {
  const Result<files::Facts> facts = files::facts(file.path(), files::Links::Refuse);
  if (!facts.ok() || !facts->is_regular) return no_file();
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
  return name == ".." || name == "." ? "" : text::valid_utf8(name.native());
}

Result<> read_unchanged(const OpenFile& file, const files::Facts& before, std::size_t piece_size,
                        const TakePiece& take) {
  // Whoever writes through a mapping shows it only from here on.
  platform::shows_next_change(file);
  std::string piece(piece_size, '\0');
  uint64_t total = 0;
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

}  // namespace backups

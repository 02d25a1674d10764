#include "backups/original_file.h"

#include <fmt/format.h>

#include "base/folder_entries.h"
#include "base/logging.h"
#include "base/text.h"
#include "platform/file_times.h"

namespace backups {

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
  if (bytes.find('\0') != std::string::npos) return error::config("No file was found at that path.");
  return {};
}

Result<files::Facts> check_file(const std::filesystem::path& path) {
  TRY(check_path(path));
  std::error_code missing;
  if (std::filesystem::is_directory(path, missing))
    return error::config("That is a folder. Back up one file at a time.");
  if (!std::filesystem::is_regular_file(path, missing))
    return error::config("No file was found at that path.");
  const files::Facts facts = TRY(error::or_tell("Failed to read file metadata", files::facts(path)));
  if (facts.size > kLargestFile) return error::config("File too large for backup (>100MB)");
  return facts;
}

Result<std::vector<std::filesystem::path>> files_in(const std::filesystem::path& folder) {
  TRY(check_path(folder));
  std::error_code failure;
  if (!std::filesystem::is_directory(folder, failure)) return error::config("Directory does not exist");
  FolderEntries entries(folder);
  TRY(explain("Failed to read directory", entries.listed()));
  std::vector<std::filesystem::path> found;
  for (const auto& entry : entries) {
    const auto facts = files::facts(entry.path(), files::Links::Refuse);
    if (facts.ok() && facts->is_regular && facts->size <= kLargestFile) found.push_back(entry.path());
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

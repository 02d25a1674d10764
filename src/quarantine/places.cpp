/*
 * Works out where a restored file can stand: its name, the room for it and whether its place can
 * be reached. free_name and name_of_restored walk the same series of numbered names, one to choose
 * a free name, the other to recognize a file that is back already. Looking at content and flushing
 * names pass on an error only where the disk broke off.
 */
#include "quarantine/places.h"

#include <algorithm>
#include <fmt/format.h>
#include <limits>
#include <utility>

#include "base/files.h"
#include "base/hasher.h"
#include "base/text.h"
#include "platform/answering.h"

namespace quarantine {

namespace {

/// In bytes; every usual disk takes as many.
constexpr std::size_t kLongestName = 255;

/// The names in their order; the first is the file's own. A long one is cut between two characters.
std::string numbered(const std::string& name, int number) {
  if (number == 0) return name;
  const std::string mark = number == 1 ? " (restored)" : fmt::format(" (restored {})", number);
  const std::filesystem::path own = name;
  std::string stem = own.stem(), ending = own.extension();
  if (ending.size() > kLongestName / 2) stem += std::exchange(ending, "");  // just a dot in the name
  // The stem gives way so that mark and ending fit. For 255 bytes ending in ".txt" and the mark "
  // (restored)", 255 - 11 - 4 = 240 bytes of it stay. The ending has at most 127 bytes here, so
  // the subtraction can't wrap.
  std::size_t kept = std::min(stem.size(), kLongestName - mark.size() - ending.size());
  while (kept > 0 && kept < stem.size() && (stem[kept] & 0xC0) == 0x80) --kept;
  return stem.substr(0, kept) + mark + ending;
}

}  // namespace

// Reserves nothing: the name is free only at the moment of the look.
std::string free_name(const platform::HeldFolder& folder, const std::string& name) {
  int number = 0;
  while (files::exists(folder.at(numbered(name, number)))) ++number;
  return numbered(name, number);
}

Result<bool> stands_at(const std::filesystem::path& path, const QuarantinedFile& file) {
  const auto look = [&]() -> Result<bool> {
    const OpenFile there = TRY(files::open_regular(path, files::Links::Refuse));
    // Comparing sizes first spares reading a whole file that can't match.
    if (TRY(files::facts(there)).size != file.size) return false;
    if (TRY(hasher::hash_file(there, file.size)).sha256 != file.sha256) return false;
    TRY(files::flush(there));
    return true;
  };
  const Result<bool> seen = look();
  // A file that is missing or can't be read simply doesn't stand there; only a disk that broke off
  // leaves the question open.
  return seen.ok() || files::is_cut_off(seen.error()) ? seen : false;
}

Result<std::optional<std::string>> name_of_restored(const platform::HeldFolder& folder,
                                                    const QuarantinedFile& file) {
  for (int number = 0;; ++number) {
    const std::string name = numbered(file.path.filename(), number);
    if (TRY(stands_at(folder.at(name), file))) return std::optional(name);
    // Ends at the first gap: without "a (restored).txt", "a (restored 2).txt" is never looked at.
    if (!files::exists(folder.at(name))) return std::optional<std::string>();
  }
}

Result<> flush_names(const platform::HeldFolder& folder) {
  const Result<> flushed = files::flush_folder(folder.itself());
  return !flushed.ok() && files::is_cut_off(flushed.error()) ? flushed : Result<>();
}

// Climbs to the nearest folder that exists, so a place still to be made is measured on the disk
// that would hold it.
uint64_t room_at(std::filesystem::path place) {
  std::error_code failure;
  while (!std::filesystem::exists(place, failure) && place.has_relative_path()) place = place.parent_path();
  const auto space = std::filesystem::space(place, failure);
  // Half the range of the type, which leaves room to add without wrapping to a small number.
  constexpr uint64_t kNoLimit = std::numeric_limits<int64_t>::max();  // callers add to it
  return failure || space.capacity == 0 ? kNoLimit : space.available;
}

AppError does_not_answer() { return error::quarantine("Its folder does not answer."); }

Result<> refuse_silent_folder(const std::filesystem::path& file) {
  return platform::answers(file, std::chrono::seconds(1)) ? Result<>() : does_not_answer();
}

bool is_connected(const QuarantinedFile& file) {
  const std::string mount = text::valid_utf8(platform::mount_point_of(file.path).string());
  // A file with no recorded mount is compared with the present one itself, and so counts as
  // connected.
  return file.mount.value_or(mount) == mount;
}

bool is_in_sight(const QuarantinedFile& file) {
  return is_connected(file) && refuse_silent_folder(file.path).ok();
}

std::string unfinished_name(std::string_view id) { return fmt::format(".{}.restoring", id); }

}  // namespace quarantine

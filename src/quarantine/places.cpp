#include "quarantine/places.h"

#include <algorithm>
#include <fmt/format.h>
#include <utility>

#include "base/files.h"
#include "base/hasher.h"

namespace quarantine {

namespace {

/// In bytes; every usual disk takes as many.
constexpr std::size_t kLongestName = 255;

/// The names in their order; the first is the path itself. A long one is cut between two characters.
std::filesystem::path name(const std::filesystem::path& path, int number) {
  if (number == 0) return path;
  const std::string mark = number == 1 ? " (restored)" : fmt::format(" (restored {})", number);
  std::string stem = path.stem(), ending = path.extension();
  if (ending.size() > kLongestName / 2) stem += std::exchange(ending, "");  // just a dot in the name
  std::size_t kept = std::min(stem.size(), kLongestName - mark.size() - ending.size());
  while (kept > 0 && kept < stem.size() && (stem[kept] & 0xC0) == 0x80) --kept;
  return path.parent_path() / (stem.substr(0, kept) + mark + ending);
}

}  // namespace

std::filesystem::path free_place(const std::filesystem::path& path) {
  int number = 0;
  while (files::exists(name(path, number))) ++number;
  return name(path, number);
}

bool stands_at(const std::filesystem::path& path, const QuarantinedFile& file) {
  const auto there = files::open_regular(path, files::Links::Refuse);
  if (!there.ok() || files::facts(*there).value_or({}).size != file.size) return false;
  const auto digests = hasher::hash_file(*there, file.size);
  return digests.ok() && digests->sha256 == file.sha256 && files::flush(*there).ok();
}

std::optional<std::filesystem::path> where_it_stands(const QuarantinedFile& file) {
  for (int number = 0; files::exists(name(file.path, number)); ++number) {
    if (stands_at(name(file.path, number), file)) return name(file.path, number);
  }
  return std::nullopt;
}

std::filesystem::path unfinished_name(const std::filesystem::path& place, std::string_view id) {
  return place.parent_path() / fmt::format(".{}.restoring", id);
}

}  // namespace quarantine

#include "quarantine/places.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/files.h"
#include "base/hasher.h"

namespace quarantine {

namespace {

/// In bytes; every usual disk takes as many.
constexpr std::size_t kLongestName = 255;

bool is_there(const std::filesystem::path& path) { return files::facts(path, files::Links::Refuse).ok(); }

/// The names in their order; the first is the path itself.
std::filesystem::path name(const std::filesystem::path& path, int number) {
  if (number == 0) return path;
  const std::string mark = number == 1 ? " (restored)" : fmt::format(" (restored {})", number);
  std::string stem = path.stem();
  const std::size_t others = mark.size() + path.extension().native().size();
  stem.resize(std::min(stem.size(), std::max(others, kLongestName) - others));
  return path.parent_path() / (stem + mark + path.extension().native());
}

}  // namespace

std::filesystem::path free_place(const std::filesystem::path& path) {
  int number = 0;
  while (is_there(name(path, number))) ++number;
  return name(path, number);
}

bool stands_at(const std::filesystem::path& path, const quarantine::QuarantinedFile& file) {
  const auto there = files::open_regular(path, files::Links::Refuse);
  if (!there.ok() || files::facts(*there).value_or({}).size != file.size) return false;
  const auto digests = hasher::hash_file(*there, file.size);
  return digests.ok() && digests->sha256 == file.sha256 && files::flush(*there).ok();
}

std::optional<std::filesystem::path> where_it_stands(const quarantine::QuarantinedFile& file) {
  for (int number = 0; is_there(name(file.path, number)); ++number) {
    if (stands_at(name(file.path, number), file)) return name(file.path, number);
  }
  return std::nullopt;
}

std::filesystem::path unfinished_name(const std::filesystem::path& place, std::string_view id) {
  return place.parent_path() / fmt::format(".{}.restoring", id);
}

}  // namespace quarantine

#include "quarantine/places.h"

#include <fmt/format.h>

#include "base/files.h"

namespace quarantine {

namespace {

bool is_there(const std::filesystem::path& path) { return files::facts(path, files::Links::Refuse).ok(); }

/// The names in their order; the first is the path itself.
std::filesystem::path name(const std::filesystem::path& path, int number) {
  if (number == 0) return path;
  const std::string mark = number == 1 ? " (restored)" : fmt::format(" (restored {})", number);
  return path.parent_path() / (path.stem().native() + mark + path.extension().native());
}

}  // namespace

std::filesystem::path free_place(const std::filesystem::path& path) {
  int number = 0;
  while (is_there(name(path, number))) ++number;
  return name(path, number);
}

std::optional<std::filesystem::path> where_it_stands(const quarantine::QuarantinedFile& file) {
  for (int number = 0; is_there(name(file.path, number)); ++number) {
    const auto facts = files::facts(name(file.path, number), files::Links::Refuse);
    if (facts.ok() && facts->is_regular && facts->size == file.size && facts->modified == file.modified &&
        facts->mode == file.mode) {
      return name(file.path, number);
    }
  }
  return std::nullopt;
}

std::filesystem::path unfinished_name(const std::filesystem::path& place, std::string_view id) {
  return place.parent_path() / fmt::format(".{}.restoring", id);
}

}  // namespace quarantine

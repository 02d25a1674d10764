/*
 * Reads this program's undo file and turns its records into what the page lists, without the saved
 * changes themselves.
 */
#include "watching/removed.h"

#include <algorithm>

#include "base/files.h"
#include "base/logging.h"
#include "base/text.h"

namespace watching {

namespace {

constexpr uint64_t kLargestFile = 16 * 1024 * 1024;

}  // namespace

bool is_environment_key(std::string_view key) {
  // The whole path must match, without the hive's name, so a key below does not count. The first
  // is the computer's, the second the person's.
  return text::same_ignoring_case(key, "SYSTEM\\CurrentControlSet\\Control\\Session Manager\\Environment") ||
         text::same_ignoring_case(key, "Environment");
}

bool Removed::is_environment() const {
  return std::ranges::any_of(changes, [](const saved::Change& change) {
    const auto* value = std::get_if<saved::ValueChange>(&change);
    return value != nullptr && is_environment_key(value->key);
  });
}

RemovedView Removed::view(Removal undo) const {
  return {id, kind, title, detail, removed_at, std::move(undo), watching};
}

std::vector<Removed> read_removed(const std::filesystem::path& undo_file) {
  const auto text = files::read(undo_file, kLargestFile);
  if (!text.ok()) {
    // A missing file is not worth a warning. Callers can't tell it from an unreadable one, as both
    // give an empty list.
    if (!files::is_gone(text.error()))
      logging::warn("What's Watching: its undo file can't be read: {}", text.error().display());
    return {};
  }
  auto removed = record::read<std::vector<Removed>>(*text);
  if (removed.ok()) return *std::move(removed);
  // Of its content the log hears nothing.
  logging::warn("What's Watching: its undo file can't be read: {}", record::place_of(removed.error()));
  return {};
}

}  // namespace watching

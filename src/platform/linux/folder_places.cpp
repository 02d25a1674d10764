#include "platform/linux/folder_places.h"

#include <filesystem>

#include "base/folder_entries.h"

namespace platform {

std::string real_place(const std::string& folder) {
  std::error_code failed;
  const auto place = std::filesystem::weakly_canonical(folder, failed);
  return failed ? folder : place.string();
}

std::optional<std::string> FolderPlaces::find(const std::string& folder) {
  using Question = unstoppable::Question<std::string>;
  auto latest = std::chrono::steady_clock::now();
  auto asked = unanswered_.find(folder);
  if (asked == unanswered_.end()) {
    auto question = Question::ask("folder", [folder](auto) {
      const FolderEntries is_answered(folder);  // the system may remember where it is, but not what it holds
      return real_place(folder);
    });
    if (!question.ok()) return std::nullopt;
    asked = unanswered_.emplace(folder, std::move(question).value()).first;
    latest += std::chrono::seconds(1);
  }
  std::optional<std::string> place = asked->second.wait_until(latest, {});
  if (place) unanswered_.erase(asked);
  return place;
}

}  // namespace platform

/*
 * Keeps at most one question per folder, so that a folder that never answers is waited for until
 * one deadline, not anew at every call. A question is replaced when the folder's mount has another
 * id, or when its answer came too late.
 */
#include "platform/linux/folder_places.h"

#include <filesystem>

#include "base/folder_entries.h"
#include "platform/linux/mount_table.h"
#include "platform/mounts.h"

namespace platform {

using Clock = std::chrono::steady_clock;

void FolderPlaces::ask(const std::string& folder) {
  const std::vector<Mount> mounts = read_mounts().value_or({});
  const Mount* const mount = mount_of(mounts, folder);
  const std::string id = mount == nullptr ? "" : mount->id;
  if (const auto asked = asked_.find(folder); asked != asked_.end()) {
    auto& [mount_then, question, latest] = asked->second;
    // Past its deadline, a question without an answer is not late but still open: it is kept, and
    // no second one is begun beside it.
    const auto is_late = [&] { return latest < Clock::now() && question.wait_until(latest, {}); };
    if (mount_then == id && !is_late()) return;
    asked_.erase(asked);  // what was answered late may be over again
  }
  auto question = unstoppable::Question<std::string>::ask("folder", [folder](auto) {
    const FolderEntries is_answered(folder);  // the system may remember where it is, but not what it holds
    return real_place(folder).string();
  });
  if (!question.ok()) return;
  asked_.emplace(folder, Asked{id, std::move(question).value(), Clock::now() + std::chrono::seconds(1)});
}

std::optional<std::string> FolderPlaces::find(const std::string& folder) {
  ask(folder);
  const auto asked = asked_.find(folder);
  if (asked == asked_.end()) return std::nullopt;
  std::optional<std::string> place = asked->second.question.wait_until(asked->second.latest, {});
  // An answer serves once, and the next call asks afresh. Without one the entry stays, its
  // deadline soon passed.
  if (place) asked_.erase(asked);
  return place;
}

}  // namespace platform

/*
 * Remembers the latest deletions, so that a file appearing in one protected folder can be matched
 * with a document deleted from another.
 */
#include "protection/monitors/vanished_documents.h"

#include <algorithm>

namespace monitors {

void VanishedDocuments::note(const platform::FileEvent& event, const std::filesystem::path& protected_folder,
                             Moment now) {
  constexpr std::size_t kMost = 10'000;  // somebody may delete very many
  // Set before the kind is looked at, so last() tells of moves too.
  last_ = now;
  if (event.kind != platform::FileEventKind::Removed) return;  // it may only have moved
  const auto deleted = deleted_.lock_anyway();
  deleted->push_back({event.path.filename(), protected_folder, now});
  if (deleted->size() > kMost) deleted->pop_front();
}

bool VanishedDocuments::was_deleted_elsewhere(const std::string& name,
                                              const std::filesystem::path& protected_folder, Moment when) {
  constexpr std::chrono::seconds kAtOnce{1};
  const auto deleted = deleted_.lock_anyway();
  return std::ranges::any_of(*deleted, [&](const Deleted& document) {
    // The order doesn't matter: moments 0.9 seconds apart match either way round, but a full
    // second is too much.
    return document.name == name && document.protected_folder != protected_folder &&
           std::chrono::abs(document.when - when) < kAtOnce;
  });
}

}  // namespace monitors

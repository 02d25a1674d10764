#include "protection/monitors/vanished_documents.h"

#include <algorithm>

namespace monitors {

void VanishedDocuments::note(const platform::FileEvent& event, const std::filesystem::path& protected_folder,
                             Moment now) {
  constexpr std::size_t kMost = 10'000;  // somebody may delete very many
  last_ = now;
  if (event.kind != platform::FileEventKind::Removed) return;  // it may only have moved
  const auto deleted = deleted_.lock_anyway();
  deleted->push_back({event.path.filename(), protected_folder, now});
  if (deleted->size() > kMost) deleted->pop_front();
}

bool VanishedDocuments::has_given_its_name_to(const std::filesystem::path& file,
                                              const std::filesystem::path& protected_folder, Moment written) {
  constexpr std::chrono::seconds kAtOnce{1};
  const std::string name = file.filename();
  const auto deleted = deleted_.lock_anyway();
  return std::ranges::any_of(*deleted, [&](const Deleted& document) {
    return document.name == name && document.protected_folder != protected_folder &&
           std::chrono::abs(document.when - written) < kAtOnce;
  });
}

}  // namespace monitors

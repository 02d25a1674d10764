#include "protection/monitors/vanished_documents.h"

#include <algorithm>

namespace monitors {

void VanishedDocuments::note(const std::filesystem::path& document, Moment now, bool is_deleted) {
  constexpr std::size_t kMost = 10'000;  // somebody may delete very many
  const auto documents = documents_.lock_anyway();
  documents->push_back({is_deleted ? document.filename() : "", now});
  if (documents->size() > kMost) documents->pop_front();
}

Moment VanishedDocuments::last() {
  const auto documents = documents_.lock_anyway();
  return documents->empty() ? Moment() : documents->back().when;
}

bool VanishedDocuments::had_name_of(const std::filesystem::path& file, Moment now) {
  constexpr std::chrono::minutes kSameWork{1};
  const std::string name = file.filename();
  const auto documents = documents_.lock_anyway();
  return std::ranges::any_of(*documents, [&](const Vanished& vanished) {
    return now - vanished.when < kSameWork && vanished.name == name;
  });
}

}  // namespace monitors

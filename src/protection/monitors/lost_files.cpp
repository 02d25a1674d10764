/*
 * Keeps a balance of files for each folder and kind, and works out from it how many are lost. Only
 * changed() and went() open a folder's entry; the other calls adjust its counters through
 * kind_in() and do nothing where there is no entry. Losses are not stored but derived in lost_of()
 * whenever they are asked for. When a new count begins, just the number of documents lost in the
 * last one is carried over.
 */
#include "protection/monitors/lost_files.h"

#include <algorithm>

#include "protection/monitors/ransomware_names.h"

namespace monitors {

void LostFiles::changed(const std::string& folder, Moment now) {
  Folder& known = folders_[folder];
  // The right side is worked out before the assignment, so lost_of() still sees the old counters.
  // A folder known only from went() has no changed_at and counts as paused: its losses move to
  // documents_before here.
  if (has_paused(known, now)) known = {.since = now, .documents_before = lost_of(known).documents};
  known.changed_at = now;
}

void LostFiles::went(const std::string& folder, const std::string& kind, Moment now) {
  constexpr std::size_t kMostFolders = 10'000;
  if (folders_.size() < kMostFolders) folders_.try_emplace(folder, Folder{.since = now});
  count(folder, kind, -1);
}

void LostFiles::written(const std::string& folder, const std::string& kind) {
  if (Kind* counted = kind_in(folder, kind)) ++counted->written;
}

void LostFiles::renamed(const std::string& folder, const std::string& old_kind) {
  Kind* counted = kind_in(folder, old_kind);
  if (counted == nullptr || counted->went <= 0) return;  // a new count may have begun
  if (counted->written > 0) {
    // Uses up one write and leaves the file counted as lost; without a write, the other branch
    // takes back what count() did when it went.
    --counted->written;
  } else {
    ++counted->now;
    --counted->went;
  }
}

LostFiles::Kind* LostFiles::kind_in(const std::string& folder, const std::string& kind) {
  constexpr std::size_t kMostKinds = 1000;
  const auto counted = folders_.find(folder);
  if (counted == folders_.end()) return nullptr;
  auto& kinds = counted->second.kinds;
  const auto known = kinds.find(kind);
  if (known != kinds.end()) return &known->second;
  const bool is_document = is_document_or_text(kind);
  // Documents get in beyond the limit, so that very many other endings cannot keep them from being
  // counted.
  if (!is_document && kinds.size() >= kMostKinds) return nullptr;
  return &kinds.emplace(kind, Kind{is_document}).first->second;
}

void LostFiles::count(const std::string& folder, const std::string& kind, int change) {
  Kind* counted = kind_in(folder, kind);
  if (counted == nullptr) return;
  counted->now += change;
  if (change < 0) ++counted->went;
  if (counted->is_document) counted->most = std::max(counted->most, counted->now);
}

/// Somebody may unpack files into very many folders.
void LostFiles::drop_old(Moment now, const std::function<bool(const std::string& folder)>& wanted) {
  constexpr std::chrono::minutes kSameWork{2};
  std::erase_if(folders_, [&](const auto& folder) {
    const auto& [name, counted] = folder;
    const Lost lost = lost_of(counted);
    const bool has_lost_none = lost.documents + lost.documents_before == 0;
    // The two minutes run from the start of the count, not from the last change.
    const bool is_old = now - counted.since >= kSameWork || (has_lost_none && has_paused(counted, now));
    return is_old && !wanted(name);
  });
}

bool LostFiles::has_paused(const Folder& folder, Moment now) {
  constexpr std::chrono::seconds kPause{10};
  return !folder.changed_at || now - *folder.changed_at >= kPause;
}

LostFiles::Lost LostFiles::lost_of(const Folder& folder, const Kinds& scrambled) {
  Lost lost{.documents_before = folder.documents_before};
  for (const auto& [name, kind] : folder.kinds) {
    // Five documents that come and go leave most at 5 and now at 0, so 5 are missing. Five backups
    // leave most at 0, so none is.
    std::size_t missing = std::max(0, kind.most - kind.now);
    // If 20 documents go and 20 of the same kind come, the balance says 0, but went still says 20.
    if (scrambled.contains(name)) missing = kind.is_document ? kind.went : 0;
    lost.all += missing;
    if (kind.is_document) lost.documents += missing;
  }
  return lost;
}

LostFiles::Lost LostFiles::in(const std::string& folder, const Kinds& scrambled) const {
  const auto known = folders_.find(folder);
  return known == folders_.end() ? Lost() : lost_of(known->second, scrambled);
}

std::size_t LostFiles::documents_above(std::filesystem::path folder) const {
  std::size_t lost = 0;
  while (folder != folder.root_path()) {
    // Going up before counting leaves out the folder itself and includes the root: /a/b/c adds up
    // /a/b, /a and /.
    folder = folder.parent_path();
    const Lost here = in(folder);
    lost += here.documents + here.documents_before;
  }
  return lost;
}

std::size_t LostFiles::more_of(const std::string& folder, const std::string& kind) const {
  const auto known = folders_.find(folder);
  if (known == folders_.end()) return 0;
  const auto counted = known->second.kinds.find(kind);
  return counted == known->second.kinds.end() ? 0 : std::max(0, counted->second.now);
}

}  // namespace monitors

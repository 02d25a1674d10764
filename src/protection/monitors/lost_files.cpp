#include "protection/monitors/lost_files.h"

#include <algorithm>

#include "protection/monitors/ransomware_names.h"

namespace monitors {

void LostFiles::changed(const std::filesystem::path& folder, Moment now) {
  constexpr std::chrono::seconds kPause{10};
  Folder& known = folders_[folder];
  if (!known.changed_at || now - *known.changed_at >= kPause)
    known = {.since = now, .documents_before = documents_in(folder)};
  known.changed_at = now;
}

void LostFiles::went(const std::filesystem::path& file, Moment now) {
  constexpr std::size_t kMostFolders = 10'000;
  if (folders_.size() < kMostFolders) folders_.try_emplace(file.parent_path(), Folder{.since = now});
  count(file, -1);
}

void LostFiles::drop_old(Moment now, const std::function<bool(const std::string& folder)>& wanted) {
  constexpr std::chrono::minutes kSameWork{2};
  std::erase_if(folders_, [&](const auto& folder) {
    return now - folder.second.since >= kSameWork && !wanted(folder.first);
  });
}

void LostFiles::count(const std::filesystem::path& file, int change) {
  constexpr std::size_t kMostKinds = 1000;
  const auto folder = folders_.find(file.parent_path());
  if (folder == folders_.end()) return;
  auto& kinds = folder->second.kinds;
  const std::string name = kind_of(file);
  const bool is_document = is_document_or_text(name);
  if (!is_document && kinds.size() >= kMostKinds && !kinds.contains(name)) return;
  Kind& kind = kinds[name];
  kind.is_document = is_document;
  kind.now += change;
  if (is_document) kind.most = std::max(kind.most, kind.now);
}

LostFiles::Lost LostFiles::lost_in(const std::filesystem::path& folder) const {
  const auto found = folders_.find(folder);
  if (found == folders_.end()) return {};
  Lost lost{.documents_before = found->second.documents_before};
  for (const auto& [name, kind] : found->second.kinds) {
    const std::size_t missing = std::max(0, kind.most - kind.now);
    lost.all += missing;
    if (kind.is_document) lost.documents += missing;
  }
  return lost;
}

std::size_t LostFiles::documents_above(std::filesystem::path folder) const {
  std::size_t lost = 0;
  while (folder != folder.root_path()) {
    folder = folder.parent_path();
    const Lost here = lost_in(folder);
    lost += here.documents + here.documents_before;
  }
  return lost;
}

std::size_t LostFiles::more_like(const std::filesystem::path& file) const {
  const auto folder = folders_.find(file.parent_path());
  if (folder == folders_.end()) return 0;
  const auto kind = folder->second.kinds.find(kind_of(file));
  return kind == folder->second.kinds.end() ? 0 : std::max(0, kind->second.now);
}

}  // namespace monitors

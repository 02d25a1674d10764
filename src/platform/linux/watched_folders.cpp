#include "platform/linux/watched_folders.h"

namespace platform {

bool WatchedFolders::add(int watch, const std::string& folder, bool is_others) {
  if (const std::string* known = folder_of(watch); known != nullptr && *known == folder) return false;
  forget(watch);
  if (const auto before = by_folder_.find(folder); before != by_folder_.end()) forget(before->second);
  by_watch_.emplace(watch, Watched{by_folder_.emplace(folder, watch).first, is_others});
  if (is_others) ++count_of_others_;
  return true;
}

const std::string* WatchedFolders::folder_of(int watch) const {
  const auto found = by_watch_.find(watch);
  return found == by_watch_.end() ? nullptr : &found->second.place->first;
}

void WatchedFolders::forget(int watch) {
  const auto found = by_watch_.find(watch);
  if (found == by_watch_.end()) return;
  if (found->second.is_others) --count_of_others_;
  by_folder_.erase(found->second.place);
  by_watch_.erase(found);
}

void WatchedFolders::rename(const std::string& from, const std::string& to) {
  for (const int watch : within(from)) {
    const auto before = by_watch_.find(watch);
    if (before == by_watch_.end()) continue;  // its new name was another's old one
    const auto& [place, is_others] = before->second;
    add(watch, to + place->first.substr(from.size()), is_others);
  }
}

std::vector<int> WatchedFolders::within(const std::string& folder) const {
  std::vector<int> watches;
  if (const auto itself = by_folder_.find(folder); itself != by_folder_.end())
    watches.push_back(itself->second);
  const std::string below = folder + '/';
  for (auto next = by_folder_.lower_bound(below); next != by_folder_.end() && next->first.starts_with(below);
       ++next) {
    watches.push_back(next->second);
  }
  return watches;
}

}  // namespace platform

#include "platform/linux/watched_folders.h"

namespace platform {

bool WatchedFolders::add(int watch, const std::string& folder) {
  if (const std::string* known = folder_of(watch); known != nullptr && *known == folder) return false;
  forget(watch);
  if (const auto before = by_folder_.find(folder); before != by_folder_.end()) forget(before->second);
  by_watch_.emplace(watch, by_folder_.emplace(folder, watch).first);
  return true;
}

const std::string* WatchedFolders::folder_of(int watch) const {
  const auto found = by_watch_.find(watch);
  return found == by_watch_.end() ? nullptr : &found->second->first;
}

void WatchedFolders::forget(int watch) {
  const auto found = by_watch_.find(watch);
  if (found == by_watch_.end()) return;
  by_folder_.erase(found->second);
  by_watch_.erase(found);
}

void WatchedFolders::rename(const std::string& from, const std::string& to) {
  for (const int watch : within(from)) add(watch, to + folder_of(watch)->substr(from.size()));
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

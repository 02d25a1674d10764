#pragma once

#include <chrono>
#include <filesystem>
#include <map>

namespace quarantine {

/// The paths of files on their way into quarantine or back: the file watcher leaves them alone for a moment.
class RestoredPaths {
 public:
  using Moment = std::chrono::steady_clock::time_point;

  void add(const std::filesystem::path& path, Moment now) { added_[path] = now; }
  void remove(const std::filesystem::path& path) { added_.erase(path); }

  /// Whether the path was added in the last 30 seconds. Forgets what is older than a minute.
  bool has(const std::filesystem::path& path, Moment now) {
    using namespace std::chrono_literals;
    std::erase_if(added_, [&](const auto& entry) { return now - entry.second >= 60s; });
    const auto found = added_.find(path);
    return found != added_.end() && now - found->second < 30s;
  }

 private:
  std::map<std::filesystem::path, Moment> added_;
};

}  // namespace quarantine

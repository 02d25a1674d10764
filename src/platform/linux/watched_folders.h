#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/linux/watch_queue.h"

namespace platform {

/// Which folder each watch of the system stands for. The system tells of a watch's number alone, and a folder
/// that is renamed keeps its watch. However many folders lie in one, renaming it takes no longer: another
/// account may do so thousands of times.
class WatchedFolders {
 public:
  explicit WatchedFolders(std::shared_ptr<WatchQueue> queue) : queue_(std::move(queue)) {}

  /// False when this watch stood for this very folder already.
  bool add(int watch, const std::string& folder, bool is_others);
  /// Nothing for a watch that is unknown by now.
  std::optional<std::string> folder_of(int watch) const;
  bool has(const std::string& folder) const;
  std::size_t count() const { return by_watch_.size(); }
  void forget(int watch);

  /// With everything below it. What had the new name is forgotten.
  void rename(const std::string& from, const std::string& to);
  /// The watches of the folder and of everything below it. All for an empty name.
  std::vector<int> within(const std::string& folder) const;

 private:
  /// A folder that is watched, or leads to one that is.
  struct Place {
    Place* above = nullptr;
    const std::string* name = nullptr;  ///< its key there
    std::map<std::string, std::unique_ptr<Place>, std::less<>> below;
    int watch = kNone;
    ~Place();
  };
  static constexpr int kNone = -1;

  Place* find(std::string_view folder) const;
  Place& make(std::string_view folder);
  void clear(Place& place);
  void remove_if_unused(Place* place);
  /// The upper folders first.
  static std::vector<int> all_in(const Place& place);

  std::shared_ptr<WatchQueue> queue_;
  std::unique_ptr<Place> top_ = std::make_unique<Place>();
  std::unordered_map<int, Place*> by_watch_;
};

}  // namespace platform

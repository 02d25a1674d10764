#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/files.h"
#include "base/locked.h"

namespace platform {

/// A queue of the system, and which folder each of its watches stands for. The system tells of a watch's
/// number alone, and a folder that is renamed keeps its watch. However many folders lie in one, renaming it
/// takes no longer: another account may do so thousands of times.
///
/// The system has one table of watches for all queues of an account. So these are counted together, and
/// whoever needs room for the person's folders takes it from other accounts', in whatever queue those are.
class WatchedFolders {
 public:
  explicit WatchedFolders(OpenFile queue = OpenFile());

  int queue() const { return queue_->file.number(); }
  /// False when this watch stood for this very folder already.
  bool add(int watch, const std::string& folder, bool is_others);
  /// Nothing for a watch that is unknown by now.
  std::optional<std::string> folder_of(int watch) const;
  bool has(const std::string& folder) const;
  /// Whether it ended already, for the person's folders in some queue.
  bool forget(int watch);

  /// Of all queues.
  static std::size_t count() { return count_; }
  /// Of this one alone.
  std::size_t count_of_others() const;
  /// The latest, so that those stay which were there before somebody made too many. The system tells its
  /// queue that it ended. False when there is none.
  static bool end_one_of_others();

  /// With everything below it. What had the new name is forgotten.
  void rename(const std::string& from, const std::string& to);
  /// The watches of the folder and of everything below it. All for an empty name.
  std::vector<int> within(const std::string& folder) const;

 private:
  struct Queue {
    ~Queue() { count_ -= persons + of_others.size(); }
    const OpenFile file;
    std::size_t persons = 0;
    std::set<int> of_others = {};
  };
  static inline std::atomic<std::size_t> count_;
  /// Whoever holds these may also reach what is in them.
  static inline Locked<std::vector<std::weak_ptr<Queue>>> queues_;

  /// A folder that is watched, or leads to one that is.
  struct Place {
    Place* above = nullptr;
    const std::string* name = nullptr;  ///< its key there
    std::map<std::string, std::unique_ptr<Place>, std::less<>> below;
    int watch = kNone;
    bool is_others = false;
    ~Place();
  };
  static constexpr int kNone = -1;

  Place* find(std::string_view folder) const;
  Place& make(std::string_view folder);
  bool clear(Place& place);
  void remove_if_unused(Place* place);
  /// The upper folders first.
  static std::vector<int> all_in(const Place& place);

  std::shared_ptr<Queue> queue_;
  std::unique_ptr<Place> top_ = std::make_unique<Place>();
  std::unordered_map<int, Place*> by_watch_;
};

}  // namespace platform

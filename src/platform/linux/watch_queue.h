#pragma once

#include <cstddef>
#include <set>

#include "base/files.h"

namespace platform {

/// A queue of the system with its watches. All queues of an account share one table of watches, so they count
/// together, and whoever needs room for the person's folders takes it from those of other accounts, in whatever
/// queue these are. From any thread.
class WatchQueue {
 public:
  explicit WatchQueue(OpenFile queue);
  ~WatchQueue();
  WatchQueue(const WatchQueue&) = delete;

  int number() const { return queue_.number(); }
  void add(int watch, bool is_others);
  void remove(int watch);
  /// Whether its watch ended for another queue's sake. The system tells of that as of a folder that is gone.
  bool was_taken(int watch) const;

  struct Count {
    std::size_t all = 0;
    std::size_t of_others = 0;
  };
  static Count count_all();
  /// The latest where there are most, so that those stay which were there before somebody made too many. False
  /// when they have none.
  static bool take_from_others();

 private:
  const OpenFile queue_;
  std::size_t count_ = 0;
  std::set<int> of_others_;
  std::set<int> taken_;
};

}  // namespace platform

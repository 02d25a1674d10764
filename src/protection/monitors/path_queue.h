#pragma once

#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <unordered_map>

#include "protection/monitors/moment.h"
#include "protection/monitors/waiting_files.h"

namespace monitors {

/// The files that wait for real-time protection. Any thread may add; one takes them. A file that changes all
/// the time is given again only after a rest of nine times as long as it was in hand: it never takes more
/// than a tenth of a core.
class PathQueue {
 public:
  /// At the end; programs and scripts go before everything else. Nothing changes for a path that waits
  /// already.
  void push(const std::string& path, bool is_program);
  /// The same for another account's file: after everything else, since somebody may make them by the million.
  void push_last(const std::string& path);
  /// For a file that is about to get its last name: it rests for two seconds first. After that it waits like
  /// any other, so one that keeps its name is given all the same.
  void push_unfinished(const std::string& path);
  /// Before all others, also when it waits already.
  void push_first(const std::string& path);
  /// The same once this moment has come; another account's file still comes after everything else.
  void push_later(const std::string& path, Moment when, bool is_others = false);
  /// What waits follows the new name, and so does what was taken a moment ago: it may not have been found.
  void folder_renamed(const std::string& from, const std::string& to);
  /// To be called whenever events were heard: what is gone by now may wait no longer.
  void events_heard();
  /// Takes no more paths, and ends the wait of whoever takes them.
  void close();
  /// Ends the current or the next wait.
  void wake();

  /// The next path. Nothing when `until` has come, wake() was called, `stop` is requested or the queue is
  /// closed.
  std::optional<std::string> next(const std::stop_token& stop, std::optional<Moment> until);

  bool is_closed();
  /// What was pushed before this moment was taken and dealt with, but for files that wait while they rest:
  /// they were when they were last in hand. Nothing while others wait.
  std::optional<Moment> done_until();
  /// Whether programs, scripts or files to be scanned again wait.
  bool is_urgent();

 private:
  struct InHand {
    std::string path;
    Moment since;
  };
  struct Rest {
    /// Nothing when the file was never in hand.
    std::optional<Moment> in_hand_since = {};
    Moment until = {};
    /// It changed meanwhile, and waits in later_.
    bool has_changed = false;
  };
  struct Later {
    std::string path;
    bool is_others = false;
  };

  bool any_waits() const {
    return !first_.empty() || !programs_.empty() || !rest_.empty() || !others_.empty();
  }
  void begin_rest(Moment now);
  template <class Change>
  void change_and_wake(Change change_it);
  bool is_put_off(const std::string& path, bool is_others, Moment now);
  std::optional<std::string> take(Moment now);

  std::mutex mutex_;
  std::condition_variable_any changed_;
  std::deque<std::string> first_;
  WaitingFiles programs_;
  WaitingFiles rest_;
  WaitingFiles others_;
  std::multimap<Moment, Later> later_;
  std::deque<std::string> just_taken_;
  std::optional<InHand> in_hand_;
  /// Only a few at a time: one scan follows the other, and hardly anybody has many unfinished files.
  std::unordered_map<std::string, Rest> resting_;
  bool woken_ = false;
  bool closed_ = false;
};

}  // namespace monitors

#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <unordered_map>

namespace monitors {

/// The moments by which monitors pace themselves. Nobody can set this clock.
using Moment = std::chrono::steady_clock::time_point;

/// The files that wait for real-time protection, each once. Any thread may add; one takes them.
class PathQueue {
 public:
  /// What goes beyond is only counted: a burst of changes must not take the memory.
  static constexpr std::size_t kMostPaths = 100'000;

  /// At the end; programs and scripts go before everything else. Nothing changes for a path that waits
  /// already.
  void push(const std::string& path, bool is_program);
  /// Before all others, also when it waits already or the queue is full.
  void push_first(const std::string& path);
  /// Takes no more paths, and ends the wait of whoever takes them.
  void close();
  /// Ends the current or the next wait.
  void wake();

  /// The next path. Nothing when `until` has come, wake() was called, `stop` is requested or the queue is
  /// closed.
  std::optional<std::string> next(const std::stop_token& stop, std::optional<Moment> until);

  bool is_closed();
  /// Whether programs, scripts or files to be scanned again wait.
  bool is_urgent();
  /// How many paths were turned away since the last call.
  uint64_t take_dropped();

 private:
  /// A path that was pushed anew stands in a lane twice; the older entry has an older number and is passed
  /// over.
  struct Entry {
    std::string path;
    uint64_t number = 0;
  };
  using Lane = std::deque<Entry>;

  uint64_t number(const std::string& path) { return waiting_[path] = ++last_number_; }
  void drop_outdated(Lane& lane);
  std::optional<std::string> take();

  std::mutex mutex_;
  std::condition_variable_any changed_;
  Lane first_;
  Lane rest_;
  std::unordered_map<std::string, uint64_t> waiting_;
  uint64_t last_number_ = 0;
  uint64_t dropped_ = 0;
  bool woken_ = false;
  bool closed_ = false;
};

}  // namespace monitors

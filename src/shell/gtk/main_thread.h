#pragma once

#include <deque>
#include <functional>
#include <mutex>

namespace shell {

/// Work for the main thread, given from any thread and carried out by the event loop in the order in which it
/// came. An exception that escapes it is reported and harms nothing else.
class MainThread {
 public:
  using Work = std::function<void()>;

  /// After close(), the work is dropped at once.
  void post(Work work);
  /// Drops what still waits. Only on the main thread.
  void close();

 private:
  void carry_out_next();

  std::mutex mutex_;
  std::deque<Work> waiting_;
  bool closed_ = false;
};

}  // namespace shell

#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>

#include "base/tasks.h"

namespace monitors {

/// The one thread of a monitor. It ends with the monitor, and with the program. From any thread but its own.
class MonitorThread {
 public:
  explicit MonitorThread(Tasks& tasks) : tasks_(tasks) {}
  ~MonitorThread() { stop(); }
  MonitorThread(const MonitorThread&) = delete;

  /// Does nothing while it runs. Fails when the system gives no thread.
  Result<> start(std::string name, Tasks::Loop loop);
  /// Waits until the loop has ended, and has let go of all that it held.
  void stop();
  /// Whether the loop truly runs: not after it failed. Never waits.
  bool running() const { return *running_; }

 private:
  Tasks& tasks_;
  std::mutex turn_;  ///< start() and stop(), one after the other
  std::stop_source stop_;
  /// Shared with the thread, which tells its end when the monitor may be gone.
  const std::shared_ptr<std::atomic<bool>> running_ = std::make_shared<std::atomic<bool>>(false);
};

}  // namespace monitors

#pragma once

#include <atomic>
#include <memory>
#include <stop_token>
#include <string>

#include "base/tasks.h"

namespace monitors {

/// The one thread of a monitor. It ends with the monitor, and with the program. The monitor's owner keeps all
/// of it behind a lock.
class MonitorThread {
 public:
  explicit MonitorThread(Tasks& tasks) : tasks_(&tasks) {}
  MonitorThread(MonitorThread&&) = default;
  ~MonitorThread() { stop(); }

  /// Does nothing while it runs. Fails when the system gives no thread.
  Result<> start(std::string name, Tasks::Loop loop);
  /// Waits until the loop has ended, and has let go of all that it held.
  void stop();
  /// Whether the loop truly runs: not after it failed.
  bool is_running() const { return *running_; }

 private:
  Tasks* tasks_;
  std::stop_source stop_;
  /// Shared with the thread, which tells its end when the monitor may be gone.
  std::shared_ptr<std::atomic<bool>> running_ = std::make_shared<std::atomic<bool>>(false);
};

}  // namespace monitors

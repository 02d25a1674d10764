#pragma once

#include <atomic>
#include <memory>
#include <stop_token>

#include "base/clock.h"
#include "base/tasks.h"
#include "protection/monitors/monitor.h"

namespace monitors {

/// A monitor that looks now and then, on a thread of its own. That ends with the monitor, and with the
/// program.
class PollingMonitor : public Monitor {
 public:
  /// Waits until the loop has ended, and has let go of all that it held.
  void stop() override;
  /// Whether the loop truly runs: not after it failed.
  bool is_running() const override { return *running_; }

 protected:
  PollingMonitor(Tasks& tasks, const Clock& clock) : clock_(&clock), tasks_(&tasks) {}
  PollingMonitor(PollingMonitor&&) = default;
  ~PollingMonitor() { PollingMonitor::stop(); }

  /// Does nothing while it runs. Fails when the system gives no thread.
  Result<> run(Tasks::Loop loop);

  const Clock* clock_;

 private:
  Tasks* tasks_;
  std::stop_source stop_;
  /// Shared with the thread, which tells its end when the monitor may be gone.
  std::shared_ptr<std::atomic<bool>> running_ = std::make_shared<std::atomic<bool>>(false);
};

}  // namespace monitors

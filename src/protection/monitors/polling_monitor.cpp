/*
 * Runs a loop on a task thread and shares with it only a flag and a stop source, so that stop()
 * can ask it to end and then block until the flag falls.
 */
#include "protection/monitors/polling_monitor.h"

namespace monitors {

Result<> PollingMonitor::run(Tasks::Loop loop) {
  if (is_running()) return {};
  stop_ = std::stop_source();
  *running_ = true;
  const Result<> started =
      tasks_->start("", [running = running_, stop = stop_, loop = std::move(loop)](auto ending) mutable {
        struct TellTheEnd {
          std::atomic<bool>& running;
          ~TellTheEnd() {  // also after an exception
            running = false;
            running.notify_all();
          }
        } const at_the_end{*running};
        const std::stop_callback with_the_program(ending, [&stop] { stop.request_stop(); });
        // The loop moves into a temporary, so what it holds is released before at_the_end clears
        // the flag and lets stop() return.
        Tasks::Loop(std::move(loop))(stop.get_token());
      });
  if (!started.ok()) *running_ = false;
  return started;
}

void PollingMonitor::stop() {
  if (running_ == nullptr) return;  // moved away
  stop_.request_stop();
  running_->wait(true);
}

}  // namespace monitors

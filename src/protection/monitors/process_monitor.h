#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "base/clock.h"
#include "platform/processes.h"
#include "protection/monitors/monitor.h"
#include "protection/monitors/monitor_thread.h"
#include "state/app_state.h"

namespace monitors {

/// The attack tool that goes by this name, in any letter case; nothing for any other.
std::optional<std::string_view> attack_tool(std::string_view process_name);

/// Looks at the running processes now and then, and raises an alert for each attack tool. It ends none. Its
/// owner keeps it behind a lock.
class ProcessMonitor : public Monitor {
 public:
  static constexpr std::string_view kModule = "process";
  using ListProcesses = std::function<std::vector<platform::Process>()>;

  /// Stopped.
  explicit ProcessMonitor(Tasks& tasks, ListProcesses list_processes = platform::running_processes,
                          const Clock& clock = system_clock())
      : thread_(tasks), list_processes_(std::move(list_processes)), clock_(&clock) {}

  std::string_view name() const override { return "process monitor"; }
  Coverage coverage(db::Database& store) const override;

  /// In gaming mode it looks less often.
  Result<> start(scans::Services services) override { return start(services.state, services.store); }
  Result<> start(std::shared_ptr<state::AppState> state, std::shared_ptr<db::Database> store);
  void stop() override;
  bool is_running() const override { return thread_.is_running(); }

 private:
  MonitorThread thread_;
  ListProcesses list_processes_;
  const Clock* clock_;
};

}  // namespace monitors

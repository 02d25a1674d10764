#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "platform/processes.h"
#include "protection/monitors/polling_monitor.h"
#include "state/app_state.h"

namespace monitors {

/// The attack tool that goes by this name, in any letter case; nothing for any other.
std::optional<std::string_view> attack_tool(std::string_view process_name);

/// Looks at the running processes now and then, and raises an alert for each attack tool. It ends none. Its
/// owner keeps it behind a lock.
class ProcessMonitor : public PollingMonitor {
 public:
  static constexpr std::string_view kModule = "process";
  using ListProcesses = std::function<std::vector<platform::Process>()>;

  /// Stopped.
  explicit ProcessMonitor(Tasks& tasks, ListProcesses list_processes = platform::running_processes,
                          const Clock& clock = system_clock())
      : PollingMonitor(tasks, clock), list_processes_(std::move(list_processes)) {}

  std::string_view name() const override { return "process monitor"; }
  Coverage coverage(db::Database& store) const override;

  /// In gaming mode it looks less often.
  Result<> start(scans::Services services) override;

 private:
  ListProcesses list_processes_;
};

}  // namespace monitors

/*
 * Compares the names of running processes with a fixed list and stores an alert for each new
 * match. The thread begun by start() waits, lists the processes and passes them to look() together
 * with the matches of the round before. What look() returns replaces that set, so a tool that has
 * ended is forgotten.
 */
#include "protection/monitors/process_monitor.h"

#include <algorithm>
#include <array>
#include <set>

#include "base/logging.h"
#include "base/text.h"
#include "db/database.h"
#include "engine/scan_file.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;
using platform::Process;

// These have to be in lower case: attack_tool() lowers only the name it is given.
constexpr std::array<std::string_view, 11> kAttackTools = {
    "mimikatz.exe",   "lazagne.exe", "psexec.exe", "psexec64.exe", "paexec.exe", "procdump.exe",
    "procdump64.exe", "nc.exe",      "nc64.exe",   "ncat.exe",     "netcat.exe"};

/// The process ids and starts of the tools that run.
using Instances = std::set<std::pair<int, times::Time>>;

void raise_alert(const Process& process, std::string_view tool, db::Database& store) {
  const std::filesystem::path place = process.executable.value_or("PID: " + std::to_string(process.id));
  logging::warn("Attack tool running: {} (PID {}) at {}", tool, process.id, place.native());
  store.insert_alert(engine::new_threat(place, "Process.Suspicious." + process.name, "high",
                                        "Suspicious Process", types::Verdict::Suspicious));
}

/// Raises an alert for each tool that is not known yet, and gives those that run now.
Instances look(const std::vector<Process>& processes, const Instances& known, db::Database& store) {
  Instances running;
  for (const Process& process : processes) {
    const auto tool = attack_tool(process.name);
    if (!tool) continue;
    // The start time tells a new process from an earlier one that had the same id.
    const auto instance = std::pair(process.id, process.started);
    // The insertion also keeps a process that is listed twice from raising two alerts.
    if (running.insert(instance).second && !known.contains(instance)) raise_alert(process, *tool, store);
  }
  return running;
}

}  // namespace

std::optional<std::string_view> attack_tool(std::string_view process_name) {
  const auto tool = std::ranges::find(kAttackTools, text::lower(process_name));
  return tool == kAttackTools.end() ? std::nullopt : std::optional(*tool);
}

Coverage ProcessMonitor::coverage(db::Database&) const {
  return {.watches = {kAttackTools.begin(), kAttackTools.end()},
          .how =
              "Checks the running programs every 10 seconds (every 60 in Gaming Mode) for these attack "
              "tools, and records each one once while it runs."};
}

Result<> ProcessMonitor::start(scans::Services services) {
  // The thread gets copies of the list function and the clock pointer, so it does not reach into
  // the monitor, which may be moved meanwhile.
  return run([state = services.state, store = services.store, list = list_processes_,
              clock = clock_](const std::stop_token& stop) {
    logging::info("Process monitor started");
    Instances known;
    while (clock->wait(stop, state->gaming_mode ? 60s : 10s)) known = look(list(), known, *store);
    logging::info("Process monitor stopped");
  });
}

}  // namespace monitors

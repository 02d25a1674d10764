/*
 * Checks which process names count as attack tools and that a ProcessMonitor reports each running
 * instance once. The monitor gets prepared lists of processes through a callback and waits on a
 * test clock; its alerts are then read from the threat log and the module's counter.
 */
#include "protection/monitors/process_monitor.h"

#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "db/threat_log.h"
#include "private_store.h"
#include "test_clock.h"

namespace {

using namespace std::chrono_literals;
using platform::Process;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

TEST(ProcessMonitor, KnowsAttackToolsByTheirWholeNames) {
  EXPECT_EQ(monitors::attack_tool("MimiKatz.EXE"), "mimikatz.exe");
  for (const char* name : {"mimikatz", "xmimikatz.exe", "nc.exe ", ""})
    EXPECT_FALSE(monitors::attack_tool(name));
}

using ProcessMonitorTest = PrivateStore;

TEST_F(ProcessMonitorTest, TellsOfEachInstanceOnce) {
  const auto store = open();
  const times::Time start = times::now();
  const Process one{.id = 7, .name = "Nc.exe", .executable = "/a/Nc.exe", .started = start};
  const Process two{.id = 8, .name = "nc.exe", .started = start};
  const Process later{.id = 7, .name = "ncat.exe", .executable = "/a/ncat.exe", .started = start + 1s};
  // Processes 7 and 8 appear in two looks each but are reported once. In the last look id 7 has a
  // later start, so it is another process and reported too; "nc" without its ending is not.
  std::deque<std::vector<Process>> looks = {{one}, {one, two}, {two, {.id = 9, .name = "nc"}}, {two, later}};

  TestClock clock;
  std::promise<void> looked;
  // Four looks give 4 × 60 s + 1 s = 241 s on the test clock.
  clock.in(looks.size() * 60s + 1s, [&] { looked.set_value(); });
  Tasks tasks;
  const auto next = [&] {
    auto processes = looks.front();
    looks.pop_front();
    return processes;
  };
  monitors::ProcessMonitor monitor(tasks, next, clock);
  const auto state = std::make_shared<state::AppState>();
  // Gaming mode must not keep alerts out of the log.
  state->gaming_mode = true;
  monitor.start({.state = state, .store = store}).value();
  looked.get_future().wait();
  // The monitor's thread takes from looks, so it has to end before looks is read here.
  monitor.stop();
  EXPECT_THAT(looks, IsEmpty());

  std::vector<std::string> alerts;
  for (const auto& row : *store->threat_log_rows(db::ThreatFilter::Everything, 10))
    alerts.push_back(row.name + " " + row.path);
  EXPECT_THAT(alerts,
              UnorderedElementsAre("Process.Suspicious.Nc.exe /a/Nc.exe", "Process.Suspicious.nc.exe PID: 8",
                                   "Process.Suspicious.ncat.exe /a/ncat.exe"));
  EXPECT_EQ(store->module_alerts()->at("process").count, 3);
}

}  // namespace

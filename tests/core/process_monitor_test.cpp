/*
 * Checks which process names count as attack tools, and that the monitor writes one alert for each
 * running instance of one. The monitor gets its lists of processes from a function and its time
 * from a clock, both scripted here, so four looks a minute apart pass at once. The alerts are read
 * back from the store after the monitor has ended.
 */
#include "protection/monitors/process_monitor.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "private_store.h"

namespace {

using namespace std::chrono_literals;
using platform::Process;
using testing::UnorderedElementsAre;

// Case does not matter and the answer is in lower case, but a missing ending, a letter in front or
// a space behind makes it another name.
TEST(ProcessMonitor, KnowsAttackToolsByTheirWholeNames) {
  EXPECT_EQ(monitors::attack_tool("MimiKatz.EXE"), "mimikatz.exe");
  for (const char* name : {"mimikatz", "xmimikatz.exe", "nc.exe ", ""})
    EXPECT_FALSE(monitors::attack_tool(name));
}

/// A clock that passes any time at once, until what is to happen at each look runs out.
struct ScriptedClock : Clock {
  explicit ScriptedClock(int looks) : looks(looks) {}
  times::Time now() const override { return times::now(); }
  bool wait(std::stop_token, std::chrono::nanoseconds duration) const override {
    waited = duration;
    // True as often as looks said at first: with 4, the fifth wait returns false, which ends the
    // monitor.
    return looks-- > 0;
  }
  mutable int looks;
  mutable std::chrono::nanoseconds waited{0};
};

using ProcessMonitorTest = PrivateStore;

TEST_F(ProcessMonitorTest, TellsOfEachInstanceOnce) {
  const auto store = open();
  const times::Time start = times::now();
  const Process one{.id = 7, .name = "Nc.exe", .executable = "/a/Nc.exe", .started = start};
  const Process two{.id = 8, .name = "nc.exe", .started = start};
  // The id of the first process with a later start is another instance, since a system gives ids
  // out again.
  const Process later{.id = 7, .name = "ncat.exe", .executable = "/a/ncat.exe", .started = start + 1s};
  std::deque<std::vector<Process>> looks = {{one}, {one, two}, {two, {.id = 9, .name = "nc"}}, {two, later}};

  // One granted wait for each list, because next takes the front without asking whether there is
  // one.
  const ScriptedClock clock(static_cast<int>(looks.size()));
  Tasks tasks;
  const auto next = [&] {
    auto processes = looks.front();
    looks.pop_front();
    return processes;
  };
  monitors::ProcessMonitor monitor(tasks, next, clock);
  const auto state = std::make_shared<state::AppState>();
  // The alerts must reach the log in gaming mode too.
  state->gaming_mode = true;
  monitor.start(state, store).value();
  while (monitor.is_running()) std::this_thread::sleep_for(1ms);
  EXPECT_EQ(clock.waited, 60s);

  std::vector<std::string> alerts;
  for (const auto& row : *store->threat_log_rows(db::ThreatFilter::Everything, 10))
    alerts.push_back(row.name + " " + row.path);
  // Process 8 has no path, so its id stands there instead.
  EXPECT_THAT(alerts,
              UnorderedElementsAre("Process.Suspicious.Nc.exe /a/Nc.exe", "Process.Suspicious.nc.exe PID: 8",
                                   "Process.Suspicious.ncat.exe /a/ncat.exe"));
  EXPECT_EQ(store->module_alerts()->at("process").count, 3);
}

}  // namespace

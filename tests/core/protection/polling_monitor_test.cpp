/*
 * Checks that PollingMonitor can be started, stopped and started again, that a second run changes
 * nothing while a loop is going, and that it neither runs nor starts once Tasks has been stopped.
 */
#include "protection/monitors/polling_monitor.h"

#include <gtest/gtest.h>

namespace {

using namespace std::chrono_literals;

// Makes run public and answers the rest with empty values, so that the tests touch nothing but the
// handling of the thread.
struct Polling : monitors::PollingMonitor {
  explicit Polling(Tasks& tasks) : PollingMonitor(tasks, system_clock()) {}
  using PollingMonitor::run;
  std::string_view name() const override { return ""; }
  monitors::Coverage coverage(db::Database&) const override { return {}; }
  Result<> start(scans::Services) override { return {}; }
};

void wait_for_stop(std::stop_token stop) { system_clock().wait(std::move(stop), 1h); }

TEST(PollingMonitor, RunsUntilItIsStoppedAndAgainAfterIt) {
  Tasks tasks;
  Polling monitor(tasks);
  EXPECT_FALSE(monitor.is_running());
  std::atomic<int> begun = 0;
  const auto loop = [&begun, held = std::make_shared<int>()](std::stop_token stop) {
    ++begun;
    wait_for_stop(std::move(stop));
  };
  for (int turn = 1; turn <= 2; ++turn) {
    monitor.run(loop).value();
    monitor.run(loop).value();  // runs already
    EXPECT_TRUE(monitor.is_running());
    monitor.stop();
    EXPECT_FALSE(monitor.is_running());
    // The loop may be stopped before it begins, so fewer is fine, but more would mean that the
    // second run started it too.
    EXPECT_LE(begun, turn);
  }
}

TEST(PollingMonitor, IsNotRunningWhenNothingRuns) {
  Tasks tasks;
  Polling monitor(tasks);
  monitor.run([](std::stop_token) {}).value();
  monitor.stop();
  EXPECT_FALSE(monitor.is_running());

  monitor.run(wait_for_stop).value();
  // Nobody calls monitor.stop here; the monitor has to notice by itself that its loop has ended.
  tasks.stop();  // the program ends
  EXPECT_FALSE(monitor.is_running());
  EXPECT_FALSE(monitor.run(wait_for_stop).ok());
  EXPECT_FALSE(monitor.is_running());
}

}  // namespace

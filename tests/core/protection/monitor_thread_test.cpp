/*
 * Checks the life of a MonitorThread: start runs a loop with a stop token on a thread from Tasks,
 * a second start changes nothing while it runs, and stop ends it so that it can be started anew.
 * Once Tasks has been stopped, start fails.
 */
#include "protection/monitors/monitor_thread.h"

#include <gtest/gtest.h>

#include "base/clock.h"

namespace {

using monitors::MonitorThread;
using namespace std::chrono_literals;

void wait_for_stop(std::stop_token stop) { system_clock().wait(std::move(stop), 1h); }

TEST(MonitorThread, RunsUntilItIsStoppedAndAgainAfterIt) {
  Tasks tasks;
  MonitorThread thread(tasks);
  EXPECT_FALSE(thread.is_running());
  std::atomic<int> begun = 0;
  const auto loop = [&begun, held = std::make_shared<int>()](std::stop_token stop) {
    ++begun;
    wait_for_stop(std::move(stop));
  };
  for (int turn = 1; turn <= 2; ++turn) {
    thread.start("test", loop).value();
    thread.start("test", loop).value();  // runs already
    EXPECT_TRUE(thread.is_running());
    thread.stop();
    EXPECT_FALSE(thread.is_running());
    // This is only an upper bound, as stop may come before the loop has begun; more than one per
    // turn would mean that the second start ran it too.
    EXPECT_LE(begun, turn);
  }
}

TEST(MonitorThread, IsNotRunningWhenNothingRuns) {
  Tasks tasks;
  MonitorThread thread(tasks);
  thread.start("test", [](std::stop_token) {}).value();
  thread.stop();
  EXPECT_FALSE(thread.is_running());

  thread.start("test", wait_for_stop).value();
  tasks.stop();  // the program ends
  EXPECT_FALSE(thread.is_running());
  EXPECT_FALSE(thread.start("test", wait_for_stop).ok());
  EXPECT_FALSE(thread.is_running());
}

}  // namespace

/*
 * Checks how `Tasks` runs work on other threads, stops it and copes with work that hangs or
 * throws. Latches put the threads in order, so a broken promise can show as a test that hangs
 * rather than fails.
 */
#include "base/tasks.h"

#include <gtest/gtest.h>
#include <latch>

#include "base/clock.h"
#include "base/panic.h"

namespace {

using namespace std::chrono_literals;

TEST(Tasks, AWaitingCrowdHoldsNobodyUp) {
  Tasks tasks;
  std::latch all_run(200);
  // Nobody gets past the latch until 200 have arrived, so a pool with fewer threads would hang
  // here.
  for (int i = 0; i < 200; ++i) tasks.run([&] { all_run.arrive_and_wait(); }).value();
  all_run.wait();
}

TEST(Tasks, StopEndsWaitsAndRefusesNewWork) {
  Tasks tasks;
  bool waited = true;
  tasks.start("loop", [&](std::stop_token stop) { waited = system_clock().wait(stop, 1h); }).value();
  tasks.run([&] { system_clock().wait(tasks.stopping(), 1h); }).value();
  tasks.stop();
  EXPECT_FALSE(waited);
  EXPECT_FALSE(tasks.run([] {}).ok());
}

TEST(Tasks, AnUnawaitedLoopMayHangAndIsAskedToEnd) {
  // The thread outlives `tasks`, so it shares ownership of the latches. Leaving the block must not
  // wait for it, since `may_end` is counted down only afterwards.
  const auto is_asked = std::make_shared<std::latch>(1), may_end = std::make_shared<std::latch>(1);
  {
    Tasks tasks;
    const auto hang = [=](const std::stop_token& stop) {
      system_clock().wait(stop, 1h);
      is_asked->count_down();
      may_end->wait();
    };
    tasks.unawaited()("hangs", hang).value();
  }
  is_asked->wait();
  may_end->count_down();
}

TEST(Tasks, WhatAThreadHeldMayStartTasksAsItEnds) {
  Tasks tasks;
  std::latch ending(1);
  // A shared_ptr runs its deleter even for a null pointer. Moved into the task, this one starts
  // another task when the task's function is destroyed.
  std::shared_ptr<void> held(nullptr, [&](auto) {
    ending.count_down();
    std::this_thread::sleep_for(20ms);  // so that the thread is ending while somebody else starts one
    tasks.run([] {}).ignore();
  });
  tasks.start("", [held = std::move(held)](std::stop_token) {}).value();
  ending.wait();
  tasks.run([] {}).value();
}

TEST(Tasks, AnEscapedExceptionEndsItsTaskAlone) {
  Tasks tasks;
  std::string seen;
  const PanicHook before = set_panic_hook([&](const PanicInfo& info) { seen = info.text; });
  std::latch done(1);
  tasks.run([] { throw std::runtime_error("broken"); }).value();
  tasks.run([&] { done.count_down(); }).value();
  done.wait();
  // Stopping first lets the throwing task end before the old hook returns and `seen`, a plain
  // string, is read.
  tasks.stop();
  set_panic_hook(before);
  EXPECT_EQ(seen, "broken");
}

}  // namespace

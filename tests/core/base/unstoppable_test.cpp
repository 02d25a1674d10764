/*
 * Checks that a question asked on another thread can't hold up whoever asks: the wait ends with an
 * answer, at a deadline, on a stop request or when the work fails. `unstoppable::all_ended` tells
 * whether the work is over, and the tests wait on it before they look at what the work left
 * behind.
 */
#include "base/unstoppable.h"

#include <gtest/gtest.h>
#include <latch>
#include <thread>

#include "base/locked.h"
#include "base/panic.h"

namespace {

using namespace std::chrono_literals;
using unstoppable::Question;

std::chrono::steady_clock::time_point in(std::chrono::milliseconds time) {
  return std::chrono::steady_clock::now() + time;
}

TEST(Unstoppable, AnAnswerThatHasComeIsTakenAfterTheDeadline) {
  auto question = Question<std::string>::ask("test", [](std::stop_token) { return "here"; }).value();
  unstoppable::all_ended(std::chrono::steady_clock::now() + 1h);
  // The deadline passed a second ago, yet an answer that is already there is still given.
  EXPECT_EQ(question.wait_until(in(-1s), {}), "here");
}

TEST(Unstoppable, NobodyWaitsForWorkThatHangs) {
  // The work runs on after the block below has dropped the question, so it shares ownership of
  // both.
  const auto released = std::make_shared<std::latch>(1);
  const auto told_to_stop = std::make_shared<std::atomic<bool>>(false);
  {
    auto question = Question<int>::ask("test", [=](std::stop_token stop) {
                      released->wait();
                      *told_to_stop = stop.stop_requested();
                      return 1;
                    }).value();
    EXPECT_EQ(question.wait_until(in(10ms), {}), std::nullopt);
    std::stop_source program_ends;
    program_ends.request_stop();
    EXPECT_EQ(question.wait_until(in(1h), program_ends.get_token()), std::nullopt);
  }
  EXPECT_FALSE(unstoppable::all_ended(in(0ms)));
  // Dropping the question has asked the work to stop by now. The work looks at its token only
  // after this release, so it can't look too early.
  released->count_down();
  unstoppable::all_ended(std::chrono::steady_clock::now() + 1h);
  EXPECT_TRUE(*told_to_stop);
}

TEST(Unstoppable, WorkThatFailsEndsTheWaitAtOnce) {
  Locked<std::string> seen;
  const PanicHook before = set_panic_hook([&](const PanicInfo& info) { *seen.lock_anyway() = info.text; });
  auto question =
      Question<int>::ask("test", [](std::stop_token) -> int { throw std::runtime_error("broken"); }).value();
  EXPECT_EQ(question.wait_until(in(1h), {}), std::nullopt);
  // The hook refers to `seen` and runs on the other thread, so the work has to end before the old
  // hook is put back.
  unstoppable::all_ended(std::chrono::steady_clock::now() + 1h);
  set_panic_hook(before);
  EXPECT_EQ(*seen.lock_anyway(), "broken");
}

}  // namespace

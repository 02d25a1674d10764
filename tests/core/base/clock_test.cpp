/*
 * Checks that a wait ends by a wake-up, by the time or by a stop request, and that callers can
 * tell which. The result is false when stopped; otherwise it names the wake-up, or null if time
 * ran out. Two tests use the real clock and threads, the last a test clock that needs no real
 * waiting.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

#include "test_clock.h"

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

TEST(Waiting, EndsWithAnyWakeUpWithTheTimeAndWithTheProgram) {
  WakeUp first, second;
  const auto wait = [&](std::chrono::nanoseconds longest) {
    return system_clock().wait({}, longest, {&first, &second});
  };
  const std::jthread raiser([&] {
    std::this_thread::sleep_for(20ms);
    second.raise();
  });
  EXPECT_EQ(wait(std::chrono::nanoseconds::max()).by, &second);

  // One wait uses up everything raised so far: it reports first, though second was raised earlier,
  // and the next wait runs out of time.
  for (WakeUp* wake_up : {&second, &first, &first}) wake_up->raise();
  EXPECT_EQ(wait(1h).by, &first) << "raised while nobody waited";
  const Woken by_time = wait(1ms);
  EXPECT_TRUE(by_time);
  EXPECT_EQ(by_time.by, nullptr) << "what was raised together counts once";

  std::stop_source ending;
  const std::jthread ender([&] {
    std::this_thread::sleep_for(20ms);
    ending.request_stop();
  });
  EXPECT_FALSE(system_clock().wait(ending.get_token(), 1h, {&first}));
}

// Two threads answer each other 2000 times. A lost wake-up would leave one waiting until the
// minute is over, and by would be null.
TEST(Waiting, MissesNoWakeUpBetweenALookAndTheWait) {
  constexpr int kRounds = 2000;
  WakeUp question, answer;
  const std::jthread other([&](const std::stop_token& stop) {
    while (system_clock().wait(stop, 1h, {&question})) answer.raise();
  });
  for (int round = 0; round < kRounds; ++round) {
    question.raise();
    ASSERT_EQ(system_clock().wait({}, 1min, {&answer}).by, &answer) << round;
  }
}

TEST(Waiting, ATestLetsHoursPassAtOnce) {
  TestClock clock;
  const times::Time start = clock.now();
  std::stop_source ending;
  WakeUp signed_in;
  std::vector<int> hours;
  clock.in(8h, [&] { signed_in.raise(); });
  clock.in(14h, [&] { clock.turn(-10h); });
  clock.in(21h, [&] { ending.request_stop(); });
  // Waits end after 6 hours by time, after 8 by the wake-up, and after 14 by time, when the clock
  // has just been turned back to 4. The next ends at 10, after 20 hours in all, and the stop at 21
  // ends the loop. Turning the clock does not shift what is planned.
  while (clock.wait(ending.get_token(), 6h, {&signed_in}))
    hours.push_back(static_cast<int>(std::chrono::floor<std::chrono::hours>(clock.now() - start).count()));
  EXPECT_THAT(hours, ElementsAre(6, 8, 4, 10));
}

}  // namespace

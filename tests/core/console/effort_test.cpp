/*
 * Checks how long console work must rest so that it takes little of the processor: `add` books
 * work done, and `rest` says how long to wait before more.
 */
#include "console/effort.h"

#include <gtest/gtest.h>

#include "test_clock.h"

namespace {

using namespace std::chrono_literals;

TEST(Effort, WhatAnOrdinaryCompanyAsksNeverWaitsAndWhatNeverEndsTakesAHundredthOfAProcessor) {
  TestClock clock;
  console::Effort effort(clock);
  const times::Time start = clock.now();
  for (int order = 0; order < 100; ++order) {
    EXPECT_EQ(effort.rest(), 0ns);
    effort.add(10ms);
  }
  for (int order = 0; order < 10'000; ++order) {
    clock.turn(effort.rest());
    effort.add(200ms);
  }
  // 10,000 pieces of 200 ms are 2000 s of work, which at a hundredth must spread over 200,000 s,
  // about 3333 minutes.
  EXPECT_NEAR((clock.now() - start) / 1min, 10'000 * 200ms * 100 / 1min, 10);
}

TEST(Effort, NeitherOneLargePieceNorAClockSetBackStopsTheWorkForLong) {
  TestClock clock;
  console::Effort effort(clock);
  effort.add(1h);
  // A hundred times 1 h would be over four days, so a rest is capped.
  EXPECT_EQ(effort.rest(), 10min);
  clock.turn(-24h);
  effort.add(1ms);
  clock.turn(effort.rest());
  EXPECT_LE(effort.rest(), 1s);
}

}  // namespace

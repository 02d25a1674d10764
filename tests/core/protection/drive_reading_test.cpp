/*
 * Checks how the reading of a drive lets go when somebody wants to eject it, and when it goes on.
 * go_on() hands out a token that is stopped when the drive is asked for, and the next go_on() then
 * pauses on the test's clock. The tests therefore alternate between eject() and pause().
 */
#include "protection/monitors/drive_reading.h"

#include <atomic>
#include <gtest/gtest.h>

#include "ejecting_desktop.h"
#include "soon.h"
#include "test_clock.h"

namespace {

using namespace std::chrono_literals;
using monitors::DriveReading;

class DriveReadingTest : public testing::Test {
 protected:
  DriveReadingTest() {
    clock_.in(24h, [] {});
  }

  /// Somebody wants to take the drive away, and it is let go of.
  void eject() {
    // The token is taken first, and the announcement is repeated until that very token is stopped.
    const std::stop_token let_go = reading_.go_on();
    ASSERT_TRUE(soon([&] {
      desktop_.say_that_it_leaves(drive_);
      return let_go.stop_requested();
    }));
  }
  /// How long it pauses then.
  std::chrono::nanoseconds pause() {
    const times::Time begun = clock_.now();
    reading_.go_on();
    return clock_.now() - begun;
  }

  const std::filesystem::path drive_ = "/media/anna/MY STICK";
  EjectingDesktop desktop_;
  TestClock clock_;
  std::stop_source stop_;
  std::atomic<bool> is_mounted_ = true;
  const std::function<bool()> is_mounted = [this] { return is_mounted_.load(); };
  // Stands last, because it is built from the members above.
  DriveReading reading_{drive_, is_mounted, clock_, stop_.get_token()};
};

TEST_F(DriveReadingTest, GoesOnWhenNobodyTakesTheDriveAfterAll) {
  EXPECT_EQ(pause(), 0s);
  eject();
  EXPECT_GE(pause(), DriveReading::kLongestPause);
  eject();
  EXPECT_GE(pause(), DriveReading::kLongestPause);
}

TEST_F(DriveReadingTest, WhoeverAsksWithoutEndIsHeardNoMore) {
  // Two ejections for each minute of kPatience use the patience up.
  for (auto left = DriveReading::kPatience; left > 0s; left -= 1min) {
    eject();
    pause();
    eject();
    pause();
  }
  // The guard's own token comes back, which no ejection stops.
  EXPECT_EQ(reading_.go_on(), stop_.get_token());
}

TEST_F(DriveReadingTest, APauseEndsWithTheDrive) {
  eject();
  // The drive goes after one second, so the pause must end then and not last for kLongestPause.
  clock_.in(1s, [&] { is_mounted_ = false; });
  EXPECT_LT(pause(), 2s);
}

TEST_F(DriveReadingTest, APauseEndsWithTheGuard) {
  eject();
  clock_.in(1s, [&] { stop_.request_stop(); });
  EXPECT_LT(pause(), 2s);
  EXPECT_TRUE(reading_.go_on().stop_requested());
}

}  // namespace

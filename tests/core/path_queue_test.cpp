/*
 * Checks the order, limit and waiting of a queue of paths, and the schedule by which failed files
 * are tried again. The queue hands out paths put in front, then programs, then the rest, and holds
 * each waiting path once. The retry tests pass in made-up moments, so minutes of delay take no
 * real time; only the test of waiting uses a second thread and a short sleep.
 */
#include "protection/monitors/path_queue.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

#include "protection/monitors/quarantine_retries.h"

namespace {

using namespace std::chrono_literals;
using monitors::Moment;
using monitors::PathQueue;
using monitors::QuarantineRetries;
using testing::ElementsAre;
using testing::IsEmpty;

// The deadline is the present moment, so an empty queue ends the loop instead of blocking it.
std::vector<std::string> take_all(PathQueue& queue) {
  std::vector<std::string> paths;
  while (auto path = queue.next({}, Moment::clock::now())) paths.push_back(*path);
  return paths;
}

TEST(PathQueue, GivesEveryPathOnceAndProgramsFirst) {
  PathQueue queue;
  queue.push("text", false);
  queue.push("program", true);
  queue.push("text", false);
  queue.push("known", false);
  queue.push("second program", true);
  queue.push_first("again");
  // "known" was waiting already and moves to the front, ahead of "again": the latest one put in
  // front comes out first.
  queue.push_first("known");
  EXPECT_TRUE(queue.is_urgent());
  EXPECT_THAT(take_all(queue), ElementsAre("known", "again", "program", "second program", "text"));
  EXPECT_FALSE(queue.is_urgent());
  // A path that has been taken may be queued again.
  queue.push("text", false);
  EXPECT_THAT(take_all(queue), ElementsAre("text"));
}

TEST(PathQueue, CountsWhatItTurnsAway) {
  PathQueue queue;
  for (std::size_t i = 0; i < PathQueue::kMostPaths; ++i) queue.push(std::to_string(i), false);
  // Already waiting, so it is not counted as turned away. Being a program does not help the next
  // path past the limit, but push_first() does go beyond it.
  queue.push("0", false);
  queue.push("turned away", true);
  queue.push_first("harmful");
  EXPECT_EQ(queue.take_dropped(), 1u);
  // Reading the count sets it back to zero.
  EXPECT_EQ(queue.take_dropped(), 0u);
  const auto paths = take_all(queue);
  EXPECT_EQ(paths.size(), PathQueue::kMostPaths + 1);
  EXPECT_EQ(paths.front(), "harmful");
}

TEST(PathQueue, EndsAWaitWhenItIsWokenClosedOrTold) {
  PathQueue queue;
  const auto ends_after = [&](auto end_it) {
    std::jthread other([&] {
      std::this_thread::sleep_for(10ms);
      end_it();
    });
    // There is no deadline, so only end_it() can end this wait. The thread's own stop request
    // comes from its destructor, after next() has returned.
    return queue.next(other.get_stop_token(), std::nullopt);
  };
  EXPECT_EQ(ends_after([&] { queue.wake(); }), std::nullopt);
  EXPECT_EQ(ends_after([&] { queue.push("path", false); }), "path");
  std::stop_source stop;
  stop.request_stop();
  EXPECT_EQ(queue.next(stop.get_token(), std::nullopt), std::nullopt);
  // Closing comes last because it is final: later pushes are ignored.
  EXPECT_EQ(ends_after([&] { queue.close(); }), std::nullopt);
  queue.push("late", false);
  queue.push_first("late");
  EXPECT_THAT(take_all(queue), IsEmpty());
}

TEST(QuarantineRetries, TriesSixTimesLaterAndLater) {
  QuarantineRetries retries;
  Moment now;
  for (const auto delay : {2s, 5s, 15s, 30s, 60s, 120s}) {
    ASSERT_TRUE(retries.failed("file", now));
    EXPECT_EQ(retries.next_due(), now + delay);
    EXPECT_THAT(retries.take_due(now + delay - 1ms), IsEmpty());
    // Each delay counts from the latest failure. Taking a file keeps its number of failures, which
    // is why the next delay is longer.
    now += delay;
    EXPECT_THAT(retries.take_due(now), ElementsAre("file"));
    EXPECT_THAT(retries.take_due(now), IsEmpty()) << "it is on its way already";
  }
  // The seventh failure gives up and forgets the file, so the failure after it starts anew.
  EXPECT_FALSE(retries.failed("file", now));
  EXPECT_EQ(retries.next_due(), std::nullopt);
  EXPECT_TRUE(retries.failed("file", now)) << "a new turn for a file that is written again";
}

TEST(QuarantineRetries, ForgetsWhatIsSettled) {
  QuarantineRetries retries;
  retries.failed("a", Moment());
  retries.failed("b", Moment() + 1s);
  retries.settled("a");
  // "b" failed at 1 s and is due 2 s later; "a", due at 2 s, no longer counts.
  EXPECT_EQ(retries.next_due(), Moment() + 3s);
}

}  // namespace

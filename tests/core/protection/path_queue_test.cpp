/*
 * Tests the queue that hands changed paths to a scanner, and the delays between attempts to
 * quarantine a file. Paths enter through the push methods, which decide their rank or the moment
 * they are due, and leave one by one through next, which waits until a path is due, the given
 * moment is reached or something ends the wait. The tests use the real clock, so they check how
 * long a path rests by lower bounds.
 */
#include "protection/monitors/path_queue.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

#include "private_folder.h"
#include "protection/monitors/quarantine_retries.h"

namespace {

using namespace std::chrono_literals;
using monitors::Moment;
using monitors::PathQueue;
using monitors::QuarantineRetries;
using testing::ElementsAre;
using testing::IsEmpty;

// The deadline is now, so next returns nothing instead of waiting, and paths that rest or are due
// later stay in the queue.
std::vector<std::string> take_all(PathQueue& queue) {
  std::vector<std::string> paths;
  while (auto path = queue.next({}, Moment::clock::now())) paths.push_back(*path);
  return paths;
}

TEST(PathQueue, GivesEveryPathOnceAndProgramsFirst) {
  PathQueue queue;
  queue.push_last("/a/theirs");
  for (int i = 0; i < 10'000; ++i) queue.push("/a/text", false);
  queue.push("/b/program", true);
  queue.push("/a/text", false);
  queue.push("/c/program", true);
  queue.push("/b/program", true);
  queue.push_first("/a/again");
  queue.push_first("/a/known");
  queue.push_later("/a/later", Moment::clock::now() + 1h);
  queue.push_later("/d/theirs", Moment::clock::now(), true);
  EXPECT_TRUE(queue.is_urgent());
  // The 10,001 pushes of /a/text give one entry. The latest push_first comes out first, programs
  // keep their order, and /a/later is not due for an hour.
  EXPECT_THAT(take_all(queue), ElementsAre("/a/known", "/a/again", "/b/program", "/c/program", "/a/text",
                                           "/a/theirs", "/d/theirs"));
  EXPECT_FALSE(queue.is_urgent());
  queue.push("/a/text", false);
  EXPECT_THAT(take_all(queue), ElementsAre("/a/text"));
  queue.push_later("/a/sooner", Moment::clock::now() + 50ms);
  // next may return without a path before this one is due, so it is asked until it has one.
  std::optional<std::string> sooner;
  while (!sooner) sooner = queue.next({}, std::nullopt);
  EXPECT_EQ(sooner, "/a/sooner");
}

TEST(PathQueue, WhatWaitsFollowsItsFolder) {
  PathQueue queue;
  // /a/xy/4 shares only the beginning of its text with /a/x and must stay, while /a/x/y/3 has to
  // join the /b/y that is waiting already.
  for (const char* path : {"/a/x/0", "/a/x/1", "/a/x/2", "/a/x/y/3", "/a/xy/4", "/b/y/5"})
    queue.push(path, false);
  EXPECT_EQ(queue.next({}, std::nullopt), "/a/x/0");
  queue.push("/a/x/6", false);  // its folder has its turn
  queue.push_first("/a/x/7");
  queue.push_later("/a/x/8", Moment::clock::now());
  queue.folder_renamed("/a/x", "/b");
  queue.folder_renamed("/c", "/d");
  EXPECT_THAT(take_all(queue), testing::UnorderedElementsAre("/b/0", "/b/1", "/b/2", "/b/y/3", "/a/xy/4",
                                                             "/b/y/5", "/b/6", "/b/7", "/b/8"));
}

TEST(PathQueue, ForgetsWhatIsGoneButNotWhatMovedAlong) {
  const PrivateFolder folder;
  const auto stays = put_file(folder.path() / "a/file", ""), moves = put_file(folder.path() / "b/file", "");
  PathQueue queue;
  queue.push_last(stays);
  queue.push_last(moves);
  // None of these 10,000 files exists, so the calls of events_heard have to clear them all out.
  for (int i = 10'000; i < 20'000; ++i)
    queue.push_last(folder.path() / "a" / (std::string(200, 'x') + std::to_string(i)));
  std::filesystem::rename(folder.path() / "b", folder.path() / "c");
  // b/file is missing under its old name here, as the folder has moved but the queue has not been
  // told yet. Dropping it now would lose a file that still exists as c/file.
  queue.events_heard();
  queue.folder_renamed(folder.path() / "b", folder.path() / "c");
  for (int i = 0; i < 100; ++i) queue.events_heard();
  EXPECT_THAT(take_all(queue), ElementsAre(stays, folder.path() / "c/file"));
}

TEST(PathQueue, AFileThatTookLongRestsBeforeItIsGivenAgain) {
  PathQueue queue;
  queue.push("/log", false);
  queue.next({}, std::nullopt);
  queue.push("/log", false);  // it also changes while it is scanned
  // Nothing tells the queue that a scan is over except the next call of next, so this sleep makes
  // the scan of /log a long one.
  std::this_thread::sleep_for(200ms);
  const Moment since = Moment::clock::now();
  EXPECT_THAT(take_all(queue), IsEmpty());
  for (int i = 0; i < 10; ++i) queue.push("/log", false);
  queue.push("/other", false);
  EXPECT_THAT(take_all(queue), ElementsAre("/other"));
  EXPECT_LT(queue.done_until(), since) << "it changed after its last scan had begun";
  std::optional<std::string> path;
  while (!path) path = queue.next({}, std::nullopt);
  EXPECT_EQ(path, "/log");
  EXPECT_GE(Moment::clock::now() - since, 1500ms);
  EXPECT_THAT(take_all(queue), IsEmpty());
  EXPECT_GT(queue.done_until(), since);
  // A retry that still waits leaves no moment up to which everything is done.
  queue.push_later("/retry", since + 1h);
  EXPECT_EQ(queue.done_until(), std::nullopt);
}

TEST(PathQueue, AnUnfinishedFileRestsFirstAndIsGivenHoweverOftenItChanges) {
  PathQueue queue;
  const auto give = [&] {
    const Moment since = Moment::clock::now();
    std::optional<std::string> path;
    while (!path) {
      // Pushed again before every try, about each millisecond, so a rest that began anew with each
      // change would never end.
      queue.push_unfinished("/film.part");
      path = queue.next({}, Moment::clock::now() + 1ms);
    }
    EXPECT_EQ(path, "/film.part");
    return Moment::clock::now() - since;
  };
  queue.push_unfinished("/film.part");
  EXPECT_THAT(take_all(queue), IsEmpty());
  EXPECT_EQ(queue.done_until(), std::nullopt) << "nobody has looked at it";
  give();
  EXPECT_GE(give(), 2s);
  queue.push_unfinished("/film.part");
  EXPECT_THAT(take_all(queue), IsEmpty());
  EXPECT_TRUE(queue.done_until()) << "its endless changes would keep all from being noted";
}

TEST(PathQueue, EndsAWaitWhenItIsWokenClosedOrTold) {
  PathQueue queue;
  const auto ends_after = [&](auto end_it) {
    // The token is not asked to stop before next has returned, so only end_it can end the wait.
    // The thread is joined on return, which makes end_it complete before the next check.
    std::jthread other([&] {
      std::this_thread::sleep_for(10ms);
      end_it();
    });
    return queue.next(other.get_stop_token(), std::nullopt);
  };
  EXPECT_EQ(ends_after([&] { queue.wake(); }), std::nullopt);
  EXPECT_EQ(ends_after([&] { queue.push("path", false); }), "path");
  std::stop_source stop;
  stop.request_stop();
  EXPECT_EQ(queue.next(stop.get_token(), std::nullopt), std::nullopt);
  EXPECT_EQ(ends_after([&] { queue.close(); }), std::nullopt);
  // A closed queue takes nothing more.
  queue.push("late", false);
  queue.push_first("late");
  EXPECT_THAT(take_all(queue), IsEmpty());
}

TEST(QuarantineRetries, TriesSixTimesLaterAndLater) {
  QuarantineRetries retries;
  Moment now;
  for (const auto delay : {2s, 5s, 15s, 30s, 60s, 120s}) {
    ASSERT_EQ(retries.failed("file", now), now + delay);
    now += delay;
  }
  // After the sixth delay, 232 s in all, the file is given up and its count starts over.
  EXPECT_EQ(retries.failed("file", now), std::nullopt);
  EXPECT_EQ(retries.failed("file", now), now + 2s) << "a new turn for a file that is written again";
  // Without this the next delay would be 5s, the second in the row.
  retries.settled("file");
  EXPECT_EQ(retries.failed("file", now), now + 2s);
}

}  // namespace

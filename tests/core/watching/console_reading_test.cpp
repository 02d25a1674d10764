/*
 * Checks how a WatchReport is trimmed on its way to the console. A helper fills a report with
 * equal entries of a chosen length, each test hands it to watching_report, and the result is
 * measured. One test covers the limits on single texts and on the number of entries, the other the
 * limit on the size of the whole written report.
 */
#include "watching/console_reading.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using namespace watching;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

WatchReport reading(std::size_t watchers, std::size_t leftovers, std::size_t letters = 1) {
  const std::string text(letters, 'x');
  WatchReport reading = {.checked_at = "2026-03-01T12:00:00.5+02:00"};
  reading.watchers.assign(watchers,
                          {.id = text, .area = Area::Traffic, .detail = text, .can = text, .why = text});
  reading.leftovers.assign(leftovers, {.id = text, .detail = text, .effect = text});
  return reading;
}

TEST(ConsoleReading, LeavesOutThisProgramAndCutsWhatIsLong) {
  // Of 261 watchers the resize keeps 62: the 60 of ThisApp in front and two others. The two that
  // remain in the result are therefore the others.
  WatchReport look = reading(201, 250, 1100);
  look.watchers.insert(look.watchers.begin(), 60, {.area = Area::ThisApp});
  look.watchers.resize(62);
  look.leftovers.resize(1);
  // The title has 301 characters in 303 bytes. The result keeps 300 characters, so the cut counts
  // characters and never halves a two-byte letter.
  look.watchers.back().title = std::string(299, 't') + "éé";
  look.not_read.assign(25, std::string(301, 'n'));
  const WatchingReport report = watching_report(look, {});
  EXPECT_EQ(report.checked_at, "2026-03-01T10:00:00Z");
  ASSERT_THAT(report.watchers, SizeIs(2));
  EXPECT_EQ(report.watchers.back().title, std::string(299, 't') + "é");
  EXPECT_EQ(report.watchers.back().id.size() + report.watchers.back().why.size(), 1200u);
  EXPECT_THAT(report.not_read, SizeIs(20));
  EXPECT_EQ(report.not_read.back().size(), 300u);
  EXPECT_THAT(watching_report(reading(250, 250), {}).leftovers, SizeIs(200));
}

TEST(ConsoleReading, DropsItsLastItemsToStayWithinTheLimit) {
  constexpr std::size_t kLimit = 204800;
  WatchReport look = reading(60, 60, 1000);
  look.not_read.assign(25, "n");
  const WatchingReport report = watching_report(look, {});
  EXPECT_THAT(report.watchers, SizeIs(60));
  const std::size_t dropped = 60 - report.leftovers.size();
  EXPECT_THAT(report.not_read, SizeIs(20));
  EXPECT_EQ(report.not_read.back(),
            "Too much to send at once: the last " + std::to_string(dropped) + " of the list were left out");
  // The notice is added on top of the limit, so its letters are taken off before the comparison.
  const std::size_t size = record::write(report).size() - report.not_read.back().size();
  EXPECT_LE(size, kLimit);
  // All leftovers are equal, so the last one stands for the first that was dropped: with it and 10
  // bytes to spare the limit would be passed.
  EXPECT_GT(size + record::write(report.leftovers.back()).size() + 10, kLimit) << "no more than needed";

  // Leftovers go first and watchers only once no leftover remains. Nothing else was unread, so the
  // notice stands alone.
  const WatchingReport watchers_too = watching_report(reading(100, 3, 1000), {});
  EXPECT_THAT(watchers_too.leftovers, IsEmpty());
  EXPECT_LT(watchers_too.watchers.size(), 100u);
  EXPECT_THAT(watchers_too.not_read, SizeIs(1));
}

}  // namespace

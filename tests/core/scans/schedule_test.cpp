/*
 * Checks scheduled scans in three layers: the calendar that finds the runs around a moment, the
 * stored schedule that knows whether a run is owed, and the loop that starts owed runs. Time comes
 * from a test clock and a chosen time zone, so days pass without waiting. A run becomes due when
 * its time has passed since the last settled one, and stays owed until it is settled. In the loop
 * that takes a scan which has ended, not merely one that was started.
 */
#include <gmock/gmock.h>

#include "base/wall_clock.h"
#include "private_store.h"
#include "scans/schedule/calendar.h"
#include "scans/schedule/scheduler.h"
#include "scripted_service.h"
#include "test_clock.h"
#include "time_zone.h"

namespace {

using namespace std::chrono_literals;
using schedule::ScanSchedule;
using schedule::ScheduleConfig;
using state::ScanStatus;
using testing::ElementsAre;
using testing::IsEmpty;

times::Time at(std::string_view text) { return times::parse_rfc3339(text).value(); }

TEST(ScanCalendar, FindsTheRunsAroundAMomentWhateverTheClocksDo) {
  // Passed to nothing: the calendar takes no zone, so this object sets the one it works in and has
  // to live as long as the test.
  const TimeZone berlin("Europe/Berlin");
  const auto daily = [](std::string time) { return ScheduleConfig{.frequency = "daily", .time = time}; };
  const auto weekly = [](std::string time, std::optional<uint8_t> day) {
    return ScheduleConfig{.frequency = "weekly", .time = time, .day_of_week = day};
  };
  const auto monthly = [](std::string time) { return ScheduleConfig{.frequency = "monthly", .time = time}; };
  // last may be now itself, while next is always later. A time that the spring change skips has no
  // run that day, and one that autumn repeats runs at its first pass: at 02:10+01:00 the
  // 02:30+02:00 is already 40 minutes ago. Weekdays count from Sunday as 0 and wrap at 7, so 9 is
  // 2, a Tuesday.
  const struct {
    const char* about;
    ScheduleConfig schedule;
    const char* now;
    const char* last;
    const char* next;
  } kCases[] = {
      {"a run's own minute", daily("12:00"), "2025-03-03T12:00:00+01:00", "2025-03-03T12:00:00+01:00",
       "2025-03-04T12:00:00+01:00"},
      {"just before", daily("12:00"), "2025-03-03T11:59:59+01:00", "2025-03-02T12:00:00+01:00",
       "2025-03-03T12:00:00+01:00"},
      {"the wall clock's day, not that of UTC", daily("00:10"), "2025-07-01T00:20:00+02:00",
       "2025-07-01T00:10:00+02:00", "2025-07-02T00:10:00+02:00"},
      {"spring leaves 02:30 out", daily("02:30"), "2025-03-30T12:00:00+02:00", "2025-03-29T02:30:00+01:00",
       "2025-03-31T02:30:00+02:00"},
      {"the night before that", daily("02:30"), "2025-03-30T01:59:59+01:00", "2025-03-29T02:30:00+01:00",
       "2025-03-31T02:30:00+02:00"},
      {"03:00 follows 01:59 then", daily("03:00"), "2025-03-30T01:59:59+01:00", "2025-03-29T03:00:00+01:00",
       "2025-03-30T03:00:00+02:00"},
      {"autumn has 02:30 twice: the first counts", daily("02:30"), "2025-10-26T02:10:00+02:00",
       "2025-10-25T02:30:00+02:00", "2025-10-26T02:30:00+02:00"},
      {"and the second does not", daily("02:30"), "2025-10-26T02:10:00+01:00", "2025-10-26T02:30:00+02:00",
       "2025-10-27T02:30:00+01:00"},
      {"03:00 comes once", daily("03:00"), "2025-10-26T02:59:00+01:00", "2025-10-25T03:00:00+02:00",
       "2025-10-26T03:00:00+01:00"},
      {"a week across the change", weekly("12:00", 1), "2025-03-29T09:00:00+01:00",
       "2025-03-24T12:00:00+01:00", "2025-03-31T12:00:00+02:00"},
      {"a weekly run in the gap", weekly("02:30", 0), "2025-03-30T12:00:00+02:00",
       "2025-03-23T02:30:00+01:00", "2025-04-06T02:30:00+02:00"},
      {"Monday where no day is set", weekly("12:00", std::nullopt), "2025-03-04T09:00:00+01:00",
       "2025-03-03T12:00:00+01:00", "2025-03-10T12:00:00+01:00"},
      {"a stored day 9 is a Tuesday", weekly("12:00", 9), "2025-03-05T09:00:00+01:00",
       "2025-03-04T12:00:00+01:00", "2025-03-11T12:00:00+01:00"},
      {"before the hour on the 1st", monthly("09:30"), "2025-03-01T09:00:00+01:00",
       "2025-02-01T09:30:00+01:00", "2025-03-01T09:30:00+01:00"},
      {"the 31st", monthly("09:30"), "2025-12-31T23:59:59+01:00", "2025-12-01T09:30:00+01:00",
       "2026-01-01T09:30:00+01:00"},
      {"the leap day", daily("12:00"), "2028-02-28T13:00:00+01:00", "2028-02-28T12:00:00+01:00",
       "2028-02-29T12:00:00+01:00"},
      {"behind the leap day", daily("12:00"), "2028-03-01T11:00:00+01:00", "2028-02-29T12:00:00+01:00",
       "2028-03-01T12:00:00+01:00"},
  };
  for (const auto& one : kCases) {
    const auto last = last_occurrence(one.schedule, at(one.now));
    const auto next = next_occurrence(one.schedule, at(one.now));
    // Comparing the written form checks the offset as well as the moment.
    EXPECT_EQ(last ? wall_clock::rfc3339(*last) : "none", one.last) << one.about;
    EXPECT_EQ(next ? wall_clock::rfc3339(*next) : "none", one.next) << one.about;
  }
  // An unknown frequency gives no run instead of falling back to another.
  EXPECT_FALSE(schedule::next_occurrence({.frequency = "hourly"}, at("2025-03-03T12:00:00Z")));
}

TEST(ScanCalendar, KnowsOtherOffsetsThanWholeHours) {
  const TimeZone st_johns("America/St_Johns");
  // 02:00 UTC less three and a half hours is 22:30 of the day before, here also of the year
  // before. The half second is dropped.
  EXPECT_EQ(wall_clock::rfc3339(at("2025-01-01T02:00:00.5Z")), "2024-12-31T22:30:00-03:30");
  // The default time of 12:00 is 15:30 UTC there, one second after the moment asked about.
  EXPECT_EQ(schedule::next_occurrence({.frequency = "daily"}, at("2025-01-01T15:29:59Z")),
            at("2025-01-01T15:30:00Z"));
}

TEST(ScanCalendar, ReadsTimesAsPeopleWriteThem) {
  // The result counts from midnight: 2 * 60 + 5 = 125 minutes. Spaces around a number, one plus
  // sign and leading zeros are accepted.
  for (const char* text : {"02:05", "2:5", " +2 : +5 ", "0002:0005"}) {
    EXPECT_EQ(schedule::parse_time(text), 125min) << text;
  }
  // 4294967298 is 2^32 + 2, so an hour that wrapped at 32 bits would pass for 2.
  for (const char* text : {"24:00", "12:60", "12:00:00", "12", ":30", "12:", "-1:00", "+:00", "++1:00",
                           "1 2:00", "4294967298:00", "noon", ""}) {
    EXPECT_FALSE(schedule::parse_time(text)) << text;
  }
}

class Schedule : public PrivateStore {
 protected:
  /// The store refuses to keep the time of the last run from now on.
  void fill_disk() {
    // Only this one key is refused, so saving a schedule still works while noting a run fails.
    ASSERT_TRUE(file()
                    .run("CREATE TRIGGER full BEFORE INSERT ON settings WHEN NEW.key = 'schedule_last_run' "
                         "BEGIN SELECT RAISE(ABORT, 'disk is full'); END")
                    .ok());
  }

  // The order matters: the zone is in force and the store and clock exist before the schedule that
  // uses them.
  const TimeZone utc_{"UTC"};
  TestClock clock_{at("2025-03-04T09:00:00Z")};  // a Tuesday
  const std::shared_ptr<db::Database> store_ = open();
  ScanSchedule schedule_{store_, clock_};
};

TEST_F(Schedule, RunsQuicklyOnMondaysUntilSomebodySetsOne) {
  EXPECT_EQ(record::write(schedule_.view().value()),
            R"({"enabled":true,"scan_type":"quick","frequency":"weekly","time":"12:00","day_of_week":1,)"
            R"("saved":false,"next_run":"2025-03-10T12:00:00+00:00","owed":false})");

  // Asking has an effect: the first question sets the point from which runs are counted. Without
  // it, the runs below would not be known as missed.
  EXPECT_FALSE(schedule_.due_now()) << "the first look only settles what was before";
  // Turned by the difference, the clock stands at March 31, 13:00. The Mondays 10, 17, 24 and 31
  // have passed by then.
  clock_.turn(at("2025-03-31T13:00:00Z") - clock_.now());
  const auto view = schedule_.view().value();
  EXPECT_TRUE(view.owed);
  EXPECT_FALSE(view.next_run);
  EXPECT_EQ(schedule_.due_now().value().scan_type, "quick");
  schedule_.settle();
  EXPECT_FALSE(schedule_.due_now()) << "four missed runs make one";
}

TEST_F(Schedule, ANewOneBeginsWithItsNextRun) {
  // It is 09:00, so today's 02:00 is already over. It must not be owed, as the schedule didn't
  // exist then.
  ASSERT_TRUE(schedule_.save({.scan_type = "full", .frequency = "daily", .time = "02:00"}).ok());
  EXPECT_FALSE(schedule_.due_now());
  EXPECT_EQ(schedule_.view().value().next_run, "2025-03-05T02:00:00+00:00");
  clock_.turn(24h);
  EXPECT_TRUE(schedule_.due_now());
  ASSERT_TRUE(schedule_.save({.enabled = false, .frequency = "daily"}).ok());
  // This passes the default time of 12:00, so a run would be due if the schedule were enabled.
  clock_.turn(24h);
  EXPECT_FALSE(schedule_.due_now());
  EXPECT_FALSE(schedule_.view().value().next_run);
}

TEST_F(Schedule, RefusesTheFirstFaultAndStoresNothing) {
  // Most cases hold a second fault further on, which fixes the order of the checks: kind of scan,
  // frequency, time, day. A wrong day is refused even for a daily schedule, which doesn't use it.
  const std::pair<ScheduleConfig, const char*> kCases[] = {
      {{.scan_type = "custom", .frequency = "hourly"}, "custom is not a scan that can be scheduled"},
      {{.frequency = "hourly", .time = "noon"}, "Choose how often: daily, weekly or monthly."},
      {{.time = "25:00", .day_of_week = 7}, "Choose a time for the scan, such as 02:00."},
      {{.frequency = "daily", .day_of_week = 7}, "Choose a day of the week."},
  };
  const auto before = store_->get_all_settings().value();
  for (const auto& [config, message] : kCases) {
    const auto saved = schedule_.save(config);
    ASSERT_FALSE(saved.ok()) << message;
    EXPECT_EQ(saved.error().for_person(), message);
  }
  EXPECT_EQ(store_->get_all_settings().value(), before);
}

TEST_F(Schedule, AWrongClockHoldsNoRunBackForLong) {
  // A last run in the future, as a clock once set wrong would leave it. Taken at its word, it
  // would hold back each run until 2031; instead the weekly run is due within the week.
  ASSERT_TRUE(store_->set_setting("schedule_last_run", "2031-01-01T00:00:00+00:00").ok());
  EXPECT_FALSE(schedule_.due_now());
  clock_.turn(7 * 24h);
  EXPECT_TRUE(schedule_.due_now());
}

class Scheduler : public Schedule {
 protected:
  /// Lives through ten minutes and gives what was started.
  std::vector<std::string> follow(bool delegated = false) {
    using namespace protection_service;
    std::deque<Result<Reply>> replies;
    // One status answer makes the link find a service; otherwise the script has no replies at all.
    if (delegated) replies.push_back(Reply(Status()));
    ServiceLink link(std::make_unique<ScriptedService>(std::move(replies)), true);
    link.refresh();
    std::vector<std::string> started;
    // The test clock runs this after ten minutes, and the stop makes follow_schedule return.
    clock_.in(10min, [&] { stop_.request_stop(); });
    schedule::follow_schedule({.schedule = schedule_,
                               .state = state_,
                               .link = link,
                               .start_scan = [&](const std::string& type) -> Result<> {
                                 EXPECT_FALSE(state_.gaming_mode);
                                 started.push_back(type);
                                 // The scan stays in this state until a test sets another, so the
                                 // loop has to wait for its end.
                                 set_scan(ScanStatus::Scanning);
                                 return {};
                               },
                               .clock = clock_},
                              stop_.get_token());
    return started;
  }
  void set_scan(ScanStatus status) { state_.scan.lock_anyway()->status = status; }
  void set_scan_in(std::chrono::seconds later, ScanStatus status) {
    clock_.in(later, [this, status] { set_scan(status); });
  }

  // The clock stands at 09:00, so the run falls due two minutes into the ten.
  void SetUp() override { ASSERT_TRUE(schedule_.save({.frequency = "daily", .time = "09:02"}).ok()); }

  state::AppState state_;
  std::stop_source stop_;
};

TEST_F(Scheduler, MakesAnOwedRunOnceAlsoWhenTheDiskIsFull) {
  // The run can't be noted on disk, so it has to be remembered otherwise, or it would start again
  // once the scan has ended. Pausing is no such end, but cancelling is, and it settles the run
  // too.
  fill_disk();
  set_scan_in(3min, ScanStatus::Paused);
  set_scan_in(4min, ScanStatus::Cancelled);
  EXPECT_THAT(follow(), ElementsAre("quick"));
  EXPECT_FALSE(schedule_.view().value().owed);
}

// The run is owed from 09:02, held back by gaming mode until 09:04 and by a paused scan until
// 09:06. The end at 09:08 is that of the scheduled scan itself and settles the run.
TEST_F(Scheduler, WaitsForAnotherScanAndForTheEndOfGamingMode) {
  state_.gaming_mode = true;
  clock_.in(4min, [&] {
    EXPECT_TRUE(schedule_.view().value().owed);
    state_.gaming_mode = false;
    set_scan(ScanStatus::Paused);
  });
  clock_.in(6min, [&] {
    EXPECT_TRUE(schedule_.view().value().owed);
    set_scan(ScanStatus::Completed);
  });
  set_scan_in(8min, ScanStatus::Completed);
  EXPECT_THAT(follow(), ElementsAre("quick"));
  EXPECT_FALSE(schedule_.view().value().owed);
}

TEST_F(Scheduler, LeavesTheRunsToTheProtectionServiceOnceThatTookThem) {
  schedule_.note_taken_over(true).value();
  EXPECT_THAT(follow(true), IsEmpty());
  EXPECT_FALSE(schedule_.view()->owed) << "nobody makes the run again when the service falls silent";

  schedule_.note_taken_over(false).value();
  // The first ten minutes ended at 09:10, so 09:12 falls into the second ten. The service still
  // answers, but as it no longer has the runs, they are made here.
  ASSERT_TRUE(schedule_.save({.frequency = "daily", .time = "09:12"}).ok());
  // A requested stop can't be taken back, so the second round needs a new source.
  stop_ = {};
  EXPECT_THAT(follow(true), ElementsAre("quick"));
}

// The scan is still running when the stop comes, so nothing settles the run and it stays owed for
// the next start.
TEST_F(Scheduler, AScanThatTheProgramsEndCutsOffIsStillOwed) {
  EXPECT_THAT(follow(), ElementsAre("quick"));
  EXPECT_TRUE(schedule_.view().value().owed);
}

TEST_F(Schedule, IsReadFromAnObjectAlone) {
  const std::string object = record::write(ScheduleConfig());
  EXPECT_TRUE(record::read<ScheduleConfig>(object).ok());
  // The list holds fitting values, but without names a value in the wrong place could go
  // unnoticed, so only an object is read.
  EXPECT_EQ(record::read<ScheduleConfig>(R"([true,"quick","weekly","12:00",1])").error().message,
            "expected struct ScheduleConfig, found a list");
}

}  // namespace

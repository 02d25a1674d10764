#include <fmt/format.h>
#include <functional>
#include <gmock/gmock.h>

#include "base/wall_clock.h"
#include "private_store.h"
#include "time_zone.h"
#include "usage/advice.h"
#include "usage/commands.h"
#include "usage/programs.h"

namespace {

using namespace std::chrono_literals;
using namespace usage;
using db::AppKind;
using testing::ElementsAre;

constexpr int64_t kMinute = 60'000;
constexpr int64_t kMost = std::numeric_limits<int64_t>::max();

times::Time at(std::string_view text) { return times::parse_rfc3339(text).value(); }
int64_t seconds(std::string_view text) {
  return std::chrono::floor<std::chrono::seconds>(at(text)).time_since_epoch().count();
}

class UsageReports : public PrivateStore {
 protected:
  void fill(const std::string& statements) {
    file().run(("BEGIN;" + statements + ";COMMIT").c_str()).value();
  }

  const std::shared_ptr<db::Database> store_ = open();
};

std::vector<std::string> starts(const UsageReport& report) {
  std::vector<std::string> starts;
  for (const Bar& bar : report.bars) starts.push_back(bar.start);
  return starts;
}

TEST_F(UsageReports, ADayHasItsOwnHoursWhateverTheClocksDo) {
  const struct {
    const char* zone;
    const char* now;
    Period period;
    std::size_t hours;
    const char* first;
    const char* last;
  } kCases[] = {
      {"Europe/Berlin", "2025-03-31T12:00:00+02:00", Period::Yesterday, 23, "2025-03-30T00:00:00+01:00",
       "2025-03-30T23:00:00+02:00"},
      {"Europe/Berlin", "2025-10-27T00:00:00+01:00", Period::Yesterday, 25, "2025-10-26T00:00:00+02:00",
       "2025-10-26T23:00:00+01:00"},
      {"Europe/Berlin", "2025-10-26T02:30:00+01:00", Period::Today, 4, "2025-10-26T00:00:00+02:00",
       "2025-10-26T02:00:00+01:00"},
      {"America/Santiago", "2025-09-08T08:00:00-03:00", Period::Yesterday, 23, "2025-09-07T01:00:00-03:00",
       "2025-09-07T23:00:00-03:00"},
      {"America/Santiago", "2025-04-06T08:00:00-04:00", Period::Yesterday, 25, "2025-04-05T00:00:00-03:00",
       "2025-04-05T23:00:00-04:00"},
      {"Australia/Lord_Howe", "2025-04-07T08:00:00+10:30", Period::Yesterday, 24, "2025-04-06T00:00:00+11:00",
       "2025-04-06T23:00:00+10:30"},
      {"Australia/Lord_Howe", "2025-10-06T08:00:00+11:00", Period::Yesterday, 23, "2025-10-05T00:00:00+10:30",
       "2025-10-05T23:00:00+11:00"},
      {"UTC", "2025-06-01T09:30:00Z", Period::Today, 10, "2025-06-01T00:00:00+00:00",
       "2025-06-01T09:00:00+00:00"},
      {"UTC", "2025-06-01T00:00:00Z", Period::Today, 1, "2025-06-01T00:00:00+00:00",
       "2025-06-01T00:00:00+00:00"},
  };
  for (const auto& one : kCases) {
    SCOPED_TRACE(std::string(one.zone) + " " + one.first);
    const TimeZone zone(one.zone);
    // A minute of use in every half hour of these days: only what begins with an hour of the clock counts.
    std::string rows = "DELETE FROM usage_hour;";
    for (int64_t half = seconds(one.now) / 1800 - 120; half < seconds(one.now) / 1800 + 60; ++half)
      rows += fmt::format("INSERT INTO usage_hour (hour, in_use_ms) VALUES ({}, {});", half * 1800, kMinute);
    fill(rows);

    const UsageReport report = usage_report(*store_, one.period, at(one.now)).value();
    ASSERT_EQ(report.bars.size(), one.hours);
    EXPECT_EQ(report.bars.front().start, one.first);
    EXPECT_EQ(report.bars.back().start, one.last);
    for (const Bar& bar : report.bars) EXPECT_EQ(bar.times.in_use_ms, kMinute) << bar.start;
    EXPECT_EQ(report.totals.in_use_ms, static_cast<int64_t>(one.hours) * kMinute);
  }
}

TEST_F(UsageReports, EachDayStandsAtItsOwnBeginning) {
  std::string rows;
  for (const char* month : {"2025-04", "2025-09", "2025-10"}) {
    for (int day = 1; day <= 30; ++day)
      rows += fmt::format("INSERT INTO usage_day (day, in_use_ms) VALUES ('{}-{:02}', {});", month, day, day);
  }
  fill(rows);
  const auto used = [](const UsageReport& report) {
    std::vector<int64_t> used;
    for (const Bar& bar : report.bars) used.push_back(bar.times.in_use_ms);
    return used;
  };
  {
    const TimeZone santiago("America/Santiago");
    const auto spring = usage_report(*store_, Period::Week, at("2025-09-09T00:30:00-03:00")).value();
    EXPECT_THAT(starts(spring), ElementsAre("2025-09-03T00:00:00-04:00", "2025-09-04T00:00:00-04:00",
                                            "2025-09-05T00:00:00-04:00", "2025-09-06T00:00:00-04:00",
                                            "2025-09-07T01:00:00-03:00", "2025-09-08T00:00:00-03:00",
                                            "2025-09-09T00:00:00-03:00"));
    EXPECT_THAT(used(spring), ElementsAre(3, 4, 5, 6, 7, 8, 9));
    const auto autumn = usage_report(*store_, Period::Week, at("2025-04-07T23:30:00-04:00")).value();
    EXPECT_THAT(used(autumn), ElementsAre(1, 2, 3, 4, 5, 6, 7));
    EXPECT_EQ(starts(autumn)[4], "2025-04-05T00:00:00-03:00");
    EXPECT_EQ(starts(autumn)[5], "2025-04-06T00:00:00-04:00");
  }
  const TimeZone berlin("Europe/Berlin");
  const auto month = usage_report(*store_, Period::Month, at("2025-10-30T00:00:00+01:00")).value();
  ASSERT_EQ(month.bars.size(), 30u);
  EXPECT_EQ(month.bars[25].start, "2025-10-26T00:00:00+02:00");
  EXPECT_EQ(month.bars[26].start, "2025-10-27T00:00:00+01:00");
  EXPECT_EQ(month.bars[26].times.in_use_ms, 27);
  EXPECT_EQ(month.first_use, std::nullopt);
}

TEST_F(UsageReports, TellsWhatTheTablesHold) {
  const TimeZone utc("UTC");
  const int64_t nine = seconds("2025-06-01T09:00:00Z");
  fill(fmt::format(
      "INSERT INTO usage_hour (hour, not_running_ms, first_use, last_use) VALUES ({0}, 5, {0} + 60, {0} + "
      "90);"
      "INSERT INTO usage_hour (hour, first_use) VALUES ({0} - 3600, {0} - 60);"
      "INSERT INTO usage_app_day (day, app, front_ms, in_use_ms, mem_sum, mem_samples, mem_peak, net_up) "
      "VALUES "
      "('2025-06-01', 'c:\\a\\b.exe', 9, 5, 7, 2, 4, 1), ('2025-06-01', 'svc:one+two', 9, 5, 0, 0, 4, 0),"
      "('2025-06-01', 'nothing', 0, 0, 0, 0, 0, 0), ('2025-06-01', 'pkg:x', 1, 6, 0, 0, 0, 0),"
      "('2025-05-31', 'c:\\old.exe', 9, 9, 9, 9, 9, 9);"
      "INSERT INTO usage_apps (app, kind, name, path) VALUES "
      "('c:\\a\\b.exe', 'program', 'Ledger', 'C:\\A\\B.exe'), ('pkg:x', 'store_app', '', NULL);"
      "INSERT INTO settings (key, value) VALUES ('usage_since', '{0}')",
      nine));
  const auto report = usage_report(*store_, Period::Today, at("2025-06-01T09:30:00Z")).value();
  EXPECT_TRUE(report.counting);
  EXPECT_FALSE(report.supported);
  EXPECT_EQ(report.since, "2025-06-01T09:00:00+00:00");
  EXPECT_EQ(report.internet_from, "2025-06-01");
  EXPECT_EQ(report.first_use, "2025-06-01T08:59:00+00:00");
  EXPECT_EQ(report.last_use, "2025-06-01T09:01:30+00:00");
  EXPECT_TRUE(report.bars[9].counted);
  EXPECT_FALSE(report.bars[8].counted);

  ASSERT_EQ(report.apps.size(), 3u);
  EXPECT_EQ(report.apps[0].name, "x");  // the longest in use
  EXPECT_EQ(report.apps[1].name, "Ledger");
  EXPECT_EQ(report.apps[1].memory_avg, 3);
  EXPECT_EQ(report.apps[1].memory_peak, 4);
  EXPECT_TRUE(report.apps[1].has_folder);
  EXPECT_EQ(report.apps[2].name, "one, two");
  EXPECT_EQ(report.apps[2].kind, AppKind::Windows);
  EXPECT_EQ(report.apps[2].memory_peak, std::nullopt);
}

TEST_F(UsageReports, NoNumberIsTooLarge) {
  const int64_t hour = seconds("2025-06-01T09:00:00Z");
  const TimeZone utc("UTC");
  fill(
      fmt::format("INSERT INTO usage_hour (hour, in_use_ms, idle_ms, first_use, last_use) VALUES "
                  "({0}, {1}, {1}, {1}, -{1}), ({0} - 3600, {1}, 1, NULL, NULL);"
                  "INSERT INTO usage_app_day (day, app, net_down, net_up) VALUES "
                  "('2025-06-01', 'c:\\a', {1}, {1}), ('2025-05-31', 'c:\\a', {1}, {1});"
                  "INSERT INTO usage_apps (app, kind, path) VALUES ('c:\\a', 'program', 'c:\\a');"
                  "INSERT INTO settings (key, value) VALUES ('usage_since', '-{1}')",
                  hour, kMost));
  const auto report = usage_report(*store_, Period::Today, at("2025-06-01T09:30:00Z")).value();
  EXPECT_EQ(report.totals.in_use_ms, kMost);
  EXPECT_EQ(report.since, "");
  EXPECT_EQ(report.first_use, "");
  EXPECT_TRUE(report.bars[9].counted);
  ASSERT_TRUE(report.apps[0].to_check);
  EXPECT_EQ(report.apps[0].to_check->why, "counted");
  EXPECT_EQ(usage_report(*store_, Period::Week, at("2025-06-01T09:30:00Z"))->apps[0].net_up, kMost);
}

TEST(UsagePrograms, HaveAKeyAndAName) {
  const Devices devices = {{"\\device\\harddiskvolume3", "c:"}};
  const struct {
    const char* name;
    const char* key;
    AppKind kind;
    const char* path;
    const char* shown;
  } kCases[] = {
      {"  ", "win:none", AppKind::Windows, nullptr, "Not given to an app by Windows"},
      {"\\Device\\HarddiskVolume3\\Apps\\X.exe", "c:\\apps\\x.exe", AppKind::Program, "c:\\apps\\x.exe", "x"},
      {"\\Device\\HarddiskVolume31\\X.exe", "\\device\\harddiskvolume31\\x.exe", AppKind::Program, nullptr,
       "x"},
      {"\\Device\\HarddiskVolume3", "\\device\\harddiskvolume3", AppKind::Program, nullptr,
       "harddiskvolume3"},
      {"Maker.Photos_8wekyb3d8bbwe", "pkg:maker.photos_8wekyb3d8bbwe", AppKind::StoreApp, nullptr, "photos"},
      {"_8wekyb3d8bbwe", "win:_8wekyb3d8bbwe", AppKind::Windows, nullptr, "_8wekyb3d8bbwe (Windows)"},
      {"Tool_1.2", "win:tool_1.2", AppKind::Windows, nullptr, "tool_1.2 (Windows)"},
      {"System", "win:system", AppKind::Windows, nullptr, "System (Windows)"},
      {"D:\\Games\\Ärger.EXE", "d:\\games\\ärger.exe", AppKind::Program, "d:\\games\\ärger.exe", "ärger"},
  };
  for (const auto& one : kCases) {
    SCOPED_TRACE(one.name);
    const ProgramKey made = network_key(one.name, devices);
    EXPECT_EQ(made.key, one.key);
    EXPECT_EQ(made.kind, one.kind);
    EXPECT_EQ(made.path, one.path ? std::optional<std::string>(one.path) : std::nullopt);
    EXPECT_EQ(default_name(made.key), one.shown);
  }
  EXPECT_EQ(default_name("svc:wuauserv+bits"), "wuauserv, bits");
  EXPECT_EQ(default_name("pkg:plain."), "plain.");
  EXPECT_EQ(default_name("c:"), "c:");

  EXPECT_TRUE(lies_in_folder("C:\\WINDOWS\\notepad.exe", "c:\\Windows\\\\"));
  EXPECT_FALSE(lies_in_folder("c:\\windows.old\\notepad.exe", "c:\\windows"));
  EXPECT_FALSE(lies_in_folder("\\notepad.exe", "\\"));
}

TEST(UsageAdvice, NamesWhatIsBusyAndNeverOpened) {
  constexpr int64_t kDay = 86'400, kNow = 100 * kDay, kBusy = 30 * kMinute, kHeavy = 500 * 1024 * 1024;
  struct Program {
    AppUsage app = {.id = "a", .cpu_bg_ms = kBusy, .has_folder = true};
    db::AppInfo info = {.path = "C:\\Apps\\A.exe"};
    std::optional<int64_t> since = kNow - 30 * kDay;
    std::optional<int64_t> launched;
  };
  const struct {
    const char* about;
    const char* expected;
    std::function<void(Program&)> change;
  } kCases[] = {
      {"busy, and counted for 30 days", "counted", [](Program&) {}},
      {"counted for a second less", "", [](Program& it) { ++*it.since; }},
      {"not counting", "", [](Program& it) { it.since.reset(); }},
      {"a moment less busy", "", [](Program& it) { --it.app.cpu_bg_ms; }},
      {"much traffic", "counted",
       [](Program& it) {
         it.app.cpu_bg_ms = 0;
         it.app.net_down = kHeavy - 1;
         it.app.net_up = 1;
       }},
      {"in front 30 days ago", "", [](Program& it) { it.info.last_front = kNow - 30 * kDay; }},
      {"in front before", "counted", [](Program& it) { it.info.last_front = kNow - 30 * kDay - 1; }},
      {"launched before", "windows 1970-03-11T23:59:59+00:00",
       [](Program& it) { it.launched = kNow - 30 * kDay - 1; }},
      {"launched lately", "", [](Program& it) { it.launched = kNow - 30 * kDay; }},
      {"a part of the system", "", [](Program& it) { it.app.windows_part = true; }},
      {"ours", "", [](Program& it) { it.info.path = "C:\\Quelvane\\helper.exe"; }},
      {"a store app", "", [](Program& it) { it.app.kind = AppKind::StoreApp; }},
  };

  const TimeZone utc("UTC");
  for (const auto& one : kCases) {
    Program program;
    one.change(program);
    UsageReport report{.apps = {program.app}};
    const Counted counted{.about = {{"a", program.info}}, .since = program.since};
    Programs programs{.own_folder = "c:\\quelvane\\"};
    if (program.launched) programs.last_launches["c:\\apps\\a.exe"] = *program.launched;
    advise(report, counted, programs, times::Time(std::chrono::seconds(kNow)));
    const auto& advice = report.apps[0].to_check;
    const std::string told =
        !advice ? "" : advice->why + (advice->last_opened ? " " + *advice->last_opened : "");
    EXPECT_EQ(told, one.expected) << one.about;
  }
}

}  // namespace

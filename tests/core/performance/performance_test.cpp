/*
 * Tests the measuring of system load, the advice drawn from it, the ending of processes, the list
 * of startup items and the counting of backups. The load samplers get their readings and clock
 * from the test, so their figures are exact. The samplers remember their last reading, which makes
 * the order of the measurements part of those tests. The tests of startup items and backups work
 * on real files in private folders.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/files.h"
#include "performance/backup_status.h"
#include "performance/ending_processes.h"
#include "performance/slowness.h"
#include "performance/startup_items.h"
#include "performance/system_health.h"
#include "private_folder.h"
#include "test_clock.h"

namespace {

using namespace std::chrono_literals;
using platform::Process;
using testing::ElementsAre;
using testing::Field;

/// A clock that goes on for as long as a test measures.
struct RunningClock : TestClock {
  RunningClock() : TestClock(times::Time(1h)) {
    in(24h, [] {});
  }
};

/// Eight processors, whose time passes with the clock. One of them works.
platform::ProcessorTime one_of_eight(const Clock& clock) {
  // One busy processor of eight gives 1 / 8 = 12.5 percent over any stretch of time.
  const auto up = clock.now().time_since_epoch();
  return {.passed = up * 8, .worked = up};
}

TEST(SystemHealth, IsMeasuredOverTheTimeSinceTheLastQuestion) {
  RunningClock clock;
  performance::HealthSampler health([&] { return one_of_eight(clock); }, clock);
  // Each pause follows the previous answer. From 0.2 to 12 seconds the pause itself becomes the
  // window. With no earlier reading, or one that is too recent or too old, a fresh window of half
  // a second is measured.
  const struct {
    std::chrono::nanoseconds pause;
    double window;
  } kCases[] = {{0s, 0.5}, {2s, 2.0}, {12s, 12.0}, {12s + 1ms, 0.5}, {100ms, 0.5}, {200ms, 0.2}};
  for (const auto& [pause, window] : kCases) {
    clock.turn(pause);
    const performance::SystemHealth answer = health.measure({});
    EXPECT_EQ(answer.cpu_window_secs, window) << pause.count();
    EXPECT_EQ(answer.cpu_usage, 12.5);
  }
}

TEST(SystemHealth, KeepsItsFigureWhileTheProcessorsCountNothing) {
  RunningClock clock;
  platform::ProcessorTime time{.passed = 8s, .worked = 2s};
  performance::HealthSampler health([&] { return time; }, clock);
  // The counters stand still during the first window, so the figure comes from their totals: 2 s
  // of 8 s is 25 percent.
  EXPECT_EQ(health.measure({}).cpu_usage, 25);
  clock.turn(1s);
  EXPECT_EQ(health.measure({}).cpu_usage, 25);
  // Eight more seconds pass without work, so the new difference gives 0 percent, although the
  // totals would give 12.5.
  time.passed += 8s;
  clock.turn(1s);
  EXPECT_EQ(health.measure({}).cpu_usage, 0);
}

TEST(LoadSampler, TheBusiestProcessLeadsFromTheSecondLookOn) {
  RunningClock clock;
  const auto start = clock.now();
  const auto processes = [&] {
    const auto since = clock.now() - start;
    // "large" has used the most time in total but nothing since the last look. "busy" gains four
    // seconds per second, which is half of eight processors. "young" has a new start time at each
    // look, so its 100 ms count in full and not as a difference of zero.
    return std::vector<Process>{
        {.id = 10, .name = "large", .started = start, .processor_time = 9h, .memory_bytes = 4096},
        {.id = 11, .name = "busy", .started = start, .processor_time = 4 * since, .memory_bytes = 1024},
        // The number of one that ended, given again.
        {.id = 12, .name = "young", .started = clock.now(), .processor_time = 100ms, .memory_bytes = 2048},
    };
  };
  performance::LoadSampler load({[&] { return one_of_eight(clock); }, processes}, clock);
  for (const auto window : {500ms, 2000ms}) {
    // The first measurement has nothing to compare with and takes its own 500 ms; the second uses
    // the two seconds turned here.
    if (window == 2000ms) clock.turn(window);
    const auto figures = load.measure({});
    EXPECT_THAT(figures.top_cpu_processes, ElementsAre(Field(&performance::ProcessInfo::name, "busy"),
                                                       Field(&performance::ProcessInfo::name, "young"),
                                                       Field(&performance::ProcessInfo::name, "large")));
    EXPECT_DOUBLE_EQ(figures.top_cpu_processes[0].cpu_percent, 50);
    // 100 ms out of 8 × 500 ms are 2.5 percent, and out of 8 × 2,000 ms 0.625 percent.
    EXPECT_DOUBLE_EQ(figures.top_cpu_processes[1].cpu_percent, 100ms * 100.0 / (8 * window));
    EXPECT_EQ(figures.top_memory_processes[0].name, "large");
    EXPECT_EQ(figures.cpu_usage_percent, 12.5);
  }
}

TEST(Slowness, SaysWhatIsWrongAndOtherwiseThatNothingIs) {
  using performance::issues;
  const std::string healthy = "System looks healthy — no significant bottlenecks detected";
  const auto disk = [](std::string name, double used) {
    return cleanup::DiskUsage{.drive = std::move(name), .usage_percent = used};
  };
  // Each value lies exactly on its limit, which is still healthy.
  EXPECT_THAT(issues({.cpu_usage_percent = 80, .memory_usage_percent = 85, .startup_count = 10},
                     {disk("/", 90), disk("/empty", 0)}),
              ElementsAre(healthy));
  // The limits are compared before rounding: 80.4 is reported although it is shown as 80.
  EXPECT_THAT(issues({.cpu_usage_percent = 80.4, .memory_usage_percent = 85.6, .startup_count = 11},
                     {disk("/", 95.2)}),
              ElementsAre("High CPU usage: 80% — heavy processes are running",
                          "High memory usage: 86% — consider closing unused apps",
                          "11 startup programs — too many slow down boot time",
                          "Disk / is 95% full — low disk space slows performance"));
}

TEST(EndingProcesses, SparesTheSystemAndWhatThisProgramStarted) {
  constexpr int kOwn = 100;
  // 101 was started by this program, 102 by that one, and so on.
  std::vector<Process> processes = {{.id = 4, .executable = "/sbin/a"},
                                    {.id = 5, .executable = "/sbin/b"},
                                    {.id = 6},
                                    {.id = kOwn, .executable = "/quelvane", .parent = 1}};
  // Each process is the child of the one before, which makes a chain of nine below this program.
  for (int id = kOwn + 1; id <= kOwn + 9; ++id) {
    processes.push_back({.id = id, .executable = "/bin/sh", .parent = id - 1});
  }
  const performance::MayEnd may_end(processes, kOwn);
  std::vector<int> ended;
  for (const Process& process : processes) {
    if (may_end(process)) ended.push_back(process.id);
  }
  // Number 4 is spared and so is 6, which has no known executable. The search for this program
  // among the ancestors covers eight generations, so 108 is still spared and 109 is not.
  EXPECT_THAT(ended, ElementsAre(5, kOwn + 9));
}

TEST(EndingProcesses, EndsNoneThatHasTakenTheNumberOfAnother) {
  const auto all = platform::running_processes();
  // The test asks about its own process, which is sure to exist and has to be refused.
  const auto own = std::ranges::find(all, platform::own_process_id(), &Process::id);
  ASSERT_NE(own, all.end());
  const uint64_t started = performance::start_in_seconds(*own);
  const auto status = [](auto... asked) { return performance::end_process(asked...).status; };
  EXPECT_EQ(status(own->id, own->name, started), "protected");
  // Number, name and start time must all match. A mismatch is reported as "changed" even for a
  // process that is protected.
  EXPECT_EQ(status(own->id, "another", started), "changed");
  EXPECT_EQ(status(own->id, own->name, started + 1), "changed");
  EXPECT_EQ(status(-1, own->name, started), "gone");
  // U+202E reverses the direction of the text after it. The message spells it out, so a name
  // cannot disguise its ending.
  EXPECT_EQ(performance::end_process(-1, "ledger\u202Egpj", 0).message,
            "ledger‹U+202E›gpj has already closed.");
}

TEST(StartupItems, AreTheEntriesOfTheAutostartFolder) {
  // Serves as the configuration folder through XDG_CONFIG_HOME, so the real startup entries of
  // whoever runs the test play no part.
  const PrivateFolder folder;
  ::setenv("XDG_CONFIG_HOME", folder.path().c_str(), 1);
  EXPECT_TRUE(performance::startup_items("quelvane.desktop").empty());

  const auto autostart = folder.path() / "autostart";
  std::filesystem::create_directory(autostart);
  // Only the first and last names count as items. The ending must be in lowercase and have
  // something before it.
  for (const char* name : {"b\xff.desktop", "c.DESKTOP", "notes.txt", ".desktop", "quelvane.desktop"}) {
    files::replace(autostart / name, "").value();
  }
  auto items = performance::startup_items("quelvane.desktop");
  // A folder lists its files in no fixed order.
  std::ranges::sort(items, {}, &performance::StartupItem::name);
  ASSERT_EQ(items.size(), 2u);
  EXPECT_FALSE(items[0].own);
  EXPECT_EQ(items[1].name, "quelvane");
  EXPECT_TRUE(items[1].own);

  // A page knows the name only as text.
  EXPECT_EQ(performance::startup_item_path("quelvane.desktop", "user:b\uFFFD"), autostart / "b\xff.desktop");
  EXPECT_EQ(performance::startup_item_path("quelvane.desktop", "user:c"), std::nullopt);
  const auto change = [](const char* name) {
    return performance::set_startup_enabled("quelvane.desktop", "user", name).error().message;
  };
  EXPECT_EQ(change("quelvane"), "Quelvane's own start is set in Settings, under Start on Boot.");
  EXPECT_EQ(change("b"), "Startup programs can be changed on Windows only.");
  ::unsetenv("XDG_CONFIG_HOME");
}

TEST(BackupStatus, CountsTheVersionsOfEachFile) {
  const PrivateFolder folder;
  const auto far = times::now() + 1h;
  // A folder that does not exist counts as a complete result with nothing in it.
  EXPECT_EQ(
      record::write(performance::count_backups(folder.path() / "none", far, {})),
      R"({"files_backed_up":0,"versions":0,"total_size_bytes":0,"latest_backup_at":null,"complete":true,)"
      R"("restore_points_status":"failed","restore_points":[]})");

  std::filesystem::create_directories(folder.path() / "a/deep");
  std::filesystem::create_directory(folder.path() / "b");
  // Each folder at the top stands for one backed-up file, here a and b. The versions are a/1,
  // a/deep/2 and b/1. The size covers all five files, so 5 × 10 = 50 bytes.
  for (const char* name : {"backup_index.json", "a/1", "a/original path.txt", "a/deep/2", "b/1"}) {
    files::replace(folder.path() / name, "ten bytes.").value();
  }
  // The link adds neither a version nor bytes.
  std::filesystem::create_symlink(folder.path() / "a/1", folder.path() / "b/link");
  const auto status = performance::count_backups(folder.path(), far, {});
  EXPECT_EQ(status.files_backed_up, 2u);
  EXPECT_EQ(status.versions, 3u);
  EXPECT_EQ(status.total_size_bytes, 50u);
  EXPECT_TRUE(status.complete);
  ASSERT_TRUE(status.latest_backup_at);
  EXPECT_LT(times::now() - *times::parse_rfc3339(*status.latest_backup_at), 1min);

  // The deadline has already passed, so the count stops at once and says that it is incomplete.
  const auto late = performance::count_backups(folder.path(), times::now() - 1s, {});
  EXPECT_FALSE(late.complete);
  EXPECT_EQ(late.versions, 0u);
}

}  // namespace

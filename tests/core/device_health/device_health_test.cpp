/*
 * Tests how readings of a device turn into verdicts, and how a whole check behaves when a part
 * hangs, the program ends or several callers ask at once. The verdict tests hand tables of
 * readings straight to memory_verdict and camera_verdict. The check tests replace single functions
 * in a Readers: Hanging blocks such a function until the test is over, and CountedCheck counts the
 * calls under a clock that the test moves. The last test talks to a ServiceLink whose replies are
 * scripted in the order of the calls.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <latch>
#include <thread>

#include "base/tasks.h"
#include "base/unstoppable.h"
#include "device_health/held_check.h"
#include "device_health/memory_test.h"
#include "scripted_service.h"

namespace {

using namespace std::chrono_literals;
using namespace device_health;
using testing::HasSubstr;
using testing::StartsWith;
using enum HealthStatus;

// The dates and timestamps expected below, such as 01-Jan-2025, derive from this instant and from
// the one a day later.
const times::Time kNewYear = *times::parse_rfc3339("2025-01-01T12:00:00Z");

// The cases go from the strongest rule to the weakest, and the early ones also hold facts that a
// later rule would use. The first has a corrected error and a passed test beside the fatal error,
// and the fatal error must still decide.
TEST(MemoryVerdict, EachRuleInItsOrder) {
  const times::Time day2 = kNewYear + 24h;
  using TestResult = MemoryLog::TestResult;
  struct Case {
    MemoryLog log;
    HealthStatus status;
    std::string summary;
    std::optional<std::string> diagnostic;
  };
  // The lists run from newest to oldest, and equal times count separately: day2 twice and kNewYear
  // once make 3 errors. With capped set the list may be incomplete, hence "at least 3". A test
  // that was cancelled or left incomplete proves nothing about the memory, so it shows up in
  // diagnostic but not in the summary.
  const std::vector<Case> cases = {
      {{.fatal_times = {day2}, .corrected_times = {kNewYear}, .test_result = TestResult{1101, day2}},
       Failing,
       "Windows logged 1 memory error it could not correct, the last on 02-Jan-2025",
       "no_errors"},
      {{.fatal_times = {day2, day2, kNewYear}, .capped = true},
       Failing,
       "Windows logged at least 3 memory errors it could not correct, the last on 02-Jan-2025",
       {}},
      {{.corrected_times = {day2}, .test_result = TestResult{1202, kNewYear}},
       Failing,
       "Windows Memory Diagnostic found errors in this computer's memory on 01-Jan-2025",
       "errors"},
      {{.corrected_times = {day2, kNewYear}, .log_start = kNewYear},
       Warning,
       "Windows corrected 2 memory errors since 01-Jan-2025, the last on 02-Jan-2025",
       {}},
      {{.test_result = TestResult{1201, day2}, .log_start = kNewYear},
       Ok,
       "No memory errors logged since 01-Jan-2025. Windows Memory Diagnostic found no errors on 02-Jan-2025",
       "no_errors"},
      {{.test_result = TestResult{1103, day2}}, Ok, "No memory errors logged", "cancelled"},
      {{.test_result = TestResult{1104, day2}}, Ok, "No memory errors logged", "incomplete"},
  };
  for (const Case& each : cases) {
    const Memory memory = memory_verdict(each.log);
    EXPECT_EQ(memory.verdict.status, each.status) << each.summary;
    EXPECT_EQ(memory.verdict.summary, each.summary);
    EXPECT_EQ(memory.diagnostic, each.diagnostic) << each.summary;
    // Advice comes exactly with the statuses that ask the person to act, here Failing and Warning.
    EXPECT_EQ(memory.verdict.advice.has_value(), each.status != Ok) << each.summary;
    EXPECT_EQ(memory.fatal_errors, each.log.fatal_times.size());
    EXPECT_EQ(memory.counted_all, !each.log.capped);
  }
  // The first case has its fatal error on day2 and its corrected one a day earlier; the later of
  // the two must be given.
  EXPECT_EQ(memory_verdict(cases[0].log).last_error_at, "2025-01-02T12:00:00+00:00");
  // No log at all differs from a log without errors: the first is NotAvailable, the second Ok.
  EXPECT_EQ(memory_verdict(std::nullopt).verdict.status, NotAvailable);
}

CameraReading camera(const char* name, const char* state) { return {.name = name, .state = state}; }

// A problem outranks a camera that is turned off, and both outrank the privacy settings. A state
// of unknown decides only when nothing above it applies.
TEST(CameraVerdict, EachRuleInItsOrder) {
  const CameraReading a = camera("A", "working");
  const CameraReading b = camera("B", "unknown");
  const CameraReading c = camera("C", "turned_off");
  const CameraReading d = camera("D", "problem");
  // Eight working cameras, then a ninth with a problem. The expected verdict is Ok over 8 cameras,
  // so what comes after the eighth must not reach it.
  std::vector<CameraReading> nine(8, a);
  nine.push_back(d);
  struct Case {
    std::optional<std::vector<CameraReading>> cameras;
    HealthStatus status;
    std::string summary;
    // Left empty when the setting is not known, which must not lead to a warning.
    std::optional<bool> access = std::nullopt;
    std::optional<bool> apps = std::nullopt;
  };
  // A missing list and an empty one are both NotAvailable, but in different words. A state that
  // nobody knows, such as "asleep", counts as unknown. When access is off for the computer and for
  // apps too, the computer's setting is the one told.
  const std::vector<Case> cases = {
      {std::nullopt, NotAvailable, "This computer did not say which cameras it has"},
      {{{}}, NotAvailable, "No cameras: Windows lists none on this computer"},
      {{{a, c, d}}, Failing, "Windows reports a problem with D"},
      {{{a, c}}, Warning, "C is turned off in Device Manager"},
      {{{c, c}}, Warning, "C and C are turned off in Device Manager"},
      {{{b, camera("X", "asleep")}}, NotAvailable, "Windows did not say whether B and X works"},
      {{{a, b}},
       Warning,
       "Windows reports A working, but camera access is turned off for this computer",
       false,
       false},
      {{{a, b}},
       Warning,
       "Windows reports A working, but your privacy settings do not let apps use it",
       true,
       false},
      {{{a, b}}, NotAvailable, "Windows reports A working, and did not say whether B works"},
      {{{a}}, Ok, "Windows reports A working"},
      {{{a, a}}, Ok, "Windows reports both cameras working"},
      {nine, Ok, "Windows reports all 8 cameras working"},
  };
  for (const Case& each : cases) {
    const Camera judged = camera_verdict(each.cameras, each.access, each.apps);
    EXPECT_EQ(judged.verdict.status, each.status) << each.summary;
    EXPECT_EQ(judged.verdict.summary, each.summary);
    // An empty list was still an answer, so listed is true for it and false only for the missing
    // list.
    EXPECT_EQ(judged.listed, each.cameras.has_value());
  }
  // A name of 400 letters would make a longer sentence; the summary has to end at 300 characters.
  const std::string long_name(400, 'n');
  EXPECT_EQ(camera_verdict({{camera(long_name.c_str(), "working")}}, {}, {}).verdict.summary.size(), 300u);
}

// Compares the complete text, so a renamed or reordered field, or a null that is left out, fails
// here before a reader of this format meets it.
TEST(DeviceHealth, IsWrittenAsTheServiceAndTheConsoleKnowIt) {
  DeviceHealth health = check({}, 20s, {});
  // The time of the check differs from run to run and would spoil the comparison.
  health.checked_at = "now";
  // The start that all five parts share when no reader is set for them.
  const std::string head =
      R"({"status":"not_available","summary":"Not checked on this system yet","advice":null,)";
  EXPECT_EQ(record::write(health),
            R"({"version":2,"checked_at":"now","battery":)" + head +
                R"("present":null,"batteries":[]},"disks":)" + head +
                R"("counters_read":false,"disks":[]},"memory":)" + head +
                R"("fatal_errors":null,"corrected_errors":null,"counted_all":false,"last_error_at":null,)"
                R"("diagnostic":null,"diagnostic_at":null,"log_since":null},"network":)" +
                head + R"("internet":null,"adapters":[]},"camera":)" + head +
                R"("listed":false,"cameras":[],"access_allowed":null}})");
}

TEST(DeviceHealth, WhatAnEarlierVersionWroteCanBeRead) {
  Json written = record::to_json(check({}, 20s, {}));
  // Takes today's output and drops the camera, which leaves what a writer that did not know this
  // part would produce.
  std::erase_if(*written.as<Json::Object>(),
                [](const JsonMember& member) { return member.name == "camera"; });
  const auto read = record::from_json<DeviceHealth>(written);
  ASSERT_TRUE(read.ok()) << read.error().message;
  // The missing part gets a verdict of its own instead of making the whole record unreadable.
  EXPECT_EQ(read->camera.verdict.summary, "Not checked by this version");
}

/// A device that answers only once the test is over.
class Hanging {
 public:
  ~Hanging() {
    // The latch has to open before the wait: a reader still blocked in it could not end before the
    // deadline an hour away.
    released_->count_down();
    unstoppable::all_ended(std::chrono::steady_clock::now() + 1h);
  }
  template <class Reading>
  std::function<Reading()> read() const {
    // The function holds its own share of the latch, so the latch lives as long as anybody waits
    // on it.
    return [released = released_] {
      released->wait();
      return Reading();
    };
  }

 private:
  std::shared_ptr<std::latch> released_ = std::make_shared<std::latch>(1);
};

TEST(DeviceHealth, APartThatHangsHoldsUpItselfAlone) {
  // Declared first and so destroyed last: the reader stays blocked for the whole test.
  const Hanging hanging;
  Readers readers;
  readers.battery = hanging.read<Battery>();
  const DeviceHealth health = check(readers, 1s, {});
  EXPECT_EQ(health.battery.verdict.summary,
            "This computer did not answer within 1 seconds. Run the check again later.");
  EXPECT_EQ(health.camera.verdict.summary, kNotChecked)
      << "it answered, though it is asked for after the deadline";
}

TEST(DeviceHealth, TheProgramEndsInTheMiddleOfACheck) {
  const Hanging hanging;
  Readers readers;
  readers.disks = hanging.read<Disks>();
  HeldCheck held(readers);
  // Counts both tasks in just before they ask for the check, so that stop() finds them running and
  // not merely queued.
  std::latch begun(2);
  Tasks tasks;
  // The second waits for the first.
  for (int i = 0; i < 2; ++i) {
    tasks
        .run([&] {
          begun.count_down();
          held.health_now(true, tasks.stopping());
        })
        .value();
  }
  begun.wait();
  const auto start = std::chrono::steady_clock::now();
  tasks.stop();
  // Only stop() is timed. The reader is still blocked here, so a short time shows that neither the
  // running check nor the one waiting behind it held up the end.
  EXPECT_LT(std::chrono::steady_clock::now() - start, 10s) << "a check waits for 20";
}

/// Counts the readings, with a clock that the test turns.
struct CountedCheck {
  // The readers and the clock point back to this object, which therefore has to outlive the
  // HeldCheck.
  HeldCheck held() {
    Readers readers;
    readers.battery = [this] {
      ++checks;
      return Battery();
    };
    // Puts the number of the reading into the summary, so a test can tell which reading it was
    // given.
    readers.network = [this] {
      ++networks;
      return not_read<Network>(std::to_string(networks));
    };
    return HeldCheck(readers, [this] { return std::chrono::steady_clock::time_point(now.load()); });
  }

  // Atomic, because readings can run on other threads than the one that compares the counts.
  std::atomic<int> checks = 0;
  std::atomic<int> networks = 0;
  std::atomic<std::chrono::seconds> now{100h};
};

TEST(HeldCheck, IsGivenAgainWhileItIsRecent) {
  struct Case {
    std::chrono::seconds later;
    bool fresh;
    int checks;
    int networks;
  };
  // The waits add up. The network is read again at 60 s, but not at 119 s, when its reading is 59
  // s old. At 21599 s the whole check is still held; at 21600 s, six hours, everything is read
  // again, the network too, though its reading is 1 s old. A fresh check is asked for 4 s later
  // and gets the held one; at 5 s it runs anew.
  const std::vector<Case> cases = {
      {0s, false, 1, 1},        {59s, false, 1, 1}, {1s, false, 1, 2}, {59s, false, 1, 2},
      {6h - 120s, false, 1, 3}, {1s, false, 2, 4},  {4s, true, 2, 4},  {1s, true, 3, 5},
  };
  CountedCheck counted;
  HeldCheck held = counted.held();
  for (const Case& each : cases) {
    counted.now = counted.now.load() + each.later;
    const DeviceHealth health = held.health_now(each.fresh, {});
    EXPECT_EQ(counted.checks, each.checks) << (counted.now.load() - 100h).count();
    EXPECT_EQ(health.network.verdict.summary, std::to_string(each.networks));
  }
  // The clock has not moved and nothing fresh is asked for, so only forget() can cause the fourth
  // check.
  held.forget();
  held.health_now(false, {});
  EXPECT_EQ(counted.checks, 4);
}

TEST(HeldCheck, TwoClicksRunOneCheck) {
  CountedCheck counted;
  HeldCheck held = counted.held();
  {
    // The clock stands still, so whichever thread comes second finds a result that is 0 s old. The
    // block ends by joining both threads before the count is compared.
    const std::jthread first([&] { held.health_now(true, {}); });
    const std::jthread second([&] { held.health_now(true, {}); });
  }
  EXPECT_EQ(counted.checks, 1);
}

TEST(MemoryTest, OnlyTheServiceSetsIt) {
  protection_service::ServiceLink alone(
      std::make_unique<ScriptedService>(std::deque<Result<protection_service::Reply>>()), false);
  // Without a value the call only asks for the state; with true or false it asks for a change,
  // which is refused here.
  EXPECT_EQ(record::write(memory_test(alone, std::nullopt).value()),
            R"({"available":false,"scheduled":null,"can_schedule":false,)"
            R"("message":"Windows Memory Diagnostic is on Windows only."})");
  EXPECT_THAT(memory_test(alone, false).error().message, StartsWith("Only an administrator may change"));

  const MemoryTest set{.available = true, .scheduled = true, .can_schedule = true, .message = "Set."};
  // The Status answers refresh() and the Data answers memory_test, so the order of the two
  // matters.
  auto service = std::make_unique<ScriptedService>(std::deque<Result<protection_service::Reply>>{
      protection_service::Reply(protection_service::Status{}),
      protection_service::Reply(protection_service::Data{record::to_json(set)})});
  // Taken before the move, since the link owns the service afterwards. It stays valid as long as
  // the link lives.
  const ScriptedService& asked = *service;
  protection_service::ServiceLink link(std::move(service), true);
  link.refresh();
  EXPECT_EQ(memory_test(link, true)->message, "Set.");
  EXPECT_THAT(asked.asked, HasSubstr(R"({"op":"memory_test","schedule":true})"));
}

}  // namespace

/*
 * Checks what a report to the console contains and what its acknowledgement settles. `build()`
 * collects a report from the store, the checks and the protection status, and `acknowledge()`
 * settles what that report carried, so a report that was built and lost is told again. The tests
 * log findings at offsets from the moment of joining, sometimes change the database directly, and
 * compare the next report with what the console should learn. The last test covers the cache that
 * keeps the setup checks between reports.
 */
#include "console/report.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <set>

#include "base/panic.h"
#include "console/file_ref.h"
#include "fleet/reviews.h"
#include "fleet/settings.h"
#include "private_store.h"
#include "test_clock.h"

namespace {

using namespace console;
using namespace fleet;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

/// A member of a company whose console takes every report.
class Report : public PrivateStore {
 protected:
  // The computer joined at exactly `now_`, so an offset of 0 is the first moment that is told and
  // a negative one lies before joining.
  Report() {
    set(settings::kClearToken, "7");
    set(settings::kEnrolledAt, times::rfc3339(now_));
  }
  void set(const char* key, const std::string& value) { store_->set_setting(key, value).value(); }
  void find_file(const std::string& id, std::chrono::nanoseconds after, const char* action = "reported") {
    log(id, after, action, "trojan");
  }
  void alert(const std::string& id, std::chrono::nanoseconds after) {
    log(id, after, "alerted", "Ransomware");
  }

  FleetReport build() { return build_report(*store_, checks_, protection_, clock_); }
  // Bound to the token "7" like all changes for a membership. Tests that empty the token play a
  // computer that has left.
  void acknowledge(const FleetReport& report) {
    store_
        ->change_settings({settings::kClearToken, "7"},
                          [&](db::SettingsInHand& in_hand) { return settle(in_hand, report, now_ + 1h); })
        .value();
  }
  FleetReport send() {
    FleetReport report = build();
    acknowledge(report);
    return report;
  }

  const times::Time now_ = times::parse_rfc3339("2026-03-01T12:00:00+00:00").value();
  // An hour after joining, so that findings with small offsets lie in the past.
  TestClock clock_{now_ + 1h};
  std::shared_ptr<db::Database> store_ = open();
  std::vector<setup_checks::VulnerabilityCheck> made_;
  // Returns what is in `made_`, which therefore comes first. It is empty unless a test fills it.
  KeptChecks checks_{[this] { return made_; }};
  std::optional<types::ProtectionStatus> protection_;

 private:
  // The path does not exist, so a file that was only reported has the state "gone". The severity
  // has blanks and a capital to show that reports tidy it to "high".
  void log(const std::string& id, std::chrono::nanoseconds after, const char* action, const char* type) {
    store_
        ->insert_threat({id, "X", "/none/" + id, " High ", type, times::rfc3339(now_ + after), ""}, {},
                        action)
        .value();
  }
};

// Cuts off the 6 characters of "/none/", so "/none/59" becomes "59 reported".
std::vector<std::string> names_of(const std::vector<ThreatReport>& threats) {
  std::vector<std::string> names;
  for (const ThreatReport& threat : threats) names.push_back(threat.path.substr(6) + " " + threat.action);
  return names;
}

// Compares the JSON text itself, since the order of members and the difference between null and
// left out both matter. What depends on the computer is replaced by fixed values first.
TEST_F(Report, HasItsMembersInOrder) {
  FleetReport report = build();
  EXPECT_FALSE(report.hostname.empty());
  report.hostname = "here";
  report.os.name = report.os.version = std::nullopt;
  report.app.version = "1";
  const std::string start =
      R"({"hostname":"here","os":{"name":null,"version":null,"arch":"x86_64","smart_app_control":null},)"
      R"("app":{"version":"1","install_source":"direct","definitions":""},)"
      R"("protection":{"status":"unknown","score":0,"realtime":false,"modules":[],"alerts_to_review":0,)"
      R"("to_check":0,"app_open":true},"checks":[],"checks_score":null,)"
      R"("updates":{"pending":null,"last_check":null},)"
      R"("stats":{"threats_blocked":0,"malware_detected":0,"scans_completed":0,"files_monitored":0},)"
      R"("last_scan_at":null,"quarantine_count":0,"threats":[],)";
  EXPECT_EQ(record::write(report),
            start + R"("file_states":[],"programs_shared":false,"watching_shared":false})");
  // Without a value this member vanishes from the text, unlike `checks_score`, which stays as
  // null. An empty list would instead say that there are no files.
  report.file_states = std::nullopt;
  report.programs.emplace();
  report.action_results = {{"a", true, "Done."}};
  report.quick_fixes = {{.id = "q"}};
  report.web_blocks = {{.ref = "w"}};
  report.reviewed_alerts = {"r"};
  EXPECT_EQ(
      record::write(report),
      start +
          R"("programs_shared":false,"programs":[],"action_results":[{"id":"a","ok":true,"detail":"Done."}],)"
          R"("quick_fixes":[{"id":"q","fix":"","name":"","at":"","status":"","done":false,"message":"",)"
          R"("windows_user":null}],"web_blocks":[{"ref":"w","host":"","category":null,"brand":null,)"
          R"("reason":"","action":"","at":""}],"reviewed_alerts":["r"],"watching_shared":false})");
}

TEST_F(Report, TellsHowProtectionStandsWithinLimits) {
  types::ModuleStatus module = {std::string(50, 'i'), std::string(79, 'n') + "éé", true, "active", {}};
  protection_ = types::ProtectionStatus{.overall_status = "attention", .definition_version = "v"};
  // 24 active modules, and 12 inactive ones put before them.
  protection_->modules = std::vector(24, module);
  module.status = "inactive";
  protection_->modules.insert(protection_->modules.begin(), 12, module);
  protection_->findings = types::FindingSummary{.alerts_to_review = 2, .to_check = 3};
  const FleetReport report = build();
  EXPECT_EQ(report.app.definitions, "v");
  // 24 of 36 are 66.7 percent, rounded down. The score counts all modules although only 20 are
  // listed.
  EXPECT_EQ(report.protection.score, 66u);
  EXPECT_THAT(report.protection.modules, SizeIs(20));
  // The id is cut to 40 characters and the name to 80. The 80th is an "é" of two bytes, so the cut
  // counts characters and does not split one.
  EXPECT_EQ(record::write(report.protection.modules.at(0)), R"({"id":")" + std::string(40, 'i') +
                                                                R"(","name":")" + std::string(79, 'n') +
                                                                R"(é","status":"inactive"})");
  EXPECT_EQ(report.protection.alerts_to_review + report.protection.to_check, 5u);
}

TEST_F(Report, TellsTheLastScanThatEnded) {
  EXPECT_EQ(build().last_scan_at, std::nullopt);
  store_->insert_scan_as({.scan_type = "quick", .started_at = "2026-01-01"}, "completed").value();
  // This scan has begun but not ended, so the earlier one remains the last.
  store_->begin_scan("full", "2026-01-02").value();
  EXPECT_EQ(build().last_scan_at, "2026-01-01");
}

// The limit is exact: a nanosecond before joining is left out, the moment of joining is in. What
// Windows blocked itself appears neither as a threat nor as a file.
TEST_F(Report, TellsNothingFromBeforeJoining) {
  find_file("before", -1ns);
  find_file("since", 0ns);
  find_file("windows", 1s, "blocked_by_windows");
  const FleetReport report = build();
  // The expected reference is made from the path in capitals, so the case of letters in a path
  // makes no difference to it.
  EXPECT_EQ(record::write(report.threats),
            R"([{"ref":")" + file_ref("X", "/NONE/since") +
                R"(","name":"X","path":"/none/since","severity":"high","action":"reported","kind":"file",)"
                R"("detected_at":"2026-03-01T12:00:00+00:00"}])");
  EXPECT_EQ(record::write(report.file_states),
            R"([{"ref":")" + file_ref("X", "/none/since") + R"(","state":"gone"}])");

  // Builds with two dates for the membership, when it was enrolled and since when it is a member,
  // and counts the files told.
  const auto states_since = [&](const std::string& enrolled_at, times::Time member_since) {
    set(settings::kEnrolledAt, enrolled_at);
    set(settings::kMemberSince, times::rfc3339(member_since));
    return build().file_states->size();
  };
  EXPECT_EQ(states_since(times::rfc3339(now_), now_ - 1s), 1u) << "the console knows it from before";
  EXPECT_EQ(states_since(times::rfc3339(now_ - 1s), now_), 1u);
  // Without a date of enrolment the other one counts, and it lies after all findings.
  EXPECT_EQ(states_since("", now_ + 24h), 0u);
  EXPECT_THAT(build().threats, IsEmpty());
}

// The computer joined while its clock was a year ahead, so at first everything seems to be from
// before joining. The acknowledged report puts that right with the time given to `settle`, an hour
// after `now_`. From then on `next` at 2 h is told, while `early` at 0 stays out.
TEST_F(Report, TellsAgainAsSoonAsAClockThatRanAheadIsRight) {
  set(settings::kEnrolledAt, times::rfc3339(now_ + 365 * 24h));
  find_file("early", 0ns);
  EXPECT_THAT(send().threats, IsEmpty());
  find_file("next", 2h);
  EXPECT_THAT(names_of(build().threats), ElementsAre("next reported"));
  EXPECT_THAT(*build().file_states, SizeIs(1));
}

TEST_F(Report, AClockThatIsBehindUntilThereIsANetworkTellsNothingFromBeforeJoining) {
  find_file("before", -1h);
  // A day before joining, as if the clock had not been set yet.
  const TestClock behind(now_ - 24h);
  EXPECT_THAT(build_report(*store_, checks_, {}, behind).threats, IsEmpty());
  // The report under the wrong clock must not have moved the limit, so the file stays out when the
  // clock is right again.
  EXPECT_THAT(build().threats, IsEmpty());
}

TEST_F(Report, TellsNewThreatsFirstAndAllOfThem) {
  for (int i = 0; i < 60; ++i) find_file(std::to_string(i), 1s * i);
  // Never acknowledged, so the next report has to tell the same threats.
  const FleetReport lost = build();
  const FleetReport first = send();
  EXPECT_EQ(names_of(first.threats), names_of(lost.threats));
  // A report holds 50 threats, the newest first: 59 down to 10. That leaves 9 to 0 for the next.
  EXPECT_THAT(first.threats, SizeIs(50));
  EXPECT_EQ(names_of(first.threats).front(), "59 reported");

  // The same file with another action, which the console has not heard yet.
  find_file("30", 1s, "quarantined");
  const auto second = names_of(send().threats);
  EXPECT_THAT(second, SizeIs(50));
  // First the 11 that are new to the console, 30 with its new action and the ten left over. Then
  // the rest of the 50 places is filled with those told before, from 59 on.
  EXPECT_THAT(
      std::vector(second.begin(), second.begin() + 12),
      ElementsAre("30 quarantined", "9 reported", "8 reported", "7 reported", "6 reported", "5 reported",
                  "4 reported", "3 reported", "2 reported", "1 reported", "0 reported", "59 reported"));
  // The 60 reported ones and 30 once more as quarantined: a threat is remembered together with its
  // action.
  EXPECT_THAT(threats_sent(*store_), SizeIs(61));
}

TEST_F(Report, TellsThousandsThatWaitOnceEach) {
  // All 2500 were found in the same second, so their time cannot tell which were sent already.
  file()
      .run(R"(
WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 2500)
INSERT INTO threat_log (id, name, path, severity, threat_type, detected_at, action_taken)
  SELECT i, 'X', '/none/' || i, 'high', 'trojan', '2026-03-01T12:00:01+00:00', 'reported' FROM n)")
      .value();
  std::set<std::string> told;
  // 50 rounds of 50 are just enough. A single threat told twice would leave another one out.
  for (int i = 0; i < 2500 / 50; ++i) {
    const auto threats = threats_for_report(*store_, now_, threats_sent(*store_));
    for (const ThreatReport& threat : threats) told.insert(threat.path);
    store_
        ->change_settings(
            {settings::kClearToken, "7"},
            [&](db::SettingsInHand& in_hand) { return remember_threats_sent(in_hand, threats); })
        .value();
  }
  EXPECT_THAT(told, SizeIs(2500));
}

// The console still holds the file under its old reference, which is made from the path. So the
// report must name the old one as gone besides the new one. The alert has no state, as it is no
// file.
TEST_F(Report, AFileThatWasToldIsGoneOnceItHasAnotherName) {
  find_file("first", 1s);
  alert("alert", 1s);
  send();
  file().run("UPDATE threat_log SET path = '/none/renamed' WHERE path = '/none/first'").value();
  const FleetReport report = send();
  EXPECT_EQ(record::write(report.file_states), R"([{"ref":")" + file_ref("X", "/none/renamed") +
                                                   R"(","state":"gone"},{"ref":")" +
                                                   file_ref("X", "/none/first") + R"(","state":"gone"}])");
}

TEST_F(Report, AFileInQuarantineIsThereStillOnceAnotherHasItsName) {
  find_file("tool", 1s, "quarantined");
  send();
  // Another finding at the same path but with another name, which gives it another reference.
  file()
      .run(
          "INSERT INTO threat_log (id, name, path, severity, threat_type, detected_at, action_taken) VALUES "
          "('next', 'Y', '/none/tool', 'high', 'trojan', '2026-03-01T12:00:02+00:00', 'reported')")
      .value();
  // The newer file is not on the disk, while the older one still lies in quarantine. The shared
  // path must not mix up their states.
  EXPECT_EQ(record::write(build().file_states),
            R"([{"ref":")" + file_ref("Y", "/none/tool") + R"(","state":"gone"},{"ref":")" +
                file_ref("X", "/none/tool") + R"(","state":"quarantined"}])");
}

// If the findings cannot be read, the report says nothing about files. An empty list would make
// the console believe that it holds files which are no longer there.
TEST_F(Report, AStoreThatCantTellTheFindingsIsNoEmptyList) {
  file().run("ALTER TABLE threat_log RENAME TO gone").value();
  EXPECT_EQ(build().file_states, std::nullopt);
}

TEST_F(Report, TellsAReviewOnceTheConsoleHasTheAlert) {
  alert("old", -1h);
  alert("told", 1s);
  // `old` is from before joining, so the console never got it and its review is not told. The
  // second review of `told` must not add another entry.
  for (const char* id : {"old", "told", "told"}) review_for_console(*store_, id).value();
  const FleetReport report = build();
  EXPECT_EQ(report.threats.at(0).ref + report.threats.at(0).kind, "toldbehaviour");
  EXPECT_THAT(report.reviewed_alerts, ElementsAre("told"));
  set(settings::kConsoleWaiting, R"(["old"])");
  // Here the console itself waits for `old`, so that review is told although the alert is from
  // before joining.
  EXPECT_THAT(build().reviewed_alerts, ElementsAre("old", "told"));

  // Only what the acknowledged report carried is settled.
  acknowledge(report);
  // `report` was built before `old` was waited for, so acknowledging it settles only `told`.
  EXPECT_THAT(build().reviewed_alerts, ElementsAre("old"));
  set(settings::kClearToken, "");
  // Without a membership a review is not kept for the console.
  review_for_console(*store_, "told").value();
  EXPECT_THAT(build().reviewed_alerts, ElementsAre("old"));
}

TEST_F(Report, FindsEarlierReviewsOnceTheyCanBeRead) {
  alert("early", 1s);
  // Goes straight to the store, like a review from before the console was told of them, so the
  // report has to look for it.
  store_->add_reviewed("early").value();
  file().run("ALTER TABLE threat_log RENAME TO gone").value();
  // The look fails without the table and must not count as done, or the review would be lost.
  EXPECT_THAT(build().reviewed_alerts, IsEmpty());
  file().run("ALTER TABLE gone RENAME TO threat_log").value();
  EXPECT_THAT(send().reviewed_alerts, ElementsAre("early"));
  EXPECT_THAT(send().reviewed_alerts, IsEmpty()) << "they are looked for once";
}

TEST_F(Report, SettlesQuickFixesAndBlocksThatItCarriedAlone) {
  ASSERT_TRUE(record_quick_fix(*store_, {.id = "1", .message = "first"}));
  set(settings::kWebBlocks, R"([{"ref":"a","host":"h","reason":"r","action":"b","at":"t"}])");
  const FleetReport report = build();
  EXPECT_THAT(report.web_blocks, SizeIs(1));
  // With the first one that makes 52 fixes. Only the latest 50 are kept, 3 to 52.
  for (int i = 2; i < 53; ++i) record_quick_fix(*store_, {.id = std::to_string(i)});
  EXPECT_EQ(quick_fixes(*store_).size(), 50u);
  EXPECT_EQ(quick_fixes(*store_).front().id, "3");
  // The first fix had been pushed out. Recording it again puts it at the end and pushes 3 out.
  record_quick_fix(*store_, report.quick_fixes.at(0));
  EXPECT_EQ(quick_fixes(*store_).back().message, "first");

  acknowledge(report);
  // Of the 50 the acknowledged report carried only fix 1, so 49 remain.
  EXPECT_EQ(quick_fixes(*store_).size(), 49u);
  EXPECT_THAT(build().web_blocks, IsEmpty());
  set(settings::kClearToken, "");
  EXPECT_FALSE(record_quick_fix(*store_, {.id = "x"}));
}

// Each run returns as many checks as there have been runs, so `total_checks` tells which run an
// answer came from.
TEST(KeptChecks, AreSharedForAnHourUnlessForgotten) {
  int runs = 0;
  std::function<void()> meanwhile = [] {};
  KeptChecks checks([&] {
    meanwhile();
    return std::vector<setup_checks::VulnerabilityCheck>(++runs);
  });
  const times::Time start = times::now();
  const auto checks_at = [&](std::chrono::minutes after) {
    return checks.latest(start + after).total_checks;
  };
  EXPECT_EQ(checks_at(0min), 1u);
  EXPECT_EQ(checks_at(59min), 1u);
  EXPECT_EQ(checks_at(60min), 2u);
  // Forgets while the third run is still going. Its result is returned but not kept, so the next
  // call runs again.
  meanwhile = [&] { checks.forget(); };
  checks.forget();
  EXPECT_EQ(checks_at(61min), 3u);
  // Keeps the expected panic quiet. The former hook is put back afterwards.
  const PanicHook hook = set_panic_hook([](const PanicInfo&) {});
  // Panics before `runs` is counted up, which is why the next good run is number 4.
  meanwhile = [] { panic("a check that fails"); };
  EXPECT_EQ(checks_at(62min), 3u) << "the last good ones stay";
  set_panic_hook(hook);
  meanwhile = [] {};
  EXPECT_EQ(checks_at(63min), 4u) << "and the next report tries again";
  EXPECT_EQ(checks_at(-1min), 5u) << "a clock turned back must not keep them for ever";
}

}  // namespace

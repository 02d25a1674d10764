/*
 * Checks how a laptop's installed programs reach a fleet's console: listed with what a software
 * check found, merged from several lists, summed up as one finding, and told again when there is
 * news. The first four tests hand made-up values to plain functions and compare the result. The
 * fixture's tests keep their state in a private store: share_programs notes or ends an agreement,
 * build_report reads what is noted, and settle records what was told. Each report that is settled
 * therefore changes what the next one carries, and the order of steps within a test matters.
 */
#include "console/shared_programs.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "console/check_reports.h"
#include "console/report.h"
#include "fleet/settings.h"
#include "private_keychain.h"
#include "private_store.h"
#include "scripted_service.h"
#include "test_clock.h"

namespace {

using namespace console;
using namespace std::chrono_literals;
using software::AppStatus;
using testing::HasSubstr;

const times::Time kNow = times::parse_rfc3339("2026-03-01T12:00:00+00:00").value();

TEST(ProgramReports, TellAProgramWithWhatTheLastCheckKnows) {
  using software::InstalledProgram;
  // The limits sit at both sides of their edges: the name of 250 characters comes out with 200 and
  // the version of 100 with 80. The second program was last opened at 12:00 UTC on 1 December,
  // exactly 90 days before kNow, and counts as unused; the third was opened one second later and
  // doesn't.
  const std::vector<InstalledProgram> programs = {
      {.name = std::string(250, 'n'), .version = std::string(100, '1'), .key = "k"},
      {.name = "unused", .last_opened = "2025-12-01T13:00:00+01:00", .for_this_user = true, .key = "k"},
      {.name = "used", .last_opened = "2025-12-01T12:00:01+00:00"}};
  // A finding belongs to a program when one of its keys matches and both agree on for_this_user.
  // The first program has the key "k" too, but isn't for this user, so only the second gets the
  // latest version, status and reason.
  software::SoftwareCheck check = {.apps = {{.available = "2",
                                             .status = AppStatus::SecurityUpdate,
                                             .for_this_user = true,
                                             .keys = {"other", "k"},
                                             .advisory = software::AppAdvisory{.cves = {"CVE-1"}}}}};
  const std::string others = R"(,"publisher":null,"installed_on":null,"unused":)";
  const std::string first =
      R"([{"name":")" + std::string(200, 'n') + R"(","version":")" + std::string(80, '1') + R"(")" + others;
  const std::string known = R"(,"latest":"2","status":"security_update","reason":"CVE-1")";
  // Takes check by reference, so the second call sees that the check has become unavailable.
  const auto written = [&] { return record::write(program_reports(programs, check, kNow)); };
  const auto expected = [&](const std::string& of_second) {
    return first + R"(false},{"name":"unused","version":null)" + others + "true" + of_second +
           R"(},{"name":"used","version":null)" + others + "false}]";
  };
  EXPECT_EQ(written(), expected(known));
  // A check that couldn't be done tells nothing, even where it still holds apps: the three fields
  // it would add are left out altogether, not written as null.
  check.unavailable = software::NotWindows{};
  EXPECT_EQ(written(), expected(""));
  EXPECT_EQ(program_reports(std::vector<InstalledProgram>(1200), {}, kNow).size(), 1000u);
}

TEST(ProgramReports, MergeToOneListWithTheMostPressingStatus) {
  // Name and version together tell entries apart, and case counts: "b" and "B" of version 1 stay
  // two entries.
  const std::vector<ProgramReport> own = {
      {.name = "b", .version = "1", .unused = true, .latest = "1", .status = AppStatus::UpToDate},
      {.name = "B", .version = "1"},
      {.name = "b", .version = "2"}};
  // For b 1 the security update wins over being up to date and brings its own latest version and
  // reason along. It isn't unused here, so the merged entry isn't either. For b 2 even a status of
  // "not known" wins over none.
  const std::vector<ProgramReport> other = {
      {.name = "a"},
      {.name = "b", .version = "1", .latest = "3", .status = AppStatus::SecurityUpdate, .reason = "r"},
      {.name = "b", .version = "2", .status = AppStatus::NotKnown}};
  std::string merged;
  for (const ProgramReport& program : merge_programs({own, other})) {
    merged += program.name + program.version.value_or("") + (program.unused ? " unused " : " ") +
              record::write(program.status) + program.latest.value_or("") + program.reason.value_or("") +
              "; ";
  }
  EXPECT_EQ(merged, R"(a null; b1 "security_update"3r; B1 null; b2 "not_known"; )");
}

TEST(SoftwareCheckReport, SumsUpTheSharedPrograms) {
  // Makes one program for each letter and names them A, B, C by their place, so the expected texts
  // show which were picked and in what order.
  const auto list = [](std::string_view programs) {
    const std::map<char, std::optional<AppStatus>> statuses = {{'s', AppStatus::SecurityUpdate},
                                                               {'e', AppStatus::EndOfLife},
                                                               {'u', AppStatus::UpdateAvailable},
                                                               {'n', AppStatus::NewerFromPublisher},
                                                               {'o', AppStatus::UpToDate},
                                                               {'?', AppStatus::NotKnown},
                                                               {'-', std::nullopt}};
    std::vector<ProgramReport> shared;
    for (const char status : programs)
      shared.push_back(
          {.name = std::string(1, static_cast<char>('A' + shared.size())), .status = statuses.at(status)});
    return shared;
  };
  // Five names are written out and the others counted. In the last case B has ended and C and D
  // lack a security update, so they come before A, which merely has a newer version; with E that
  // makes five, and F and G are the "2 more". A publisher's newer version, 'n', doesn't spoil a
  // pass.
  const std::pair<const char*, std::string> cases[] = {
      {"-", "unknown medium Not checked yet: no check for app updates has answered on this laptop. +"},
      {"on-?", "pass medium Every installed app winget knows is up to date."},
      {"u", "warning medium 1 app has a newer version: A. +"},
      {"uuu", "warning medium 3 apps have a newer version: A, B, C. +"},
      {"uuuuuu", "warning medium 6 apps have a newer version: A, B, C, D, E and 1 more. +"},
      {"uessuuu",
       "fail high 2 apps have a security update, 1 app is no longer supported, 4 more have a newer version: "
       "B, C, D, A, E and 2 more. +"},
  };
  for (const auto& [programs, expected] : cases) {
    const CheckReport report = software_check_report(list(programs)).value();
    EXPECT_EQ(report.status + " " + *report.severity + " " + *report.description +
                  (report.recommendation ? " +" : ""),
              expected);
  }
  // There is nothing to say without programs, nor when a check did answer but knew none of them.
  // That differs from the lone "-" above, where no check has answered.
  EXPECT_FALSE(software_check_report({}));
  EXPECT_FALSE(software_check_report(list("?-?")));
  // One long name must not push the description over its limit of 300.
  EXPECT_EQ(software_check_report({{.name = std::string(400, 'x'), .status = AppStatus::EndOfLife}})
                ->description->size(),
            300u);
}

TEST(CheckReports, ComeWithinLimits) {
  // The severity comes with spaces and a capital to show that it is tidied to "high", and the
  // empty text to show that it becomes null.
  setup_checks::VulnerabilityCheck check = {
      "id", "Network", "Firewall", "", setup_checks::CheckStatus::Fail, " High "};
  EXPECT_EQ(record::write(check_reports({check})),
            R"([{"id":"id","name":"Firewall","category":"Network","status":"fail","severity":"high",)"
            R"("description":null,"recommendation":null}])");
  // The limit counts characters, not bytes: 299 letters and one "é" make 300 characters but 301
  // bytes, and the cut doesn't split a character.
  check.description = std::string(299, 'd') + "éé";
  EXPECT_EQ(check_reports({check})[0].description, std::string(299, 'd') + "é");
  EXPECT_EQ(check_reports(std::vector(51, check)).size(), 50u);
}

class SharedProgramsTest : public PrivateStore {
 protected:
  // acknowledge() names this same value when it changes settings, so the two must stay alike.
  SharedProgramsTest() { set(fleet::settings::kClearToken, "7"); }
  void set(std::string_view key, const std::string& value) { store_->set_setting(key, value).value(); }
  FleetReport build(times::Time now) { return build_report(*store_, checks_, {}, TestClock(now)); }
  void acknowledge(const FleetReport& report, times::Time now) {
    store_
        ->change_settings({fleet::settings::kClearToken, "7"},
                          [&](db::SettingsInHand& settings) { return settle(settings, report, now); })
        .value();
  }
  // Builds a report and settles it at once, as if the console had received it. "shared null" means
  // that sharing is on but this report brings no list, while "shared []" brings an empty one.
  std::string told(times::Time now) {
    const FleetReport report = build(now);
    acknowledge(report, now);
    return (report.programs_shared ? "shared " : "not shared ") + record::write(report.programs);
  }

  // Stands before store_ because members are made in this order, so the keychain is replaced
  // before the store is opened.
  UsePrivateKeychain keychain_;
  std::shared_ptr<db::Database> store_ = open();
  KeptChecks checks_{[] { return std::vector<setup_checks::VulnerabilityCheck>(); }};
  // Has no replies to give, so the tests that use it work on the store alone.
  protection_service::ServiceLink no_service_{
      std::make_unique<ScriptedService>(std::deque<Result<protection_service::Reply>>()), false};
  fleet::ReportSignal signal_;
};

TEST_F(SharedProgramsTest, GoOutWhenTheyChangedAndOnceADay) {
  EXPECT_EQ(told(kNow), "not shared null");
  ASSERT_TRUE(share_programs(true, *store_, no_service_, signal_).ok());
  EXPECT_TRUE(signal_.report_now.take());
  EXPECT_EQ(told(kNow), "shared []") << "that there are none is news";
  // The day counts from the last report that carried the list. One second short of it nothing is
  // sent, at 24 hours the same list goes out again.
  EXPECT_EQ(told(kNow + 24h - 1s), "shared null");
  EXPECT_EQ(told(kNow + 24h), "shared []");
  EXPECT_EQ(told(kNow), "shared []") << "a time that lies ahead tells nothing";
  set("fleet_programs_of:", R"([{"name":"new","unused":false}])");
  EXPECT_THAT(told(kNow), HasSubstr("new"));
  set("fleet_programs_of:", R"([{"name":"new"}])");
  EXPECT_EQ(told(kNow), "shared null") << "a list that can't be read must not empty the console's";

  ASSERT_TRUE(share_programs(false, *store_, no_service_, signal_).ok());
  EXPECT_EQ(told(kNow), "not shared null");
  // Ending the agreement also empties the list that was kept; the "?" would show if the setting
  // were gone.
  EXPECT_EQ(store_->setting_or("fleet_programs_of:", "?"), "");
  ASSERT_TRUE(share_programs(true, *store_, no_service_, signal_).ok());
  EXPECT_EQ(told(kNow), "shared []");
}

TEST_F(SharedProgramsTest, AreToldAnewToWhoHeardMeanwhileThatSharingEnded) {
  ASSERT_TRUE(share_programs(true, *store_, no_service_, signal_).ok());
  // This report still says that programs are shared, and is settled only after sharing has ended.
  // Its late receipt must neither bring sharing back nor make the list count as known later on.
  const FleetReport under_way = build(kNow);
  ASSERT_TRUE(share_programs(false, *store_, no_service_, signal_).ok());
  acknowledge(under_way, kNow);
  EXPECT_EQ(told(kNow), "not shared null");
  ASSERT_TRUE(share_programs(true, *store_, no_service_, signal_).ok());
  // Time and list are those of the first report, yet the list is sent, because a report without
  // sharing was settled in between.
  EXPECT_EQ(told(kNow), "shared []");
}

TEST_F(SharedProgramsTest, AreSharedForThoseAloneWhoJoined) {
  set("fleet_programs_by", R"(["anna"])");
  set("fleet_programs_of:anna", "[]");
  // An agreement and a list are not enough: anna must also be among those who joined.
  EXPECT_EQ(told(kNow), "not shared null");
  set("fleet_joined_by", R"(["anna"])");
  EXPECT_EQ(told(kNow), "shared []");
}

TEST_F(SharedProgramsTest, AnAgreementThatIsNotNotedFails) {
  ASSERT_TRUE(share_programs(true, *store_, no_service_, signal_).ok());
  // Makes every insert into settings fail through a trigger in the store's own file, as a full
  // disk would.
  file()
      .run("CREATE TRIGGER full BEFORE INSERT ON settings BEGIN SELECT RAISE(ABORT, 'disk full'); END")
      .value();
  EXPECT_FALSE(share_programs(false, *store_, no_service_, signal_).ok());
  file().run("DROP TRIGGER full").value();
  // The end of sharing wasn't noted, so the earlier agreement still holds.
  EXPECT_EQ(told(kNow), "shared []");
}

TEST_F(SharedProgramsTest, AreListedAnewWhenAskedForAndEverySixHours) {
  store_->set_sealed_setting(fleet::settings::kToken, "secret", local_secret::Purpose::FleetDeviceToken)
      .value();
  set("fleet_programs_by", R"([""])");
  TestClock clock;
  std::stop_source stop;
  std::vector<bool> listed, reported;
  // Empties the list after looking, so that a "[]" at the next look can only have been written
  // since.
  const auto look = [&] {
    listed.push_back(store_->setting_or("fleet_programs_of:", "") == "[]");
    reported.push_back(signal_.report_now.take());
    set("fleet_programs_of:", "");
  };
  clock.in(1min, [&] { signal_.list_programs.raise(); });
  clock.in(2min, look);
  // At six hours nothing new is there yet, because the listing asked for after one minute started
  // the wait again; two minutes later it is.
  clock.in(6h, look);
  clock.in(6h + 2min, look);
  // keep_programs_listed runs in this thread until it is told to stop, so the end has to be
  // planned before the call.
  clock.in(7h, [&] { stop.request_stop(); });
  keep_programs_listed(*store_, no_service_, signal_, clock, stop.get_token());
  EXPECT_EQ(listed, (std::vector{true, false, true}));
  EXPECT_EQ(reported, (std::vector{true, false, false})) << "only what was asked for can't wait";
}

TEST_F(SharedProgramsTest, GoToTheServiceWhileItHoldsTheMembership) {
  using protection_service::Data;
  using protection_service::Reply;
  auto service = std::make_unique<ScriptedService>(std::deque<Result<Reply>>{
      Reply(protection_service::Status{}),
      Reply(Data{json::parse(R"({"enrolled":true,"shared":[],"programs_shared":true})").value()}),
      Reply(protection_service::Status{}), Reply(protection_service::Done{})});
  // Taken before the move: the link owns the service from then on, and this reference is good as
  // long as the link lives.
  ScriptedService& asked = *service;
  protection_service::ServiceLink link(std::move(service), true);
  link.refresh();
  // Drops what refresh() asked, so that the comparison below covers share_programs alone.
  asked.asked.clear();
  EXPECT_EQ(share_programs(true, *store_, link, signal_)->programs_shared, true);
  EXPECT_EQ(
      asked.asked,
      R"({"op":"fleet_share_programs","share":true}{"op":"status"}{"op":"fleet_programs","programs":[]}{"op":"status"})");
  // With the membership at the service, the agreement isn't noted in this store as well.
  EXPECT_EQ(store_->setting_or("fleet_programs_by", "none here"), "none here");
}

}  // namespace

/*
 * Runs the report loop through four hours of test clock against a small local server and checks at
 * which seconds it reported. `reported()` starts the loop, notes the time whenever a report is
 * built, and returns when the stop event fires. The server's `answer_` sets the next interval and
 * brings orders, and the tests change it from clock events or from `while_reporting_`. The reports
 * themselves are empty, as only their times and what the store keeps of the answers matter here.
 */
#include "console/report_loop.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "private_store.h"
#include "scripted_service.h"
#include "small_server.h"
#include "test_clock.h"

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

/// A computer in a company, and its report loop for some hours.
class ReportLoop : public PrivateStore {
 protected:
  ReportLoop() { store_->set_setting("fleet_device_token", "qvdt_1").value(); }

  /// When it reported, in seconds from the start.
  std::vector<long> reported() {
    // Times count from here, so a test may call this several times although the clock runs on.
    const times::Time start = clock_.now();
    std::stop_source stop;
    clock_.in(4h, [&] { stop.request_stop(); });
    std::vector<long> at;
    // Orders are not really carried out: the callback only raises the signal that they have their
    // answers, which makes the loop want to report again.
    console::keep_reporting({.store = *store_,
                             .link = *link_,
                             .client = *client_,
                             .signal = signal_,
                             .build_report =
                                 [&] {
                                   at.push_back((clock_.now() - start) / 1s);
                                   // Gets the number of this report, beginning with 1, before the
                                   // report is sent. A new `answer_` set here is therefore the
                                   // answer to this very report.
                                   if (while_reporting_) while_reporting_(at.size());
                                   return console::FleetReport();
                                 },
                             .carry_out = [&](auto, const auto&) { signal_.orders_answered.raise(); },
                             .clock = clock_,
                             .effort = effort_},
                            stop.get_token());
    return at;
  }
  static std::string acknowledgement(uint64_t interval, const std::string& orders = "") {
    // Doubled braces stand for single ones in a format string. `orders` is put into the list as it
    // is, so it must be JSON already.
    return SmallServer::ok(fmt::format(
        R"({{"data":{{"organization":{{"name":"Acme"}},"report_interval_seconds":{},"actions":[{}]}}}})",
        interval, orders));
  }
  void raise_alert(const std::string& id) {
    store_
        ->insert_threat(
            {id, "Files change fast", "/a", "high", "Ransomware", times::rfc3339(clock_.now()), ""},
            std::nullopt, "alerted")
        .value();
  }

  // Declared before the server whose handler reads it. The client in turn needs the server's
  // address.
  std::string answer_ = acknowledgement(3600);
  SmallServer server_{[this](const std::string&) { return answer_; }};
  std::shared_ptr<db::Database> store_ = open();
  std::shared_ptr<api::ApiClient> client_ = api::ApiClient::make(server_.url(), {}).value();
  // A link without a service, so that the loop reports by itself.
  std::shared_ptr<protection_service::ServiceLink> link_ = std::make_shared<protection_service::ServiceLink>(
      std::make_shared<protection_service::NoService>(), false);
  fleet::ReportSignal signal_;
  TestClock clock_;
  console::Effort effort_{clock_};
  std::function<void(std::size_t)> while_reporting_;
};

TEST_F(ReportLoop, ReportsAsOftenAsTheConsoleWishesWithinReason) {
  // Pairs of the interval wished for and the one kept, in seconds: it is held between a minute and
  // an hour. The largest number shows that no conversion overflows on the way.
  for (const auto& [wished, waits] : std::initializer_list<std::pair<uint64_t, long>>{
           {0, 60}, {59, 60}, {61, 61}, {3600, 3600}, {86400, 3600}, {UINT64_MAX, 3600}}) {
    answer_ = acknowledgement(wished);
    const auto at = reported();
    EXPECT_EQ(at.at(0), 20);
    EXPECT_EQ(at.at(1) - at.at(0), waits) << wished;
  }
}

TEST_F(ReportLoop, WishesDuringAReportGiveOneMore) {
  while_reporting_ = [&](std::size_t number) {
    // Three wishes during the first report merge into a single second one.
    for (int press = 0; press < 3 && number == 1; ++press) signal_.report_now.raise();
  };
  // The extra report follows at once, then comes one an hour. The next would be at 14,420 s, after
  // the end at 14,400 s.
  EXPECT_THAT(reported(), ElementsAre(20, 20, 3620, 7220, 10820));
}

TEST_F(ReportLoop, AnAlertIsToldSoonButNotTwiceAMinute) {
  clock_.in(5s, [&] { raise_alert("before the first"); });
  clock_.in(30s, [&] { raise_alert("20 s after a report"); });
  clock_.in(1000s, [&] { raise_alert("long after"); });
  // An alert waits 5 s, which gives 10 and 1005. The one at 30 s has to wait until a minute after
  // the report at 10 s, so 70. Each report starts the hour anew.
  EXPECT_THAT(reported(), ElementsAre(10, 70, 1005, 4605, 8205, 11805));
}

TEST_F(ReportLoop, AnsweredOrdersAreToldAtOnceButAConsoleThatAlwaysHasOneWaits) {
  while_reporting_ = [&](std::size_t number) {
    const std::string order = fmt::format(R"({{"id":"{}","kind":"checks"}})", number);
    // Reports 1 to 4 each bring a new order, and the fifth brings none, which ends the chain.
    answer_ = acknowledgement(3600, number < 5 ? order : "");
  };
  // Somebody presses "Report now": that doesn't wait, and neither do the orders which it brings.
  clock_.in(40s, [&] { signal_.report_now.raise(); });
  // The first answer is told at once at 20 s, the second waits 15 s until 35. The press at 40 s
  // gives a report that doesn't wait, and the answer to its order follows in the same second.
  EXPECT_THAT(reported(), ElementsAre(20, 20, 35, 40, 40, 3640, 7240, 10840));
}

TEST_F(ReportLoop, AFailureIsToldUntilTheNextGoodAnswer) {
  answer_ = SmallServer::ok("", "503 Service Unavailable");
  // Between the first report and the second try, 300 s after it, the error has to be there for the
  // person to read.
  clock_.in(310s, [&] {
    EXPECT_EQ(
        store_->setting_or("fleet_last_error", ""),
        "Last report failed: Quelvane's server did not answer as expected. Try again in a few minutes.");
    answer_ = acknowledgement(3600);
  });
  EXPECT_THAT(reported(), ElementsAre(20, 320, 3920, 7520, 11120));
  // The good answer writes an empty text over the error. The "?" would show if the setting were
  // missing.
  EXPECT_EQ(store_->setting_or("fleet_last_error", "?"), "");
  EXPECT_EQ(store_->setting_or("fleet_org_name", ""), "Acme");
}

TEST_F(ReportLoop, OnlyAConsoleThatDoesNotKnowTheComputerEndsTheMembership) {
  // A refusal with a message is shown to the person and tried again like other failures.
  answer_ = SmallServer::ok(R"({"message":"Not today."})", "403 Forbidden");
  clock_.in(310s, [&] {
    EXPECT_EQ(store_->setting_or("fleet_last_error", ""), "Last report failed: Not today.");
    answer_ = SmallServer::ok("", "401 Unauthorized");
  });
  // After the 401 at 320 s there is no report for the rest of the four hours, since the membership
  // is over.
  EXPECT_THAT(reported(), ElementsAre(20, 320));
  EXPECT_EQ(store_->setting_or("fleet_last_error", ""),
            "This laptop was removed from the organisation, or left it.");
}

TEST_F(ReportLoop, AnswersThatTheStoreRefusesGiveNoOrders) {
  // Refuses one single setting out of those that an answer changes.
  file()
      .run(
          "CREATE TRIGGER full BEFORE INSERT ON settings WHEN NEW.key = 'fleet_actions_awaited' "
          "BEGIN SELECT RAISE(ABORT, 'full'); END")
      .value();
  answer_ = acknowledgement(60, R"({"id":"1","kind":"checks"})");
  // The loop goes on reporting every minute in spite of the failed writes.
  EXPECT_GT(reported().size(), 10u);
  EXPECT_EQ(store_->setting_or("fleet_actions_taken", ""), "");
  // The name came in the same answer and is missing too: an answer is stored as a whole or not at
  // all.
  EXPECT_EQ(store_->setting_or("fleet_org_name", ""), "");
}

TEST_F(ReportLoop, IsSilentWithoutAMembershipAndWhileTheServiceReports) {
  store_->set_setting("fleet_device_token", "").value();
  EXPECT_THAT(reported(), IsEmpty());

  store_->set_setting("fleet_device_token", "qvdt_1").value();
  using protection_service::Reply;
  // Now a service answers with its status. It does the reporting then, and the loop must keep
  // quiet although there is a membership.
  link_ = std::make_shared<protection_service::ServiceLink>(
      std::make_shared<ScriptedService>(std::deque<Result<Reply>>{Reply(protection_service::Status{})}),
      true);
  // Fetches the scripted reply, the only one there is, so that the link knows of the service
  // before the loop starts.
  link_->refresh();
  EXPECT_THAT(reported(), IsEmpty());
}

}  // namespace

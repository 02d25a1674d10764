/*
 * Runs breach checks, breach notices and the regular check-in against a small server whose answer
 * the tests set. For a request the server first calls `meanwhile_` and then returns `answer_`, so
 * a test can change the sign-in while a request is under way. The endless loops run on the test's
 * own thread with a `TestClock`: changes are planned with `clock.in` beforehand, and the loop
 * returns once the planned stop request comes.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "api/client.h"
#include "base/logging.h"
#include "breach_watch/breach_alerts.h"
#include "breach_watch/check_in.h"
#include "private_store.h"
#include "small_server.h"
#include "test_clock.h"

namespace {

using namespace std::chrono_literals;
using breaches::Breach;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

/// A service that answers what the test says, and the client of somebody who is signed in there.
class BreachWatch : public PrivateStore {
 protected:
  // Gives `state/message`, with `-` for a missing message, or the error's text alone, so that one
  // string covers both outcomes.
  std::string check() {
    const auto checked = breaches::check_now(*client_);
    return checked.ok() ? checked->status.state + "/" + checked->message.value_or("-")
                        : checked.error().message;
  }

  // The order of these members matters: they are built from top to bottom, so the server finds its
  // answer and callback ready, and the client can ask the server for its address. They are
  // destroyed in reverse.
  Locked<std::string> answer_;
  std::function<void()> meanwhile_ = [] {};
  SmallServer server_{[this](const std::string&) {
    meanwhile_();
    return *answer_.lock_anyway();
  }};
  std::shared_ptr<api::ApiClient> client_ = [this] {
    auto client = api::ApiClient::make(server_.url(), {}).value();
    client->set_token("1|anna");
    return client;
  }();
};

constexpr const char* kAnswer =
    R"({"data":{"state":"checked","email":"anna@x.org","new":1,"breaches":[{"id":"A"}]},"message":"Once a day."})";

TEST_F(BreachWatch, WhatEachStatusMeans) {
  // The body is the same for every status, so the status line alone decides. 200 drops the
  // message, 202, 409 and 429 keep it, and 401 gives a state rather than an error.
  const std::pair<const char*, const char*> cases[] = {
      {"200 OK", "checked/-"},
      {"202 Accepted", "checked/Once a day."},
      {"409 Conflict", "checked/Once a day."},
      {"429 Too Many Requests", "checked/Once a day."},
      {"401 Unauthorized", "signed_out/-"},
      {"500 Internal Server Error",
       "Quelvane's server did not answer as expected. Try again in a few minutes. Reference QV-"},
  };
  for (const auto& [status, told] : cases) {
    *answer_.lock_anyway() = SmallServer::ok(kAnswer, status);
    EXPECT_THAT(check(), StartsWith(told)) << status;
  }
  *answer_.lock_anyway() = SmallServer::ok(kAnswer);
  // Members the server did not send are written as null, false or an empty list, and its unlisted
  // `new` is gone.
  EXPECT_EQ(record::write(*breaches::breach_status(*client_)),
            R"({"state":"checked","email":"anna@x.org","checked_at":null,"next_check_at":null,)"
            R"("can_check_now":false,"breaches":[{"id":"A","date":null,"domain":null,"exposed":[],)"
            R"("records":null,"description":null,"password_risk":null,"verified":false,"found_at":null}],)"
            R"("source":null})");
}

TEST_F(BreachWatch, NothingOfAMalformedAnswerIsLogged) {
  Locked<std::string> log;
  // The most verbose level and a filter that passes everything make sure that a leaked value can't
  // hide in a message that was switched off.
  logging::configure({.most_verbose = logging::Level::Trace,
                      .filter = [](auto, auto) { return true; },
                      .outputs = {[&](const auto& record) { *log.lock_anyway() += record.message + "\n"; }}});
  for (
      const char* body : {
          R"({"data":{"state":"checked","breaches":"anna@x.org"}})",
          R"({"data":{"state":"checked","breaches":[{"id":"Secret Club, found anna@x.org","records":"anna"}]}})",
          R"({"data":"anna, found anna"})",
          R"(anna@x.org)",
          R"({"data":null,"message":"anna"})",
      }) {
    *answer_.lock_anyway() = SmallServer::ok(body);
    EXPECT_FALSE(breaches::breach_status(*client_).ok());
    EXPECT_THAT(check(), StartsWith("Quelvane's server did not answer as expected."));
  }
  // The output above refers to `log`, so it is taken away before `log` is read and destroyed.
  logging::configure({});
  // The names of the fields that lead to the mistake may be logged, but not the values found
  // there.
  EXPECT_THAT(*log.lock_anyway(), HasSubstr("`data`: `breaches`: expected a list"));
  EXPECT_THAT(*log.lock_anyway(), Not(testing::AnyOf(HasSubstr("anna"), HasSubstr("Secret"))));
}

TEST_F(BreachWatch, AnAnswerForTheAccountBeforeIsNotGiven) {
  *answer_.lock_anyway() = SmallServer::ok(kAnswer);
  // The token goes while the server is answering, so the answer belongs to an account that is no
  // longer signed in and is dropped.
  meanwhile_ = [&] { client_->clear_token(); };
  EXPECT_EQ(breaches::breach_status(*client_)->state, "signed_out");
  client_->set_token("1|anna");
  EXPECT_EQ(check(), "signed_out/-");
  client_->set_token("1|anna");
  meanwhile_ = [&] { client_->set_token("2|bo"); };
  EXPECT_EQ(breaches::breach_status(*client_)->state, "checked");
  // The first status and the check took one request each. The last status took two: it was sent
  // for `1|anna`, the token became `2|bo` meanwhile, and it was asked again with the new one.
  ASSERT_EQ(server_.requests().size(), 4u);
  EXPECT_THAT(server_.requests().back(), HasSubstr("Bearer 2|bo"));
}

TEST_F(BreachWatch, ThreeBreachesGiveOneNoticeAndAFourthAnother) {
  std::vector<std::string> shown;
  const auto show = [&](const shell::Notification& notice) {
    shown.push_back(notice.title + ": " + notice.body);
    return true;
  };
  const auto listed = [&](const std::string& ids) {
    *answer_.lock_anyway() =
        SmallServer::ok(R"({"data":{"state":"checked","email":"anna@x.org","breaches":[)" + ids + "]}}");
  };
  const auto store = open();
  TestClock clock;
  std::stop_source stop;
  listed(R"({"id":"A"},{"id":"B"},{"id":"C"})");
  // Until 20h the trigger makes every insert into the settings fail, so what was told can't be
  // saved. A, B and C are still told only once, so the loop has to remember them without the
  // store.
  file().run("CREATE TRIGGER full BEFORE INSERT ON settings BEGIN SELECT RAISE(ABORT, 'full'); END").value();
  clock.in(20h, [&] {
    file().run("DROP TRIGGER full").value();
    listed(R"({"id":"A"},{"id":"B"},{"id":"C"},{"id":"D","domain":"d.org"})");
  });
  // Only E is listed from here on, yet the saved ids keep A to D. Its empty domain counts as none,
  // so the notice shows no brackets.
  clock.in(26h, [&] { listed(R"({"id":"E","domain":""})"); });
  clock.in(40h, [&] { stop.request_stop(); });
  breach_alerts::keep_watching(*client_, store, show, clock, stop.get_token(), 180s);
  EXPECT_THAT(shown, ElementsAre("Your email was found in 3 data breaches: Including A. Open Privacy to see "
                                 "what to do.",
                                 "Your email was found in a data breach: D (d.org) exposed your email "
                                 "address. Open Privacy to see what to do.",
                                 "Your email was found in a data breach: E exposed your email "
                                 "address. Open Privacy to see what to do."));
  EXPECT_EQ(*store->get_setting("breach_alerts_told"),
            R"({"email":"anna@x.org","ids":["A","B","C","D","E"]})");
}

TEST(BreachAlerts, AnotherAddressForgetsWhatWasTold) {
  const std::vector<Breach> listed = {{.id = "A"}, {.id = "B"}};
  const breach_alerts::Told told = {"Anna@x.org", {"B", "A", "gone"}};
  // Addresses are compared without regard to case, so nothing is due. The new spelling is saved,
  // and `gone` stays although it is no longer listed.
  const auto same = breach_alerts::due(told, "anna@X.org", listed);
  EXPECT_FALSE(same.notification);
  EXPECT_EQ(record::write(same.told), R"({"email":"anna@X.org","ids":["B","A","gone"]})");
  // For another address the told ids start afresh, so A and B are due again and `gone` is dropped.
  const auto other = breach_alerts::due(told, "bo@x.org", listed);
  EXPECT_EQ(other.notification->title, "Your email was found in 2 data breaches");
  EXPECT_EQ(record::write(other.told), R"({"email":"bo@x.org","ids":["A","B"]})");
}

TEST_F(BreachWatch, ChecksInAfterEachSignInAndSoonerAfterAFailure) {
  TestClock clock;
  const times::Time start = clock.now();
  std::vector<int64_t> minutes;
  meanwhile_ = [&] { minutes.push_back((clock.now() - start) / 1min); };
  *answer_.lock_anyway() = SmallServer::ok("", "503 Service Unavailable");
  client_->clear_token();
  WakeUp signed_in;
  std::stop_source stop;
  clock.in(10min, [&] {
    client_->set_token("1|anna");
    // Raised twice to show that two signals in a row lead to a single check-in.
    signed_in.raise();
    signed_in.raise();
  });
  clock.in(20min, [&] { *answer_.lock_anyway() = SmallServer::ok("", "204 No Content"); });
  clock.in(7h, [&] { stop.request_stop(); });
  check_in::keep_checking_in(
      *client_, [] {}, signed_in, clock, stop.get_token(), 20s);
  // The sign-in at 10 meets a 503 and is tried again 15 minutes later, at 25. By then the server
  // answers 204, so the next one follows after 360 minutes, at 385. Another 360 would be past the
  // stop at 420.
  EXPECT_THAT(minutes, ElementsAre(10, 25, 25 + 360));
  EXPECT_THAT(server_.requests().front(), HasSubstr("POST /api/v1/desktop/check-in"));
  EXPECT_THAT(server_.requests().front(), Not(HasSubstr("smart_app_control")));
}

TEST_F(BreachWatch, ASignInThatALockedKeychainHidIsFoundLater) {
  TestClock clock;
  const times::Time start = clock.now();
  *answer_.lock_anyway() = SmallServer::ok("", "204 No Content");
  client_->clear_token();
  // `signed_in` is never raised in this test, so the loop can find the token only by calling
  // `resume` again by itself.
  const auto resume = [&] {
    if (clock.now() - start > 25min) client_->set_token("1|anna");
  };
  WakeUp signed_in;
  std::stop_source stop;
  clock.in(1h, [&] { stop.request_stop(); });
  check_in::keep_checking_in(*client_, resume, signed_in, clock, stop.get_token(), 20s);
  // A check-in that succeeds is not repeated within the hour, so exactly one request shows that
  // the sign-in was found.
  EXPECT_EQ(server_.requests().size(), 1);
}

}  // namespace

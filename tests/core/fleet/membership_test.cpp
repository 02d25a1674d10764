#include "fleet/membership.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "api/plain.h"
#include "base/text.h"
#include "fleet/calls.h"
#include "fleet/console_changes.h"
#include "fleet/device_token.h"
#include "fleet/hand_over.h"
#include "fleet/invitation.h"
#include "fleet/joining.h"
#include "fleet/kept_texts.h"
#include "fleet/leaving.h"
#include "fleet/settings.h"
#include "fleet/status.h"
#include "private_keychain.h"
#include "private_store.h"
#include "small_server.h"

namespace {

using namespace fleet;
using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::MatchesRegex;
using testing::StartsWith;

constexpr const char* kJoined =
    R"({"data":{"device_id":"7","device_token":"qvdt_secret","organization":{"name":"Acme","new":[]},)"
    R"("report_interval_seconds":300}})";

/// This computer, and a console that answers what a test tells it.
class MembershipTest : public PrivateStore {
 protected:
  std::string set(const char* key, const std::string& value) {
    store_->set_setting(key, value).value();
    return value;
  }
  std::string get(std::string_view key) { return store_->setting_or(key, "(missing)"); }
  std::string join(std::string_view key = "key") {
    const auto joined = enroll(*store_, *client_, key);
    return joined.ok() ? "" : joined.error().for_person();
  }
  std::string last_request() { return console_.requests().back(); }

  std::string answer_ = SmallServer::ok(kJoined);
  std::string answer_to_leaving_ = SmallServer::ok("");
  /// What else happens before that answer.
  std::function<void()> during_leaving_ = [] {};
  SmallServer console_{[this](const std::string& request) {
    if (!request.starts_with("POST /api/v1/desktop/fleet/leave ")) return answer_;
    during_leaving_();
    return answer_to_leaving_;
  }};
  UsePrivateKeychain keychain_;
  std::shared_ptr<db::Database> store_ = open();
  std::shared_ptr<api::ApiClient> client_ = api::ApiClient::make(console_.url(), {}).value();
};

TEST_F(MembershipTest, JoiningReplacesAllThatBelongedToTheOneBefore) {
  for (const char* key : settings::kOfOneMembership) set(key, R"(["old"])");
  set("fleet_programs_of:old", "[]");
  set(settings::kLastError, "old");
  set(settings::kInvitationDeclined, "Acme");
  ASSERT_EQ(join(" key\n"), "");
  EXPECT_THAT(last_request(), StartsWith("POST /api/v1/desktop/fleet/enroll "));
  EXPECT_THAT(last_request(), HasSubstr(R"({"enrollment_key":"key","machine_id":")" + *machine_id(*store_)));
  EXPECT_THAT(last_request(), HasSubstr(R"("install_source":"direct"})"));

  std::map<std::string, std::string> left = store_->get_all_settings().value();
  std::erase_if(left, [](const auto& setting) {
    return setting.second.empty() || !setting.first.starts_with("fleet_");
  });
  EXPECT_THAT(left.at(settings::kToken), StartsWith("keychain1:"));
  EXPECT_TRUE(times::parse_rfc3339(left.at(settings::kEnrolledAt)));
  for (const char* key : {settings::kToken, settings::kEnrolledAt, settings::kMachineSeed}) left.erase(key);
  const std::map<std::string, std::string> wanted = {{settings::kOrganization, "Acme"},
                                                     {settings::kDeviceId, "7"},
                                                     {settings::kProgramsBy, R"([""])"},
                                                     {settings::kInvitationDeclined, "Acme"}};
  EXPECT_EQ(left, wanted);
  EXPECT_EQ(find_membership(*store_)->token, "qvdt_secret");
}

TEST_F(MembershipTest, AKeyIsSentOnlyWhenItCanBeOneAndItsTokenCanBeKept) {
  const std::string hint = "Paste the enrollment key from your organisation's fleet console.";
  for (const std::string& key : {std::string(" \n"), std::string(101, 'k')}) EXPECT_EQ(join(key), hint);
  keychain_->locked = true;
  EXPECT_EQ(join(), "The enrollment could not be saved on this computer: the Keychain refused: it is locked");
  EXPECT_THAT(console_.requests(), IsEmpty());
  keychain_->locked = false;
  EXPECT_EQ(join(std::string(100, 'k')), "");
}

TEST_F(MembershipTest, WhyJoiningFailedIsToldAndNothingChanges) {
  const std::string unexpected =
      "Quelvane's server did not answer as expected. Try again in a few minutes. Reference QV-......\\.";
  const std::pair<std::string, std::string> cases[] = {
      {SmallServer::ok("", "401 Unauthorized"), "This laptop is no longer part of the organisation."},
      {SmallServer::ok(R"({"message":"No such key."})", "422 Unprocessable Entity"), "No such key."},
      {SmallServer::ok(R"({"message":null})", "403 Forbidden"),
       "The server refused the request \\(403 Forbidden\\)."},
      {SmallServer::ok(R"({"message":""})", "404 Not Found"),
       "The server refused the request \\(404 Not Found\\)."},
      {SmallServer::ok("<html>", "429 Too Many Requests"),
       "The server refused the request \\(429 Too Many Requests\\)."},
      {SmallServer::ok("", "500 Internal Server Error"), unexpected},
      {SmallServer::ok(kJoined, "304 Not Modified"), unexpected},
      {SmallServer::ok("{}"), unexpected},
      {SmallServer::ok("Welcome to our hotel"), unexpected},
      {SmallServer::ok(R"({"data":{"device_id":"7","device_token":"t","organization":{"name":"Acme"}}})"),
       unexpected},
      {"nonsense\r\n\r\n", "Could not reach Quelvane. .* Reference QV-......\\."},
  };
  set(settings::kOrganization, "before");
  for (const auto& [answer, told] : cases) {
    answer_ = answer;
    EXPECT_THAT(join(), MatchesRegex(told)) << answer;
  }
  EXPECT_EQ(get(settings::kOrganization), "before");
  EXPECT_EQ(get(settings::kToken), "(missing)");
}

TEST_F(MembershipTest, AnEnrollmentThatTheStoreRefusesIsTakenBack) {
  set(settings::kQuickFixes, "old");
  file()
      .run(
          "CREATE TRIGGER full BEFORE INSERT ON settings WHEN NEW.key = 'fleet_org_name' AND NEW.value <> '' "
          "BEGIN SELECT RAISE(ABORT, 'no room'); END;")
      .value();
  EXPECT_THAT(join(), HasSubstr("no room"));
  EXPECT_EQ(get(settings::kQuickFixes), "old");
  EXPECT_FALSE(status_for(*store_).enrolled);
  EXPECT_THAT(last_request(), StartsWith("POST /api/v1/desktop/fleet/leave "));
  EXPECT_THAT(last_request(), HasSubstr("Bearer qvdt_secret"));
}

TEST_F(MembershipTest, WhatTheConsoleNamesOrExplainsFitsItsPlace) {
  std::string endless;
  for (int i = 0; i < 100'000; ++i) endless += "é";
  const std::string name = text::cut(endless, 120);
  answer_ = SmallServer::ok(R"({"message":")" + endless + R"("})", "403 Forbidden");
  EXPECT_EQ(join(), text::cut(endless, 300));
  answer_ = SmallServer::ok(R"({"data":{"device_id":"7","device_token":"t","organization":{"name":")" +
                            endless + R"("},"report_interval_seconds":300}})");
  ASSERT_EQ(join(), "");
  EXPECT_EQ(get(settings::kOrganization), name);

  // Older versions kept it all.
  set(settings::kOrganization, endless);
  set(settings::kConsoleChanges, R"([{"id":"1","at":"t","text":")" + endless + R"("}])");
  cut_kept_texts(*store_).value();
  EXPECT_EQ(get(settings::kOrganization), name);
  EXPECT_EQ(console_changes(*store_)->at(0).text, text::cut(endless, 600));
}

TEST_F(MembershipTest, LeavingEndsItWhateverTheConsoleSays) {
  const std::string offline =
      "Left on this laptop, but the console could not be told, so it will show this "
      "laptop as offline. ";
  const std::pair<std::string, std::string> cases[] = {
      {SmallServer::ok("", "204 No Content"), ""},
      {SmallServer::ok("", "401 Unauthorized"), ""},
      {SmallServer::ok("", "500 Internal Server Error"),
       offline + "The server could not record leaving \\(500 Internal Server Error\\)."},
      {"nonsense\r\n\r\n", offline + "Could not reach Quelvane. .* Reference QV-......\\."},
  };
  for (const auto& [answer, last_error] : cases) {
    ASSERT_EQ(join(), "");
    for (const char* key : {settings::kActionsAwaited, settings::kWebBlocks}) set(key, R"(["old"])");
    set("fleet_programs_of:", "[]");
    answer_to_leaving_ = answer;
    leave(*store_, *client_).value();
    for (const char* key : settings::kOfOneMembership) EXPECT_EQ(get(key), "") << key;
    EXPECT_EQ(get("fleet_programs_of:"), "");
    EXPECT_THAT(get(settings::kLastError), MatchesRegex(last_error));
  }
  EXPECT_EQ(get(settings::kInvitationDeclined), "(missing)") << "only one's own workspace counts as declined";
  EXPECT_EQ(store_->get_list<std::string>(settings::kTokensLeft)->size(), 1u)
      << "it was always the same token";

  const std::size_t asked = console_.requests().size();
  leave(*store_, *client_).value();
  EXPECT_EQ(console_.requests().size(), asked) << "there was nothing to leave";
}

TEST_F(MembershipTest, WhoLeavesDuringAReportWasNotRemoved) {
  ASSERT_EQ(join(), "");
  during_leaving_ = [this] { end_membership(*store_, *find_membership(*store_), "Removed.").value(); };
  leave(*store_, *client_).value();
  EXPECT_EQ(get(settings::kLastError), "");

  ASSERT_EQ(join(), "");
  during_leaving_ = [this] {
    end_membership(*store_, *find_membership(*store_), "Removed.").value();
    join();
    set(settings::kLastError, "of the next");
  };
  leave(*store_, *client_).value();
  EXPECT_EQ(get(settings::kLastError), "of the next");
}

TEST_F(MembershipTest, LeavingAnOwnWorkspaceDeclinesItsInvitation) {
  answer_ = SmallServer::ok(
      R"({"data":{"device_id":"7","device_token":"t","organization":{"name":"Mine","own":true},)"
      R"("report_interval_seconds":300}})");
  ASSERT_EQ(join(), "");
  EXPECT_TRUE(status_for(*store_).own);
  leave(*store_, *client_).value();
  EXPECT_EQ(get(settings::kInvitationDeclined), "Mine");
}

TEST_F(MembershipTest, AStoreThatFailsIsNoMissingMembership) {
  ASSERT_EQ(join(), "");
  file().run("ALTER TABLE settings RENAME TO gone").value();
  EXPECT_FALSE(leave(*store_, *client_).ok());
  EXPECT_THAT(join(), HasSubstr("no such table"));
  EXPECT_EQ(console_.requests().size(), 1u);
}

TEST_F(MembershipTest, WhatWasHandedOverIsForgottenUnlessItChangedMeanwhile) {
  EXPECT_FALSE(hand_over(*store_).value());
  ASSERT_EQ(join(), "");
  const FleetHandOver first = hand_over(*store_)->value();
  EXPECT_THAT(record::write(first),
              MatchesRegex(R"(\{"token":"qvdt_secret","organization":"Acme",)"
                           R"("device_id":"7","enrolled_at":"[^"]+","last_report":null\})"));
  ASSERT_EQ(join(), "");
  EXPECT_FALSE(forget_enrollment(*store_, first).value());
  EXPECT_TRUE(status_for(*store_).enrolled);
  EXPECT_TRUE(forget_enrollment(*store_, hand_over(*store_)->value()).value());
  EXPECT_FALSE(status_for(*store_).enrolled);
}

TEST_F(MembershipTest, AnInvitationIsOfferedToWhoIsNoMember) {
  protection_service::ServiceLink link(nullptr, false);
  const auto offered = [&] { return record::write(invitation(*store_, *client_, link).value()); };
  const auto assigned = [&](const std::string& more) {
    answer_ =
        SmallServer::ok(R"({"data":{"organization":{"name":"Acme"},"enrollment_code":"c")" + more + "}}");
  };
  EXPECT_EQ(offered(), "null");
  EXPECT_THAT(invited_code(*client_).error().message,
              StartsWith("There is nothing to join with this account"));
  EXPECT_THAT(console_.requests(), IsEmpty()) << "nobody is signed in";

  client_->set_token("12|person");
  assigned("");
  EXPECT_EQ(offered(), R"({"organization":"Acme","own":false,"prompt":true,"declined":false})");
  EXPECT_THAT(last_request(), StartsWith("GET /api/v1/desktop/fleet/assignment?own=1 "));
  EXPECT_EQ(invited_code(*client_).value(), "c");
  decline_invitation(*store_, "Acme");
  assigned(R"(,"own":true,"prompt":false)");
  EXPECT_EQ(offered(), R"({"organization":"Acme","own":true,"prompt":false,"declined":true})");
  assigned(R"(,"asked":true)");
  EXPECT_EQ(offered(), R"({"organization":"Acme","own":false,"prompt":true,"declined":false})");

  for (const std::string& none : {SmallServer::ok(R"({"data":null})"), SmallServer::ok("{}"),
                                  SmallServer::ok("", "401 Unauthorized")}) {
    answer_ = none;
    EXPECT_EQ(offered(), "null");
    EXPECT_THAT(invited_code(*client_).error().message, StartsWith("There is nothing to join"));
  }
  answer_ = SmallServer::ok(kJoined);
  ASSERT_EQ(join(), "");
  assigned("");
  EXPECT_EQ(offered(), "null");
}

struct Ack {
  uint64_t report_interval_seconds = 0;
  static constexpr auto fields =
      record::fields(record::field("report_interval_seconds", &Ack::report_interval_seconds));
};

TEST_F(MembershipTest, TroubleThatPassesByItselfHasNoReferenceInAReport) {
  const auto why = [&](const std::string& answer) {
    answer_ = answer;
    const Answered<Ack> answered = send_report<Ack>(*client_, "qvdt_secret", Ack{5});
    const auto* error = std::get_if<FleetCallError>(&answered);
    return error == nullptr ? "" : error->message;
  };
  EXPECT_EQ(why(SmallServer::ok(R"({"data":{"report_interval_seconds":60}})")), "");
  EXPECT_THAT(last_request(), HasSubstr("Authorization: Bearer qvdt_secret\r\n"));
  EXPECT_EQ(why(SmallServer::ok("", "502 Bad Gateway")), api::plain::kNotAsExpected);
  EXPECT_EQ(why("nonsense\r\n\r\n"), api::plain::kUnreached);
  EXPECT_THAT(why(SmallServer::ok("", "304 Not Modified")), HasSubstr("Reference"));
  EXPECT_THAT(why(SmallServer::ok(R"({"data":{}})")), HasSubstr("Reference"));
}

TEST_F(MembershipTest, AClearTokenOfAnOlderStoreIsSealed) {
  set(settings::kClearToken, "secret");
  keychain_->locked = true;
  seal_token_in_place(*store_);
  EXPECT_EQ(get(settings::kClearToken), "secret") << "it is the only copy";
  keychain_->locked = false;
  seal_token_in_place(*store_);
  EXPECT_EQ(get(settings::kClearToken), "");
  EXPECT_EQ(find_membership(*store_)->token, "secret");

  // One that is left over, beside the sealed one that counts.
  set(settings::kClearToken, "older");
  seal_token_in_place(*store_);
  EXPECT_EQ(get(settings::kClearToken), "");
  EXPECT_EQ(find_membership(*store_)->token, "secret");

  set(settings::kToken, "never sealed");
  EXPECT_EQ(find_membership(*store_)->unreadable, "it is not sealed");
}

TEST_F(MembershipTest, OnlyTheLatestTokensLeftWithAreKnownAgain) {
  for (int each = 0; each < 21; ++each) {
    store_
        ->change_settings({"none", std::nullopt},
                          [&](db::SettingsInHand& in_hand) {
                            return remember_token_left(in_hand, "token " + std::to_string(each));
                          })
        .value();
  }
  const auto marks = store_->get_list<std::string>(settings::kTokensLeft).value();
  EXPECT_EQ(marks.size(), 20u);
  EXPECT_THAT(marks, testing::Each(MatchesRegex("[0-9a-f]+")));
}

}  // namespace

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "fleet/console_changes.h"
#include "fleet/membership.h"
#include "fleet/quick_fixes.h"
#include "fleet/status.h"
#include "private_keychain.h"
#include "private_store.h"
#include "scripted_service.h"

namespace {

using testing::StartsWith;

class Fleet : public PrivateStore {
 protected:
  void set(const std::map<std::string, std::string>& settings) {
    for (const auto& [key, value] : settings) store_->set_setting(key, value).value();
  }
  void keep_sealed_token() {
    store_->set_sealed_setting("fleet_device_token_sealed", "secret", local_secret::Purpose::FleetDeviceToken)
        .value();
  }
  /// Without the list of what is shared, which is always the same.
  std::string status() {
    fleet::FleetStatus status = fleet::status_for(*store_);
    EXPECT_FALSE(std::exchange(status.shared, {}).empty());
    return record::write(status);
  }

  UsePrivateKeychain keychain_;
  std::shared_ptr<db::Database> store_ = open();
};

TEST_F(Fleet, StatusWithoutAMembership) {
  set({{"fleet_device_token", ""}, {"fleet_last_error", "Why it ended."}, {"fleet_own", "true"}});
  EXPECT_EQ(status(),
            R"({"enrolled":false,"organization":null,"last_report_at":null,"last_error":"Why it ended.",)"
            R"("shared":[],"programs_shared":null,"own":false,"watching_told":null})");
}

TEST_F(Fleet, StatusOfAMember) {
  keep_sealed_token();
  set({{"fleet_org_name", "Acme"}, {"fleet_own", "True"}, {"fleet_programs_by", R"(["somebody"])"}});
  EXPECT_EQ(status(), R"({"enrolled":true,"organization":"Acme","last_report_at":null,"last_error":null,)"
                      R"("shared":[],"programs_shared":false,"own":false,"watching_told":null})");
  set({{"fleet_own", "true"}, {"fleet_programs_by", R"(["somebody",""])"}});
  EXPECT_TRUE(fleet::status_for(*store_).own);
  EXPECT_EQ(fleet::status_for(*store_).programs_shared, true);
}

TEST_F(Fleet, ATokenThatDoesNotOpenIsNoMembershipAndNoSecret) {
  keep_sealed_token();
  keychain_->locked = true;
  keychain_.forget_known_keys();
  set({{"fleet_last_error", "older"}});
  EXPECT_FALSE(fleet::status_for(*store_).enrolled);
  EXPECT_THAT(*fleet::status_for(*store_).last_error,
              StartsWith("This computer is in a workspace, but its enroll"));
  set({{"fleet_org_name", "Acme"}});
  EXPECT_THAT(*fleet::status_for(*store_).last_error,
              StartsWith("This computer is in Acme, but its enrollment"));
  set({{"fleet_device_token", "from before it was sealed"}});
  EXPECT_TRUE(fleet::status_for(*store_).enrolled);
}

TEST_F(Fleet, AnAnswerOfTheCompanyBeforeChangesNothing) {
  const auto write_name = [&](const fleet::Membership& asked) {
    return store_
        ->change_settings(asked.stored,
                          [](db::SettingsInHand& settings) {
                            return settings.set("fleet_org_name",
                                                settings.get("fleet_org_name").value() + "+");
                          })
        .value();
  };
  const fleet::Membership none = fleet::find_membership(*store_).value();
  EXPECT_FALSE(none.token || none.unreadable);
  EXPECT_TRUE(write_name(none));

  keep_sealed_token();
  const fleet::Membership first = fleet::find_membership(*store_).value();
  EXPECT_EQ(first.token, "secret");
  EXPECT_FALSE(write_name(none));
  EXPECT_TRUE(write_name(first));

  keep_sealed_token();  // the same secret again is another membership all the same
  EXPECT_FALSE(write_name(first));
  EXPECT_EQ(store_->setting_or("fleet_org_name", ""), "++");
}

TEST_F(Fleet, ChangesOfSettingsThatFailHalfWayAreUndone) {
  set({{"a", "old"}});
  const auto changed =
      store_->change_settings({"b", std::nullopt}, [](db::SettingsInHand& settings) -> Result<> {
        TRY(settings.set("a", "new"));
        return error::config("no");
      });
  EXPECT_FALSE(changed.ok());
  EXPECT_EQ(store_->setting_or("a", ""), "old");
}

TEST_F(Fleet, TheProtectionServiceTellsTheStatusWhileItHoldsTheMembership) {
  using protection_service::Data;
  using protection_service::Reply;
  const auto data = [](const char* text) { return Reply(Data{json::parse(text).value()}); };
  protection_service::ServiceLink link(
      std::make_unique<ScriptedService>(std::deque<Result<Reply>>{
          Reply(protection_service::Status{}), data(R"({"enrolled":true,"shared":["all"],"newer":1})"),
          data(R"({"enrolled":true})")}),
      true);
  EXPECT_FALSE(fleet::current_status(*store_, link)->enrolled);
  link.refresh();
  const auto status = fleet::current_status(*store_, link).value();
  EXPECT_TRUE(status.enrolled);
  EXPECT_FALSE(status.own || status.organization || status.programs_shared || status.watching_told);
  EXPECT_FALSE(fleet::current_status(*store_, link).ok()) << "what is shared is missing";
}

TEST_F(Fleet, AStoreThatFailsIsNoEmptyListOfConsoleChanges) {
  EXPECT_EQ(fleet::console_changes(*store_)->size(), 0u);
  set({{"fleet_console_changes", R"([{"id":"1","at":"2026-01-01T00:00:00+00:00","text":"Acme did it."}])"}});
  EXPECT_EQ(fleet::console_changes(*store_)->at(0).text, "Acme did it.");
  file().run("ALTER TABLE settings RENAME TO gone").value();
  EXPECT_FALSE(fleet::console_changes(*store_).ok());
}

TEST(QuickFixRun, EndsNowWithItsTextsCut) {
  const auto run = fleet::ended_now({.fix = "dns_cache",
                                     .name = "Flush DNS cache",
                                     .status = std::string(40, 's'),
                                     .message = std::string(299, 'm') + "éé"});
  EXPECT_EQ(run.status.size(), 32u);
  EXPECT_EQ(run.message, std::string(299, 'm') + "é");
  EXPECT_EQ(run.id.size(), 36u);
  EXPECT_TRUE(times::parse_rfc3339(run.at));
}

}  // namespace

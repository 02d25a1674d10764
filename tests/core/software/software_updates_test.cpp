/*
 * Drives update requests, ignored versions and the daily security notice, mostly against a store
 * with a kept check. The fixture lists one app for each case, and the tests request, cancel or
 * ignore packages and then look at the texts left in the settings. What a call decides depends on
 * the check kept last, so a test that lists other apps changes the outcome of the calls after it.
 * The notice needs no store, as it follows from a check and two times.
 */
#include <gmock/gmock.h>

#include "private_store.h"
#include "software/check_now.h"
#include "software/update_requests.h"

namespace {

using namespace std::chrono_literals;
using namespace testing;
using namespace software;

App app(const std::string& id, AppStatus status, std::optional<UpdateOffer> offer) {
  return {.id = id, .name = id + "'s name", .installed = "1.0", .status = status, .offer = std::move(offer)};
}

class SoftwareUpdates : public PrivateStore {
 protected:
  SoftwareUpdates() {
    // The second value of an offer marks a new major version. Old and Major differ in their status
    // alone, which is what decides whether a major version may be asked for by name.
    list({app("Plain", AppStatus::UpdateAvailable, UpdateOffer{"2.0"}),
          app("Ignored", AppStatus::SecurityUpdate, UpdateOffer{"2.0"}),
          app("Old", AppStatus::EndOfLife, UpdateOffer{"9.0", true}),
          app("Major", AppStatus::UpdateAvailable, UpdateOffer{"9.0", true}),
          app("NoOffer", AppStatus::SecurityUpdate, std::nullopt),
          app("Elsewhere", AppStatus::NewerFromPublisher, UpdateOffer{"2.0"})});
    set_ignored(*store_, {"Ignored"}, true).value();
  }
  // Replaces the kept check as a whole. Requests and ignores that are already stored stay, so a
  // test can see how they fare under a newer check.
  void list(std::vector<App> apps, std::optional<Unavailable> unavailable = {}) {
    check_ = {.checked_at = "t", .apps = std::move(apps), .unavailable = std::move(unavailable)};
    keep(*store_, check_).value();
  }
  // Gives the number of new requests as text, or the message of the refusal. The false at the end
  // makes an app that can't be updated an error; with true it is left out of the count.
  std::string ask(const std::string& package, bool for_this_user = false) {
    const auto asked = request_updates(*store_, {{package, for_this_user}}, false);
    return asked.ok() ? std::to_string(*asked) : asked.error().message;
  }
  std::string setting(std::string_view key) { return store_->setting_or(key, "missing"); }

  const std::shared_ptr<db::Database> store_ = open();
  SoftwareCheck check_;
};

TEST_F(SoftwareUpdates, OneProgramIsRefusedWithItsReason) {
  EXPECT_EQ(ask("plain"), "1");
  // The package alone doesn't name an app: the same one installed for this user is another key.
  // Letter case doesn't count, as the line above shows.
  EXPECT_EQ(ask("plain", true), "That isn't an app this computer lists.");
  EXPECT_EQ(ask("Ignored"), "1") << "whoever asks for it wants it";
  EXPECT_EQ(ask("Old"), "1") << "nobody stays on what is no longer supported";
  EXPECT_THAT(ask("Major"), StartsWith("This is a new major version"));
  EXPECT_THAT(ask("NoOffer"), StartsWith("Quelvane can't update this app yet."));
  EXPECT_THAT(ask("Elsewhere"), StartsWith("winget has no update"));
  list({}, NotWindows{});
  EXPECT_EQ(ask("Plain"), "Check for updates first.");
}

TEST_F(SoftwareUpdates, AllLeavesOutWhatNobodyAskedFor) {
  const SoftwareView shown = view(*store_, {}).value();
  // Ignored is out because of its ignore, Old and Major because of the major version, NoOffer for
  // want of an offer and Elsewhere because of its status. Only Plain is left.
  const auto wanted = all_wanted(shown.check->apps);
  ASSERT_EQ(wanted.size(), 1u);
  EXPECT_EQ(wanted.front().package, "Plain");
  // Old would be accepted by name, and "gone" is in no list. Asked for together with the others,
  // both are passed over without an error.
  const std::vector<AppKey> everything = {{"Plain"}, {"Ignored"}, {"Old"}, {"Major"}, {"NoOffer"}, {"gone"}};
  EXPECT_EQ(request_updates(*store_, everything, true).value(), 1u);
}

TEST_F(SoftwareUpdates, ARequestBeginsAnewButNeverWhileItRuns) {
  const std::string start =
      R"([{"package":"PLAIN","for_this_user":false,"name":"n","from":null,"to":"1.5","state":)";
  // The reason is an object with a null here. It is read all the same and written as the plain
  // word "busy".
  const std::string last = R"({"kind":"failed","reason":{"busy":null},"message":"m","retry":true})";
  store_
      ->set_setting("software_update_records",
                    start + R"("retry_later","attempts":2,"at":"t","last":)" + last + "}]")
      .value();
  const auto stored = [&] { return update_requests(*store_).value().front(); };
  EXPECT_EQ(record::write(stored().last), R"({"kind":"failed","reason":"busy","message":"m","retry":true})");
  EXPECT_EQ(ask("Plain"), "1");
  // The request is replaced and not doubled: name, versions and state are new, attempts goes from
  // 2 to 0 and last is empty. The package keeps its stored spelling. The time between the two
  // parts is the current one, so it isn't compared.
  EXPECT_THAT(
      setting("software_update_records"),
      AllOf(StartsWith(R"([{"package":"PLAIN","for_this_user":false,"name":"Plain's name","from":"1.0",)"
                       R"("to":"2.0","state":"waiting","attempts":0,"at":")"),
            EndsWith(R"(","last":null}])")));

  store_->set_setting("software_update_records", start + R"("running","attempts":1,"at":"t"}])").value();
  // A running update is neither begun again nor cancelled. Its one attempt is still there after
  // both calls.
  EXPECT_EQ(ask("Plain"), "0");
  cancel_update(*store_, {"plain"}).value();
  EXPECT_EQ(stored().attempts, 1u);
}

TEST_F(SoftwareUpdates, AnIgnoreLastsAsLongAsItsVersionIsOffered) {
  const auto ignore = [&](const std::string& package) {
    const Result<> done = set_ignored(*store_, {package}, true);
    return done.ok() ? setting("software_ignored") : done.error().message;
  };
  const std::string one = R"([{"package":"Ignored","for_this_user":false,"version":"2.0"}])";
  // The fixture has ignored this app already. Doing it again in other letters leaves one entry,
  // spelled as in the check.
  EXPECT_EQ(ignore("ignored"), one);
  EXPECT_EQ(ignore("NoOffer"), "This app has no newer version to ignore.");
  EXPECT_EQ(ignore("other"), "That isn't an app this computer lists.");
  list({}, NotWindows{});
  forget_old_ignores(*store_, check_).value();
  EXPECT_EQ(setting("software_ignored"), one) << "a check that saw nothing forgets nothing";
  // The ignore was for 2.0, and 2.1 is offered now, so the entry goes.
  list({app("Ignored", AppStatus::SecurityUpdate, UpdateOffer{"2.1"})});
  forget_old_ignores(*store_, check_).value();
  EXPECT_EQ(setting("software_ignored"), "[]");
}

TEST_F(SoftwareUpdates, AStoreThatFailsLosesNothing) {
  // Gives the store a request that could be lost, next to the ignore from the fixture.
  ask("Plain");
  const std::string requests = setting("software_update_records"), ignored = setting("software_ignored");
  // With the table renamed, the calls fail while its rows stay as they are. A call that took the
  // failure for an empty list could write that list over them later.
  file().change("ALTER TABLE settings RENAME TO hidden").value();
  EXPECT_FALSE(request_updates(*store_, {{"Plain"}}, false).ok());
  EXPECT_FALSE(cancel_update(*store_, {"Plain"}).ok());
  EXPECT_FALSE(set_ignored(*store_, {"Ignored"}, false).ok());
  EXPECT_FALSE(forget_old_ignores(*store_, {}).ok());
  file().change("ALTER TABLE hidden RENAME TO settings").value();
  EXPECT_EQ(setting("software_update_records"), requests);
  EXPECT_EQ(setting("software_ignored"), ignored);
}

TEST(SecurityNews, AreToldOnceADay) {
  const times::Time now = times::now();
  SoftwareCheck check{.apps = {app("A", AppStatus::SecurityUpdate, {}), app("B", AppStatus::EndOfLife, {})}};
  // B has reached its end of life but has no security update, so it isn't counted.
  EXPECT_EQ(security_news(check, "", now)->title, "1 app has a security update");
  // One second short of 24 hours is too early, and exactly 24 hours is enough. A time that can't
  // be read, as further down, counts like none at all.
  EXPECT_FALSE(security_news(check, times::rfc3339(now - 24h + 1s), now));
  EXPECT_TRUE(security_news(check, times::rfc3339(now - 24h), now));
  check.apps.push_back(check.apps.front());
  EXPECT_EQ(security_news(check, "unreadable", now)->title, "2 apps have a security update");
  for (App& each : check.apps) each.ignored = true;
  EXPECT_FALSE(security_news(check, "", now));
}

}  // namespace

/*
 * Tests the password that guards the uninstall, from the proof worked out of password and salt up
 * to the commands that set, remove and show the lock. The commands run in an app without windows,
 * and a scripted service gives the answers prepared for it and records what it was asked. That
 * record shows that a proof travels to the service and the password doesn't. The answers are used
 * up in order, so each test has to list them as the command asks for them.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "app/all_commands.h"
#include "db/database.h"
#include "private_folder.h"
#include "protection_service/link.h"
#include "scripted_service.h"
#include "shell/app.h"
#include "shell/windowless/windowless_desktop.h"
#include "uninstall_lock/lock.h"

namespace {

using namespace uninstall_lock;
using protection_service::Data;
using protection_service::Done;
using protection_service::Reply;
using testing::HasSubstr;
using testing::Not;

TEST(UninstallLock, TheProofIsStandardArgon2id) {
  // printf 'correct horse' | argon2 saltsalt12345678 -id -t 2 -k 19456 -p 1 -l 32 -r
  constexpr std::string_view kProof = "0a911897e102e1dccac5eeb64210edaab93d8d5ffe702caec0e4c1ea3c2cf718";
  EXPECT_EQ(proof_of("correct horse", "73616c7473616c743132333435363738").value(), kProof);
  // The same salt in capital letters gives the same bytes and so the same proof.
  EXPECT_EQ(proof_of("correct horse", "73616C7473616C743132333435363738").value(), kProof);
  // An odd number of digits, letters outside hex, a sign and a blank. A lenient number parser
  // would take the last two.
  for (const char* salt : {"73616c7473616c74313233343536373", "zz616c7473616c74", "+1616c7473616c74", " 1"}) {
    EXPECT_EQ(proof_of("x", salt).error().message, "The saved password is damaged.") << salt;
  }
  // Good hex, but only two bytes of salt.
  EXPECT_FALSE(proof_of("x", "7361").ok()) << "too short";

  const Lock lock = Lock::make("correct horse", "7").value();
  EXPECT_EQ(lock.hash, proof_of("correct horse", lock.salt).value());
  // 32 hex digits are 16 bytes. They are drawn anew each time, so the same password gives another
  // lock.
  EXPECT_EQ(lock.salt.size(), 32u);
  EXPECT_NE(lock.salt, Lock::make("correct horse", "7")->salt);
}

class UninstallLockCommands : public testing::Test {
 protected:
  /// What a command says while the service gives these answers.
  std::string call(const std::string& command, Json::Object arguments, std::deque<Result<Reply>> replies) {
    // The refresh below asks for the status before the command asks anything, so its answer goes
    // in front.
    replies.push_front(Reply(protection_service::Status{}));
    auto service = std::make_unique<ScriptedService>(std::move(replies));
    // The link takes over the service. This pointer stays good until the link goes at the end of
    // the call, and what was asked is copied out before that.
    ScriptedService* const asked = service.get();
    const auto link = std::make_shared<protection_service::ServiceLink>(std::move(service), true);
    link->refresh();
    shell::App app{{}, {}, {}, std::make_unique<shell::WindowlessDesktop>()};
    app.place(store_);
    app.place(link);
    const Result<Json> answer = commands_.find(command)->body(app, Json(std::move(arguments)));
    asked_ = asked->asked;
    return answer.ok() ? json::write(*answer) : answer.error().message;
  }
  static Reply lock(const char* json) { return Data{json::parse(json).value()}; }

  PrivateFolder folder_;
  const std::shared_ptr<db::Database> store_ = db::Database::open(folder_.path()).value();
  const shell::Commands commands_ = app::all_commands();
  std::string asked_;
};

TEST_F(UninstallLockCommands, ANewPasswordIsCheckedAndNeverSent) {
  const Reply off = lock(R"({"on":false,"salt":null})");
  const Reply on = lock(R"({"on":true,"salt":"73616c7473616c743132333435363738"})");
  const auto set = [&](Json current, const std::string& password, std::deque<Result<Reply>> replies) {
    return call("uninstall_lock_set", {{"current", std::move(current)}, {"new", password}}, replies);
  };
  // No account is stored yet, and the lock belongs to one. The store lasts for the whole test, so
  // the user_id set next holds for all calls below.
  EXPECT_EQ(set({}, "new password", {}), "Please sign in first.");
  store_->set_setting("user_id", "7").value();
  EXPECT_EQ(set({}, "1234567", {}), "Please use at least 8 characters.");
  EXPECT_EQ(set({}, std::string(129, 'x'), {}), "Please use at most 128 characters.");
  EXPECT_EQ(set({}, "üüüüüüüü", {off, Reply(Done())}), "null");
  // No lock is on, so there is no current password to prove, and the proof is null.
  EXPECT_THAT(asked_, HasSubstr(R"("account":"7","managed":false},"proof":null})"));

  EXPECT_EQ(set("", "new password", {on}), "Please enter the current password.");
  // The missing password is noticed after the status has been asked, and no request to set the
  // lock follows.
  EXPECT_THAT(asked_, Not(HasSubstr("uninstall_lock_set")));
  EXPECT_EQ(set("correct horse", "new password", {on, Reply(Done())}), "null");
  // The salt and password are those of the first test, so the proof begins like the one there.
  EXPECT_THAT(asked_, HasSubstr(R"("proof":"0a911897e102e1dc)"));
  EXPECT_THAT(asked_, Not(HasSubstr("password")));
  EXPECT_THAT(asked_, Not(HasSubstr("horse")));
}

TEST_F(UninstallLockCommands, TurningOffNeverSaysOffWhileItIsOn) {
  const auto remove = [&](std::deque<Result<Reply>> replies) {
    return call("uninstall_lock_remove", {{"current", "x"}}, replies);
  };
  // The lock is off already, so one answer is enough and nothing has to be removed.
  EXPECT_EQ(remove({lock(R"({"on":false})")}), "null");
  // Without a salt no proof can be worked out. The command has to say so, as null would mean that
  // the lock is off.
  EXPECT_EQ(remove({lock(R"({"on":true})")}), "The saved password is damaged.");
  // The salt is readable here, so the request goes out, and the service's refusal is passed on in
  // its own words.
  EXPECT_EQ(
      remove({lock(R"({"on":true,"salt":"73616c7473616c74"})"), Reply(protection_service::Refused{"No."})}),
      "No.");
  EXPECT_EQ(call("uninstall_lock_status", {}, {lock(R"({"on":true,"managed":true})")}),
            R"({"available":true,"on":true,"managed":true})");
}

}  // namespace

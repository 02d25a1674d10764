/*
 * Runs the app's commands while a protection service does the protection work and the program
 * still holds quarantined files, exclusions and a scan from before. The fixture places the state,
 * the database and the vault in an app without windows. A test prepares what is held here, scripts
 * the service's replies in the order in which they will be used, and runs commands by name. It
 * then checks the answers, what is left here, and the text of what the service was asked.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "api/client.h"
#include "app/all_commands.h"
#include "db/database.h"
#include "db/exclusions.h"
#include "db/quarantine_items.h"
#include "fleet/report_signal.h"
#include "private_folder.h"
#include "protection_service/link.h"
#include "quarantine/vault.h"
#include "scripted_service.h"
#include "shell/app.h"
#include "shell/windowless/windowless_desktop.h"
#include "state/app_state.h"

namespace {

using protection_service::Data;
using protection_service::Done;
using protection_service::Reply;
using testing::HasSubstr;

/// Commands while the protection service carries the protection work, and what is left here from before.
class DelegatedCommands : public testing::Test {
 protected:
  void SetUp() override {
    app_.place(state_);
    app_.place(store_);
    app_.place(vault_);
  }
  void service_answers(std::deque<Result<Reply>> replies) {
    // The refresh below asks for the status at once and would otherwise use up the first reply
    // that the test meant for a command.
    replies.push_front(Reply(protection_service::Status{}));
    auto service = std::make_unique<ScriptedService>(std::move(replies));
    // The link takes ownership on the next line. This pointer stays good while the app holds the
    // link, and it lets the tests read what was asked.
    service_ = service.get();
    const auto link = std::make_shared<protection_service::ServiceLink>(std::move(service), true);
    link->refresh();
    app_.place(link);
  }
  // Gives the answer as JSON text, or the bare message of an error, so that a test can compare
  // either with a string. A command without an answer gives "null".
  std::string call(const std::string& command, Json::Object arguments = {}) {
    const Result<Json> answer = commands_.find(command)->body(app_, Json(std::move(arguments)));
    return answer.ok() ? json::write(*answer) : answer.error().message;
  }
  /// In quarantine here, since before the service came.
  std::filesystem::path own_item(const std::string& id) {
    const auto file = folder_.path() / id;
    files::replace(file, id).value();
    // Takes the file from its place into the vault, so a test can tell by the path whether it came
    // back. The row in the database is written in two steps, begun and then finished.
    vault_->quarantine_file(file, id).value();
    const std::string at = "2025-01-02T00:00:00+00:00";
    store_->insert_quarantine_item({id, id, file, "Own", "high", at, 1}).value();
    store_->finish_quarantine(id, at).value();
    return file;
  }

  PrivateFolder folder_;
  const shell::Commands commands_ = app::all_commands();
  shell::App app_{{}, {}, {}, std::make_unique<shell::WindowlessDesktop>()};
  const std::shared_ptr<state::AppState> state_ = std::make_shared<state::AppState>();
  const std::shared_ptr<db::Database> store_ = db::Database::open(folder_.path()).value();
  const std::shared_ptr<quarantine::QuarantineVault> vault_ =
      std::make_shared<quarantine::QuarantineVault>(folder_.path());
  ScriptedService* service_ = nullptr;
};

Reply listed(const char* id, const char* time) {
  const std::vector<db::QuarantineItem> items = {{id, "f", "/f", "Service's", "high", time, 1}};
  return Data{record::to_json(items)};
}

TEST_F(DelegatedCommands, TheServicesFilesInQuarantineStandBesideOurOwn) {
  own_item("own");
  own_item("both");
  // This row was begun and not finished, and the vault has no file for it. The list must leave it
  // out, which makes two items of three rows.
  store_->insert_quarantine_item({"lost", "", "", "", "", "2025-01-02T00:00:00+00:00", 1}).value();
  service_answers({listed("both", "2025-01-01T00:00:00+00:00")});
  const auto items = record::read<std::vector<db::QuarantineItem>>(call("get_quarantine_items")).value();
  ASSERT_EQ(items.size(), 2u);
  // Our own item is dated a day after the service's and comes first. For "both", which is held on
  // both sides, the service's entry is the one shown.
  EXPECT_EQ(items[0].id, "own");
  EXPECT_EQ(items[1].threat_name, "Service's");
}

TEST_F(DelegatedCommands, AFileComesBackFromWhoeverHoldsIt) {
  const auto own = own_item("own");
  const auto both = own_item("both");
  const Reply list = listed("both", "2025-01-01T00:00:00+00:00");
  // Each restore first asks for the service's list, so it is there twice; Done answers the one
  // restore that is passed on. "own" isn't in that list and comes back from our vault.
  service_answers({list, list, Reply(Done{})});
  EXPECT_EQ(call("restore_quarantine_item", {{"itemId", "own"}}), "null");
  EXPECT_TRUE(std::filesystem::exists(own));
  EXPECT_EQ(call("restore_quarantine_item", {{"itemId", "both"}}), "null");
  EXPECT_THAT(service_->asked, HasSubstr(R"({"op":"quarantine_restore","id":"both"})"));
  EXPECT_FALSE(std::filesystem::exists(both)) << "the service puts it there, not we";
  // Our copy goes as well, or the item would turn up again as one of our own.
  EXPECT_FALSE(vault_->has_file("both"));
}

TEST_F(DelegatedCommands, ExclusionsFromBeforeAreHandedOverAsFarAsTheyFit) {
  store_->add_exclusion("folder", "/" + std::string(60'000, 'x'), std::nullopt).value();
  // Of these three, two fit into a request below the 49,500 characters checked further down,
  // 40,000 in all, while a third would make 60,000. The entry above is too long even alone.
  for (int i = 0; i < 3; ++i) {
    store_->add_exclusion("folder", "/" + std::string(20'000, 'a'), std::nullopt).value();
  }
  service_answers({error::config("silent")});
  EXPECT_EQ(call("carried_over_exclusions"), "[]");
  // Until this setting is there, the command tells of no exclusions, although four are stored.
  store_->set_setting("service.moved_across", "true").value();
  EXPECT_EQ(record::read<std::vector<db::Exclusion>>(call("carried_over_exclusions"))->size(), 4u);
  call("keep_carried_over_exclusions");
  EXPECT_THAT(service_->asked, HasSubstr("import_exclusions"));
  EXPECT_LT(service_->asked.size(), 49'500u);
  EXPECT_EQ(store_->list_exclusions()->size(), 4u) << "nothing is deleted that the service did not take";
}

TEST_F(DelegatedCommands, AScanFromBeforeIsSteeredHereToItsEnd) {
  const auto status = [&] { return state_->scan.lock_anyway()->status; };
  *state_->scan.lock_anyway() = {.status = types::ScanStatus::Paused, .scan_type = "full"};
  const types::ScanProgress none;
  service_answers({Reply(Data{record::to_json(none)}), Reply(Done{})});
  EXPECT_THAT(call("get_scan_progress"), HasSubstr(R"("status":"paused")"));
  EXPECT_EQ(call("resume_scan"), "null");
  EXPECT_EQ(status(), types::ScanStatus::Scanning);
  EXPECT_THAT(call("start_scan", {{"scanType", "quick"}}), testing::Not(HasSubstr("started")));
  // The status from the fixture's refresh is all that the service was asked. While a scan from
  // before is paused or running here, progress, resuming and the refused start are settled without
  // it.
  EXPECT_EQ(service_->asked, R"({"op":"status"})");

  // With the old scan over, the service is asked again. Its progress is still empty, so the result
  // from before is shown until a new scan begins.
  state_->scan.lock_anyway()->status = types::ScanStatus::Completed;
  EXPECT_THAT(call("get_scan_progress"), HasSubstr(R"("scan_type":"full")")) << "the service had none yet";
  EXPECT_THAT(call("start_scan", {{"scanType", "quick"}}), HasSubstr("started"));
  // Starting a scan in the service clears the old result here, so it can't be shown in place of
  // the new one.
  EXPECT_EQ(status(), types::ScanStatus::Idle);
}

TEST_F(DelegatedCommands, TheServiceJoinsReportsAndLeaves) {
  const auto status = [](const char* more) {
    return Reply(Data{json::parse(std::string(R"({"shared":[],"enrolled":)") + more + "}").value()});
  };
  const auto signal = std::make_shared<fleet::ReportSignal>();
  app_.place(signal);
  app_.place(api::ApiClient::make("http://127.0.0.1:1", {}).value());
  const Reply refreshed = protection_service::Status{};
  // In the order of use: enrolling gets "enrolled", reporting gets Done, and leaving first reads
  // the organization's name and then gets "not enrolled". The statuses between them answer
  // refreshes of the link.
  service_answers({status("true"), refreshed, Reply(Done{}), refreshed,
                   status(R"(true,"own":true,"organization":"Mine")"), status("false"), refreshed});
  EXPECT_THAT(call("fleet_enroll", {{"enrollmentKey", "key"}}), HasSubstr(R"("enrolled":true)"));
  // Enrolling through the service still wakes the listing of programs in this program, while the
  // report below is left to the service.
  EXPECT_TRUE(signal->list_programs.take());
  EXPECT_EQ(call("fleet_report_now"), "null");
  EXPECT_FALSE(signal->report_now.take()) << "this program doesn't report meanwhile";
  EXPECT_THAT(call("fleet_leave"), HasSubstr(R"("enrolled":false)"));
  for (const char* asked : {R"({"op":"fleet_enroll","key":"key"})", R"({"op":"fleet_report_now"})"})
    EXPECT_THAT(service_->asked, HasSubstr(asked));
  // The name comes from the status that was read before leaving; the reply to leaving no longer
  // has it.
  EXPECT_EQ(store_->setting_or("fleet_invitation_declined", ""), "Mine");
}

}  // namespace

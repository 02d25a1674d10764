/*
 * Tests the quick fixes, their shortcuts and the backup figures that the service supplies. A
 * scripted service answers requests in a fixed order and records what it was asked, so a test sees
 * both the outcome and the requests behind it. Each run goes through one QuickFixes object, which
 * refuses a second run during the first and writes outcomes to the activity log. Shortcuts live as
 * settings in the same private store.
 */
#include "performance/quick_fixes.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "backups/kept_version.h"
#include "db/activity.h"
#include "performance/backup_status.h"
#include "performance/shortcuts.h"
#include "private_store.h"
#include "scripted_service.h"

namespace {

using protection_service::Data;
using protection_service::Reply;
using protection_service::ServiceLink;
using testing::HasSubstr;
using testing::Not;

class QuickFixTest : public PrivateStore {
 protected:
  const std::shared_ptr<db::Database> store_ = open();
  performance::QuickFixes fixes_;
};

/// A link to a service that carries the protection work.
struct Delegated {
  // The status goes in front because refresh() uses up the first reply. The replies that a test
  // passes then line up with its own requests.
  explicit Delegated(std::deque<Result<Reply>> replies) {
    replies.push_front(Reply(protection_service::Status{}));
    auto scripted = std::make_unique<ScriptedService>(std::move(replies));
    // The link takes ownership of the service, so this pointer is kept for looking at the requests
    // and is good only as long as the link.
    service = scripted.get();
    link = std::make_unique<ServiceLink>(std::move(scripted), true);
    link->refresh();
  }
  ScriptedService* service;
  std::unique_ptr<ServiceLink> link;
};

TEST_F(QuickFixTest, ARefusalIsAnOutcomeThatIsWrittenDown) {
  ServiceLink nobody(std::make_unique<ScriptedService>(std::deque<Result<Reply>>()), false);
  for (const performance::QuickFix& fix : performance::kQuickFixes) {
    // A fix that cannot be done here still returns a value: its refusal is an outcome, not an
    // error.
    const auto outcome = fixes_.run(fix.key, *store_, nobody).value();
    EXPECT_EQ(outcome.message, fix.refusal);
    const auto log = store_->activity_log(10).value();
    EXPECT_EQ(log[0].kind, "quick_fix." + std::string(fix.key));
    EXPECT_EQ(log[0].status, "unsupported");
    EXPECT_FALSE(log[0].done);
  }
  // One entry for each of the three fixes.
  EXPECT_EQ(store_->activity_log(10)->size(), 3u);
  // Keys are matched with their case, so "Explorer" is unknown while "explorer" is a fix.
  EXPECT_EQ(fixes_.run("Explorer", *store_, nobody).error().message,
            "There is no quick fix called Explorer.");
}

TEST_F(QuickFixTest, TheServiceFlushesTheNamesAndTellsTheCompany) {
  const Reply flushed =
      Data{record::to_json(performance::QuickFixOutcome{"dns_cache", "done", true, "Flushed."})};
  Delegated able({flushed, Reply(Data{true})});
  EXPECT_TRUE(fixes_.run("dns_cache", *store_, *able.link)->done);
  // The requests are recorded one after another, so this also proves that the report directly
  // follows the flush.
  EXPECT_THAT(able.service->asked, HasSubstr(R"({"op":"flush_dns"}{"op":"fleet_quick_fix","run":{)"));

  // It is tried here when the service fails; only the service is to tell the company.
  Delegated failing({error::config("no right"), error::config("no right")});
  // Both requests fail, the flush and the report. The outcome is that of the local attempt, and
  // the failed report does not turn it into an error.
  const auto outcome = fixes_.run("dns_cache", *store_, *failing.link).value();
  EXPECT_EQ(outcome.message, "Flushing the DNS cache is for Windows only.");
  EXPECT_THAT(failing.service->asked, HasSubstr("fleet_quick_fix"));
  EXPECT_TRUE(fixes_.run("explorer", *store_, *failing.link).ok());
}

/// Tries another fix while the first one runs.
class Impatient : public ScriptedService {
 public:
  using ScriptedService::ScriptedService;
  Result<Reply> ask(const protection_service::Request& request) override {
    // Cleared before it is called, so a request made from within cannot start it again without
    // end.
    if (during) std::exchange(during, nullptr)();
    return ScriptedService::ask(request);
  }
  std::function<void()> during;
};

TEST_F(QuickFixTest, OneRunsAtATime) {
  auto service = std::make_unique<Impatient>(std::deque<Result<Reply>>{Reply(protection_service::Status{})});
  Impatient* const impatient = service.get();
  ServiceLink link(std::move(service), true);
  // Comes before "during" is set; otherwise the status request would already use it up.
  link.refresh();
  std::string refusal;
  // Starts the second fix from inside the first one's request, which makes the overlap certain
  // without any threads.
  impatient->during = [&] { refusal = fixes_.run("explorer", *store_, link).error().message; };
  EXPECT_TRUE(fixes_.run("dns_cache", *store_, link).ok());
  EXPECT_EQ(refusal, "Another quick fix is still running. Please wait for it to finish.");
  // Only the first fix is in the log; being turned away leaves no entry.
  EXPECT_EQ(store_->activity_log(10)->size(), 1u);
}

TEST(Shortcuts, AreReadAsPeopleWriteThem) {
  const struct {
    const char* text;
    // Case and spaces do not matter, a repeated key counts once, and the order becomes Ctrl, Alt,
    // Shift, Win. The number of a function key stays as written, so f05 becomes F05.
    const char* shown;
  } kCases[] = {{"CONTROL + alt+g", "Ctrl+Alt+G"},
                {"Alt+Win+Shift+9", "Alt+Shift+Win+9"},
                {"Ctrl+Ctrl+Alt+G", "Ctrl+Alt+G"},
                {"Ctrl+Alt+F", "Ctrl+Alt+F"},
                {"Ctrl+Alt+F12", "Ctrl+Alt+F12"},
                {"Ctrl+Alt+f05", "Ctrl+Alt+F05"},
                {"Ctrl+Alt+Shift+Win+B", "Ctrl+Alt+Shift+Win+B"}};
  for (const auto& [text, shown] : kCases) EXPECT_EQ(performance::read_shortcut(text).value(), shown);

  // Refused are too few or unsuitable modifiers, with a repeated Ctrl counting once, as well as
  // missing or unknown keys and function keys outside F1 to F12.
  for (const char* text : {"", "G", "Ctrl+G", "Ctrl+Ctrl+G", "Shift+Win+G", "Ctrl+Alt+", "Ctrl++G",
                           "Cmd+Alt+G", "Ctrl+Alt+Esc", "Ctrl+Alt+F0", "Ctrl+Alt+F13", "Ctrl+Alt+F256",
                           "Ctrl+Alt+F1X", "Ctrl+Alt+F+5", "Ctrl+Alt+F 5", "Ctrl+Alt+é"}) {
    EXPECT_THAT(performance::read_shortcut(text).error().message, HasSubstr("A shortcut needs")) << text;
  }
  // Super is read as Win. This combination is complete but taken by the system, whereas the one
  // with Alt added is accepted above.
  EXPECT_THAT(performance::read_shortcut("Ctrl+Shift+Super+b").error().message, HasSubstr("Windows' own"));
}

TEST_F(QuickFixTest, ShortcutsSetElsewhereAreShownAndCanBeRemoved) {
  // Written straight into the settings, past the checks of set(), so the list has to cope with
  // whatever it finds.
  store_->set_setting("quick_fix.shortcut.explorer", "ctrl+alt+e").value();
  store_->set_setting("quick_fix.shortcut.graphics_driver", "Ctrl+E").value();
  store_->set_setting("quick_fix.shortcut.dns_cache", "  ").value();
  performance::QuickFixShortcuts shortcuts(store_);
  const auto all = shortcuts.list();
  // An unusable shortcut is still shown, together with its problem, so that it can be seen and
  // removed. Blanks alone count as no shortcut.
  EXPECT_EQ(all[0].shortcut, "Ctrl+E");
  EXPECT_THAT(all[0].problem.value(), HasSubstr("A shortcut needs"));
  EXPECT_EQ(record::write(all[1]), R"({"action":"dns_cache","shortcut":null,"active":false,"problem":null})");
  EXPECT_EQ(all[2].shortcut, "Ctrl+Alt+E");

  const auto refusal = [&](const char* keys) { return shortcuts.set("dns_cache", keys).error().message; };
  // A clash with another fix is reported before the refusal that concerns the platform.
  EXPECT_EQ(refusal("ctrl+alt+e"), "Ctrl+Alt+E is already the shortcut for Restart Windows Explorer.");
  EXPECT_EQ(refusal("Ctrl+Alt+D"), "Shortcuts for quick fixes are on Windows only.");
  // Removing works even where setting does not. It stores an empty text instead of deleting the
  // setting.
  EXPECT_EQ(shortcuts.set("explorer", std::nullopt).value()[2].shortcut, std::nullopt);
  EXPECT_EQ(store_->setting_or("quick_fix.shortcut.explorer", "missing"), "");
}

TEST(BackupStatus, TheServicesVersionsStandForOurs) {
  const Json list = record::to_json(std::vector<backups::KeptVersion>{
      {.original_path = "/a", .size_bytes = 5, .backed_up_at = "2025-01-02T00:00:00Z"},
      {.original_path = "/a", .size_bytes = 6, .backed_up_at = "2025-01-03T00:00:00Z"}});
  // The first reply lists two versions of one file, 5 + 6 = 11 bytes. The second is an error, so
  // the local folder is counted, and as it does not exist that gives 0.
  Delegated able({Reply(Data{list}), error::config("gone")});
  const auto status = performance::backup_status("/nowhere", *able.link, {});
  EXPECT_EQ(status.files_backed_up, 1u);
  EXPECT_EQ(status.versions, 2u);
  EXPECT_EQ(status.total_size_bytes, 11u);
  EXPECT_EQ(status.latest_backup_at, "2025-01-03T00:00:00Z");
  EXPECT_EQ(performance::backup_status("/nowhere", *able.link, {}).versions, 0u);
}

}  // namespace

/*
 * Tests how the state of the protection modules is judged, switched and shown. judge turns module
 * statuses and findings into a verdict and a score; build_status and module_coverage collect what
 * the engines, the store and a linked service know; switch_module and follow_switches start and
 * stop what runs in the app. The fixture can put a scripted service behind the link, and when that
 * service reports that it carries modules, follow_switches has to stop the app's own ones until
 * the service no longer answers.
 */
#include <gmock/gmock.h>

#include "private_engines.h"
#include "protection/coverage.h"
#include "protection/status.h"
#include "scripted_service.h"

namespace {

using namespace protection;
using protection_service::Reply;
using protection_service::ServiceLink;
using protection_service::Status;
using testing::Contains;
using testing::EndsWith;
using types::FindingSummary;
using types::ModuleStatus;

TEST(ProtectionJudgement, FollowsFromModulesAndFindings) {
  constexpr FindingSummary kNone;
  // The score is the share of active modules among those that are not "unavailable", rounded down:
  // two of three give 66. Threats hold it at 40 and things to check at 70 at most, so one of three
  // with a threat stays at 33. Half of the modules is still "partial", less is "at-risk".
  const struct {
    const char* about;
    std::vector<std::string> modules;
    // Nothing here means that the findings could not be read, which differs from a summary of
    // zeros. It makes the verdict "unknown" only when all modules that can work do so.
    std::optional<FindingSummary> findings;
    const char* verdict;
    uint32_t score;
  } kCases[] = {
      {"all that can work", {"active", "active", "active", "unavailable"}, kNone, "protected", 100},
      {"one off", {"active", "active", "inactive", "unavailable"}, kNone, "partial", 66},
      {"one failed", {"active", "error", "active"}, kNone, "partial", 66},
      {"half", {"active", "inactive"}, kNone, "partial", 50},
      {"less than half", {"active", "inactive", "error"}, kNone, "at-risk", 33},
      {"none", {"inactive", "error"}, kNone, "disabled", 0},
      {"no module at all", {}, kNone, "disabled", 0},
      {"a file in its place", {"active"}, FindingSummary{.needs_action = 1, .to_check = 1}, "threats", 40},
      {"an alert", {"active"}, FindingSummary{.alerts_to_review = 1}, "threats", 40},
      {"a file, and little runs",
       {"active", "error", "error"},
       FindingSummary{.needs_action = 1},
       "threats",
       33},
      {"something to look after", {"active"}, FindingSummary{.to_check = 1}, "attention", 70},
      {"what is settled",
       {"active"},
       FindingSummary{.total = 2, .quarantined = 1, .gone = 1},
       "protected",
       100},
      {"nobody knows the findings", {"active"}, std::nullopt, "unknown", 100},
      {"nor does all run", {"active", "error"}, std::nullopt, "partial", 50},
  };
  for (const auto& [about, modules, findings, verdict, score] : kCases) {
    std::vector<ModuleStatus> statuses;
    for (const std::string& status : modules) statuses.push_back({.status = status});
    const Judgement judged = judge(statuses, findings);
    EXPECT_EQ(judged.overall_status, verdict) << about;
    EXPECT_EQ(judged.security_score, score) << about;
  }
}

/// Watches, but the system's table has no place left for one folder.
class FullTable : public platform::FileEvents {
  struct Watch : platform::FileWatch {
    explicit Watch(const std::filesystem::path& folder) : folder(folder) {}
    // Two folders fail for different reasons. Downloads may not be read, which the module's note
    // leaves out, and Documents finds no place, which the note must name.
    std::optional<platform::UnwatchedFolder> unwatched() const override {
      if (folder.filename() == "Downloads") return platform::UnwatchedFolder{folder, error::io(EACCES)};
      if (folder.filename() != "Documents") return std::nullopt;
      return platform::UnwatchedFolder{folder, error::io(ENOSPC)};
    }
    const std::filesystem::path folder;
  };
  Result<std::shared_ptr<platform::FileWatch>> watch(const std::filesystem::path& folder,
                                                     platform::FileEventReceiver,
                                                     std::optional<platform::ToldUntil>,
                                                     platform::Reach) override {
    // Watching succeeds at first; what is missing is told only when unwatched() is asked.
    return std::shared_ptr<platform::FileWatch>(std::make_shared<Watch>(folder));
  }
};

// Holds the engines, store and tasks of one test. Nothing runs until follow_switches or
// switch_module is called.
class ProtectionTest : public PrivateEngines {
 protected:
  /// The service behind the link gives these answers, and then none.
  void link(std::deque<Result<Reply>> replies) {
    auto service = std::make_unique<ScriptedService>(std::move(replies));
    // The link owns the service, so this pointer serves only until the next call of link puts
    // another in its place.
    service_ = service.get();
    engines_.link = std::make_shared<ServiceLink>(std::move(service), true);
    // Uses up the first reply, so that one must be a Status for the service to count as carrying
    // the work.
    engines_.link->refresh();
  }

  types::ProtectionStatus status() { return build_status(engines_).value(); }
  /// "active inactive …", in the modules' order
  std::string modules() {
    std::string text;
    for (const ModuleStatus& module : status().modules) text += module.status + " ";
    return text;
  }

  ScriptedService* service_ = nullptr;
};

TEST_F(ProtectionTest, ModulesFollowTheirSwitches) {
  // The modules are switched on by default, but nothing has started them yet.
  EXPECT_EQ(status().overall_status, "disabled");
  engines_.follow_switches();
  EXPECT_EQ(modules(), "active active active unavailable unavailable ");
  EXPECT_EQ(status().overall_status, "protected");
  EXPECT_TRUE(status().real_time_protection && status().runs_in_app);

  ASSERT_TRUE(engines_.switch_module("realtime", false).ok());
  // The webcam module is unavailable here, yet its switch can still be turned and is stored.
  ASSERT_TRUE(engines_.switch_module("webcam", false).ok());
  EXPECT_FALSE(watches());
  EXPECT_EQ(modules(), "inactive active active unavailable unavailable ");
  EXPECT_EQ(store_->setting_or("module.realtime.enabled", ""), "false");
  EXPECT_EQ(store_->setting_or("module.webcam.enabled", ""), "false");
  // Following the switches again must not bring back what was switched off.
  engines_.follow_switches();
  EXPECT_FALSE(watches());
  ASSERT_TRUE(engines_.switch_module("realtime", true).ok());
  EXPECT_TRUE(watches());

  EXPECT_EQ(engines_.switch_module("Realtime", false).error().message, "Unknown protection module: Realtime");
}

TEST_F(ProtectionTest, AModuleThatCantStartIsNotActiveAndSaysWhy) {
  ASSERT_TRUE(engines_.switch_module("realtime", false).ok());
  tasks_.stop();  // gives no thread any more
  const std::string why =
      "Could not start real-time protection: Failed to start the real-time scanner: the program is ending";
  EXPECT_EQ(engines_.switch_module("realtime", true).error().message, why);
  // A failed start leaves the switch as it was, so the module shows "inactive" and not "error": it
  // is not wanted and doesn't run.
  EXPECT_EQ(store_->setting_or("module.realtime.enabled", ""), "false");
  EXPECT_EQ(status().modules[0].status, "inactive");
  // Sets the switch directly, past switch_module. The module is now wanted but can't start, which
  // is an "error" with a note; the other two were on all along and fail in the same way.
  state_->protection.lock_anyway()->modules[0].enabled = true;
  engines_.follow_switches();
  EXPECT_EQ(modules(), "error error error unavailable unavailable ");
  EXPECT_EQ(status().modules[0].note, why);
}

TEST_F(ProtectionTest, AModuleThatMissesAFolderIsNotActiveAndSaysWhich) {
  // Must be replaced before follow_switches, which starts the watcher it finds here.
  engines_.watcher = std::make_shared<Locked<monitors::FileWatcher>>(
      monitors::FileWatcher(tasks_, std::make_shared<FullTable>()));
  engines_.follow_switches();
  EXPECT_EQ(modules(), "error active active unavailable unavailable ");
  EXPECT_EQ(status().modules[0].note, "Documents is not watched: No space left on device (os error 28)");
}

TEST_F(ProtectionTest, ThePollWaitsForNobodyWhoSwitches) {
  engines_.follow_switches();
  // This thread holds the three locks itself, so a status that waited for one of them would not
  // come back.
  const std::lock_guard switching(state_->switching);
  const auto watcher = engines_.watcher->lock_anyway();
  const auto usb = engines_.usb->lock_anyway();
  EXPECT_EQ(modules(), "active active active unavailable unavailable ");
}

TEST_F(ProtectionTest, FindingsThatCantBeReadStayAsTheyWere) {
  engines_.follow_switches();
  ASSERT_TRUE(store_
                  ->insert_threat({.id = "1",
                                   .path = "/gone",
                                   .threat_type = "ransomware",
                                   .detected_at = times::rfc3339(times::now())},
                                  std::nullopt, "alerted")
                  .ok());
  EXPECT_EQ(status().overall_status, "threats");
  // With the table gone the findings can't be read, and the status has to fall back on the last
  // ones it read.
  ASSERT_TRUE(file().run("DROP TABLE threat_log").ok());
  EXPECT_EQ(status().overall_status, "threats");
  EXPECT_EQ(status().findings->alerts_to_review, 1u);
  // Forgets those last findings, so there is nothing left to fall back on.
  state_->findings.lock_anyway()->reset();  // as after a start
  EXPECT_EQ(status().overall_status, "unknown");
  EXPECT_FALSE(status().findings);
}

TEST_F(ProtectionTest, TheServiceRunsItsModulesWhileItCarriesTheWork) {
  const Status carries{.modules = {{"realtime", true, true}, {"usb-guard", false, false}},
                       .findings = {.to_check = 1},
                       .folders = {"/watched"}};
  engines_.follow_switches();
  link({Reply(carries)});
  engines_.follow_switches();
  EXPECT_FALSE(watches() || guards_usb());
  // The service does not list ransomware, so the app keeps that shield running itself.
  EXPECT_TRUE(shields());
  EXPECT_EQ(modules(), "active active inactive unavailable unavailable ");
  EXPECT_EQ(status().overall_status, "attention");
  EXPECT_FALSE(status().runs_in_app);

  // The replies in turn: the refresh in link, the switch and the status asked after it, then the
  // refused switch and a status again. No reply is left for the bare refresh below.
  link({Reply(carries), Reply(protection_service::Done()), Reply(carries),
        Reply(protection_service::Refused{"Not now."}), Reply(carries)});
  EXPECT_TRUE(engines_.switch_module("usb-guard", false).ok());
  EXPECT_THAT(service_->asked,
              EndsWith(R"({"op":"module","id":"usb-guard","enabled":false}{"op":"status"})"));
  EXPECT_EQ(engines_.switch_module("usb-guard", true).error().message, "Not now.");
  // A refused switch is not stored, so the value from the accepted one stays.
  EXPECT_EQ(store_->setting_or("module.usb-guard.enabled", ""), "false");
  EXPECT_TRUE(engines_.switch_module("ransomware", false).ok());
  EXPECT_FALSE(shields());

  engines_.link->refresh();  // no answer: the work comes back
  engines_.follow_switches();
  EXPECT_TRUE(watches());
  // The app takes back only what is switched on; usb-guard was switched off through the service
  // and must stay off here too.
  EXPECT_FALSE(guards_usb() || shields());
}

TEST_F(ProtectionTest, CoverageTellsWhoeverCountsAlerts) {
  // The id is also the end of detected_at, so a higher id means a later alert.
  const auto alert = [&](std::string id, std::string type, std::optional<std::string> source) {
    ASSERT_TRUE(store_
                    ->insert_threat({.id = id, .path = id, .threat_type = type, .detected_at = "2026-0" + id},
                                    source, "alerted")
                    .ok());
  };
  alert("1", "ransomware", std::nullopt);
  alert("2", "ransomware", "realtime");
  alert("3", "", "usb");
  // Each module gives its count directly followed by the time of its last alert: "7x" is seven
  // alerts, the last at "x".
  const auto counts = [&] {
    std::string text;
    for (const ModuleCoverage& module : module_coverage(engines_))
      text += std::to_string(module.alerts) + module.last_alert.value_or("") + " ";
    return text;
  };
  // Alert 2 counts twice, for realtime by its source and for ransomware by its type. Alert 1 has
  // no source and counts for ransomware alone.
  EXPECT_EQ(counts(), "12026-02 22026-02 12026-03 0 0 ");
  const auto here = module_coverage(engines_);
  EXPECT_THAT(here[0].watches, Contains("/tmp"));
  EXPECT_THAT(here[3].how, testing::HasSubstr("(19 allowed)"));
  EXPECT_THAT(here[4].watches, Contains("mimikatz.exe"));

  // The first reply answers the refresh in link, the second the question for counts.
  link({Reply(Status{.folders = {"/watched"}}),
        Reply(protection_service::Data{json::parse(R"({"realtime":[7,"x"],"webcam":[9,null]})").value()})});
  // The service runs realtime and usb-guard, so its numbers replace the store's: 7 for the first,
  // and 0 for the second, which it doesn't name. Ransomware keeps its 2 from the store, and the 9
  // for the webcam is ignored.
  EXPECT_EQ(counts(), "7x 22026-02 0 0 0 ");
  EXPECT_THAT(module_coverage(engines_)[0].watches, testing::ElementsAre("/watched"));
}

}  // namespace

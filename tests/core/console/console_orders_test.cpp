/*
 * Follows the console's orders from being read and taken, through being carried out, to the result
 * that waits until the console has heard it. All of that state lives in the settings of a private
 * store, and changes to it are bound to the membership in `member_`. The fixture plays the
 * surroundings: `scan_` answers each launch, `launched_` notes it, `end_scan` writes the scan
 * state that an order looks at, and events on the test clock change things while an order waits.
 * `details()` then shows the results in the order in which the orders came.
 */
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/base64.h"
#include "console/carrying_out.h"
#include "console/file_ref.h"
#include "db/findings.h"
#include "fleet/console_changes.h"
#include "private_store.h"
#include "test_clock.h"

namespace {

using namespace std::chrono_literals;
using console::ActionResult;
using console::ConsoleAction;
using state::ScanStatus;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// The setting that tells whose member this computer is. `member_.stored` pairs it with the
// expected value, and tests change the setting to play a computer that left.
constexpr const char* kToken = "fleet_device_token_sealed";
// A launch that fails with this error is tried again for a while, whereas other outcomes settle
// the order.
constexpr const char* kBusy = "A scan is already running. Wait for it to finish, or stop it first.";
constexpr const char* kWaitedTooLong =
    "A scan on the laptop was still running, so this was not done. Ask again later.";

class ConsoleOrders : public PrivateStore {
 protected:
  ConsoleOrders() { store_->set_setting(kToken, "ours").value(); }

  // Runs `how` in one change of the settings that is bound to `member_.stored`, and expects that
  // it went through. A test that changes the token must change `member_` too before it comes here.
  void change(const std::function<Result<>(db::SettingsInHand&)>& how) {
    EXPECT_TRUE(store_->change_settings(member_.stored, how).value());
  }
  /// Those that are new to this computer.
  std::vector<std::string> take(const std::vector<std::string>& ids) {
    std::vector<ConsoleAction> actions;
    for (const std::string& id : ids) actions.push_back({.id = id, .kind = "checks"});
    std::vector<std::string> taken;
    change([&](db::SettingsInHand& settings) -> Result<> {
      for (const auto& action : TRY(console::take_new_actions(settings, actions))) taken.push_back(action.id);
      return {};
    });
    return taken;
  }

  /// The console hears all that waits for it.
  void acknowledge_results() {
    // The results are read first and handed over, because only those that were sent may be
    // forgotten.
    const auto sent = console::action_results(*store_).value();
    change([&](db::SettingsInHand& settings) { return console::forget_sent_results(settings, sent); });
  }

  void carry_out(std::vector<ConsoleAction> orders) {
    change([&](db::SettingsInHand& settings) -> Result<> {
      // Taking notes that the orders await a result, which `answer_cut_short` builds on after a
      // quit. Which of them were new is not looked at here: all are carried out.
      TRY(console::take_new_actions(settings, orders));
      return {};
    });
    console::carry_out(orders, member_,
                       {.state = state_,
                        .store = *store_,
                        .vault = vault_,
                        .launch_scan =
                            [&](const std::string& type, const auto& paths) {
                              // Noted before `scan_` answers, so refused launches count as well. A
                              // check of single files is noted by its first path, another scan by
                              // its type.
                              launched_.push_back(paths ? paths->at(0) : type);
                              return scan_();
                            },
                        .forget_checks = [] {},
                        .clock = clock_,
                        .effort = effort_,
                        .cutoff = cutoff_.get()},
                       stop_.get_token());
  }
  /// Of all orders, oldest first.
  std::vector<std::string> details() {
    std::vector<std::string> details;
    for (const ActionResult& result : console::action_results(*store_).value())
      details.push_back((result.ok ? "done: " : "not done: ") + result.detail);
    return details;
  }

  /// A reported file that is there.
  types::ThreatInfo find_file(const std::string& name) {
    // The name serves as the id too, and the reference that the console uses is made from name and
    // path.
    const auto path = folder_.path() / name;
    std::ofstream{path} << "harmful";
    const types::ThreatInfo found = {
        name, "Evil", path, "high", "malware", times::rfc3339(times::now()), "suspicious"};
    store_->insert_threat(found, "scan:quick", "reported").value();
    return found;
  }
  void end_scan(ScanStatus status, std::vector<types::ThreatInfo> threats = {}, bool quarantined = false) {
    // The whole state is replaced, so each call also begins a new run with its own stop source.
    // `quarantined` needs at least one threat, as the first one's id is noted.
    const auto scan = state_.scan.lock_anyway();
    *scan = {.run = std::stop_source(), .status = status, .scan_type = "recheck", .threats = threats};
    if (quarantined) scan->quarantined_ids.insert(threats.at(0).id);
  }

  std::shared_ptr<db::Database> store_ = open();
  fleet::Membership member_{.token = "ours", .stored = {kToken, "ours"}};
  state::AppState state_;
  quarantine::QuarantineVault vault_{folder_.path()};
  TestClock clock_;
  // Holds on to `clock_`, so it has to be declared after it.
  console::Effort effort_{clock_};
  std::stop_source stop_;
  std::unique_ptr<network_cutoff::NetworkCutoff> cutoff_;
  std::vector<std::string> launched_;
  // Unless a test says otherwise, a launch succeeds but leaves the scan state as it is.
  std::function<Result<>()> scan_ = [] { return Result<>(); };
};

// There is room for 200 orders. A place becomes free only when the order has its result, the
// console has heard that result, and the console no longer names the order.
TEST_F(ConsoleOrders, AreTakenOnceEachWhileThereIsRoomForTheirResults) {
  std::vector<std::string> many;
  for (int i = 0; i < 20'000; ++i) many.push_back(std::to_string(i));
  const std::vector<std::string> first(many.begin(), many.begin() + 200);
  EXPECT_EQ(take(many), first);
  EXPECT_THAT(take(many), IsEmpty()) << "none has its result";

  for (const char* id : {"3", "7"}) console::record_result(*store_, {id, true, "Yes."}).value();
  EXPECT_THAT(take({"a"}), IsEmpty()) << "the console has not heard it";
  acknowledge_results();
  EXPECT_THAT(take(many), IsEmpty()) << "it still names them";
  // Both 3 and 7 are heard, but only 3 is no longer named. That frees one place, and 200 is the
  // first order that was not taken yet.
  std::erase(many, "3");
  acknowledge_results();
  EXPECT_THAT(take(many), ElementsAre("200"));
  acknowledge_results();
  // 7 is named again and keeps its place, so there is none for `b`, and 7 itself is not new.
  EXPECT_THAT(take({"b", "b", "7"}), IsEmpty());
}

// Settled orders stay known so that a console that names them late does not get them done twice.
// Of 0 to 299 the last 200 are kept, which are 100 to 299.
TEST_F(ConsoleOrders, TheLatestAreKnownEvenWhenTheyAreSettled) {
  for (int i = 0; i < 300; ++i) {
    ASSERT_THAT(take({std::to_string(i)}), SizeIs(1));
    console::record_result(*store_, {std::to_string(i), true, "Yes."}).value();
    acknowledge_results();
  }
  EXPECT_THAT(take({"101", "299"}), IsEmpty());
  // The results are kept as well, although the console heard each of them: they are the answers if
  // an order is named again.
  for (const char* key : {"fleet_actions_taken", "fleet_action_results"})
    EXPECT_EQ(json::parse(store_->setting_or(key, ""))->as<Json::Array>()->size(), 200u) << key;
}

TEST_F(ConsoleOrders, WhoLeavesAndComesBackAnswersWhatIsNamedAgainAndDoesItOnce) {
  take({"heard", "unheard"});
  for (const char* id : {"heard", "unheard"}) {
    // In the second round this settles `heard`, whose result was recorded in the first. The result
    // of `unheard` is recorded after it and stays unsent.
    acknowledge_results();
    console::record_result(*store_, {id, true, id}).value();
  }
  fleet::end_membership(*store_, member_, "").value();
  store_->set_setting(kToken, "ours again").value();
  // Without this the following changes would still be bound to the old membership.
  member_.stored.value = "ours again";
  EXPECT_THAT(take({"another company's"}), SizeIs(1));
  // The new company gets nothing of the old one's results by itself. Only an order that it names
  // brings its own result back.
  EXPECT_THAT(details(), IsEmpty());
  EXPECT_THAT(take({"unheard"}), IsEmpty());
  EXPECT_THAT(details(), ElementsAre("done: unheard"));
  EXPECT_THAT(take({"heard"}), IsEmpty());
  // Sorted by when they were first taken, not by when they were named again.
  EXPECT_THAT(details(), ElementsAre("done: heard", "done: unheard"));
}

TEST_F(ConsoleOrders, OneThatCannotBeReadCostsThatOneAlone) {
  // An order may come as an object or as a list that starts with id, kind and reference. Each
  // entry spoils a different part: a missing id, a number where a text belongs, a bare text, an
  // empty list, an id of 201 characters.
  const Json answer =
      json::parse(R"([{"id": "1", "kind": "cutoff", "cutoff": {"by": "Tom"}}, {"kind": "checks"},
                                      {"id": "2", "kind": 3}, {"id": 3}, "checks",
                                      {"id": "4", "kind": "review", "ref": "row"},
                                      ["5", "review", "row", null, null], ["6", "scan", null, 7, null], [7], [],
                                      {"kind": "checks", "id": ")" +
                  std::string(201, 'x') + R"("}])")
          .value();
  std::vector<std::string> read;
  for (const ConsoleAction& order : console::read_actions(*answer.as<Json::Array>()))
    read.push_back(order.id + " " + order.kind + " " + order.ref.value_or("-"));
  // An order with a readable id is kept even if its kind is not, as with 2, whose kind becomes
  // empty. It can then still be answered. Those without a usable id are dropped.
  EXPECT_THAT(read, ElementsAre("1 cutoff -", "2  -", "4 review row", "5 review row", "6 scan -"));
}

TEST_F(ConsoleOrders, WhatTheProgramsEndCutShortIsAnsweredByTheNextStart) {
  take({"done", "cut short"});
  console::record_result(*store_, {"done", true, "Yes."}).value();
  // The second start must not add another answer to the one that the first gave.
  for (int start = 0; start < 2; ++start) {
    console::answer_cut_short(*store_).value();
    EXPECT_THAT(details(), ElementsAre("done: Yes.", "not done: Quelvane closed before it was finished."));
  }
  // What came after the report was built waits for the next.
  const auto sent = console::action_results(*store_).value();
  take({"newer"});
  console::record_result(*store_, {"newer", true, "Yes, too."}).value();
  // `sent` was read before `newer` had its result, so only the older two go.
  change([&](auto& settings) { return console::forget_sent_results(settings, sent); });
  EXPECT_THAT(details(), ElementsAre("done: Yes, too."));
}

TEST_F(ConsoleOrders, AScanWaitsForAnotherForHalfAnHour) {
  bool busy = true;
  scan_ = [&] { return busy ? Result<>(error::scan(kBusy)) : Result<>(); };
  // The first order still gets its scan at the thirtieth minute. For the second nothing ends the
  // other scan, so it gives up.
  clock_.in(30min, [&] { busy = false; });
  clock_.in(24h, [] {});
  carry_out({{.id = "1", .kind = "scan", .scan_type = "full"}});
  busy = true;
  carry_out({{.id = "2", .kind = "scan", .scan_type = "quick"}});
  EXPECT_THAT(details(), ElementsAre("done: Full Scan started on the laptop.",
                                     std::string("not done: ") + kWaitedTooLong));
}

TEST_F(ConsoleOrders, WhoStopsAScanGetsNoneFromTheConsoleAtOnce) {
  bool busy = true;
  scan_ = [&] { return busy ? Result<>(error::scan(kBusy)) : Result<>(); };
  const times::Time start = clock_.now();
  // The person cancels after 10 minutes, and from then on a launch would succeed.
  clock_.in(10min, [&] {
    end_scan(ScanStatus::Cancelled);
    busy = false;
  });
  clock_.in(24h, [] {});
  carry_out({{.id = "1", .kind = "scan", .scan_type = "full"}});
  // 10 minutes of waiting and at least 2 more of peace after the cancelled scan.
  EXPECT_GE(clock_.now() - start, 12min);
  EXPECT_THAT(details(), ElementsAre("done: Full Scan started on the laptop."));
}

TEST_F(ConsoleOrders, NothingIsDoneForACompanyThatWasLeftMeanwhile) {
  scan_ = [] { return Result<>(error::scan(kBusy)); };
  // The token changes while the first order waits, so the wait has to look at the membership again
  // and again.
  clock_.in(10min, [&] { store_->set_setting(kToken, "another company's").value(); });
  clock_.in(24h, [] {});
  carry_out({{.id = "1", .kind = "scan", .scan_type = "full"}, {.id = "2", .kind = "checks"}});
  // One try a second for the 10 minutes until the token changed. Afterwards neither order is
  // tried, yet both are answered.
  EXPECT_EQ(launched_.size(), 600u);
  const std::string left = "not done: Not done: the laptop had left the organisation by then.";
  EXPECT_THAT(details(), ElementsAre(left, left));
}

TEST_F(ConsoleOrders, QuittingIsNoAnswer) {
  scan_ = [] { return Result<>(error::scan(kBusy)); };
  // Stops in the middle of the first order's wait.
  clock_.in(10min, [&] { stop_.request_stop(); });
  carry_out({{.id = "1", .kind = "scan", .scan_type = "full"}, {.id = "2", .kind = "checks"}});
  EXPECT_THAT(details(), IsEmpty());
  // Both orders were taken and have no result, so the next start answers them, also the second,
  // which never began.
  console::answer_cut_short(*store_).value();
  EXPECT_EQ(details().size(), 2u);
}

TEST_F(ConsoleOrders, NoOrderBeginsBeforeTheLastOneHasItsAnswer) {
  // The store refuses the first order's result for an hour, since that contains these words. The
  // scan itself has started by then.
  file()
      .run(
          "CREATE TRIGGER full BEFORE INSERT ON settings WHEN NEW.value LIKE '%Scan started%' "
          "BEGIN SELECT RAISE(ABORT, 'full'); END")
      .value();
  clock_.in(1h, [&] {
    // After an hour of failed writes the second scan still has not begun. Once the trigger is
    // gone, the result is stored and the next order follows.
    EXPECT_THAT(launched_, ElementsAre("full"));
    file().run("DROP TRIGGER full").value();
  });
  clock_.in(24h, [] {});
  carry_out(
      {{.id = "1", .kind = "scan", .scan_type = "full"}, {.id = "2", .kind = "scan", .scan_type = "quick"}});
  EXPECT_THAT(launched_, ElementsAre("full", "quick"));
  EXPECT_EQ(details().size(), 2u);
}

// Each case plays how the check of the file ended, and the order reads the outcome from the scan
// state and the finding. A completed scan that neither found the file nor closed its finding has
// not settled anything, so it counts as unfinished.
TEST_F(ConsoleOrders, OnlyWhatACheckClosedIsNoLongerFlagged) {
  const types::ThreatInfo found = find_file("tool.bat");
  const std::string ref = console::file_ref(found.name, found.path);
  const std::string not_quarantined = "not done: Not quarantined: ";
  struct Case {
    std::function<void()> check;
    std::string answer;
  };
  // Closes the finding in the store, as "allowed" for the person's decision or "cleared" for the
  // check's.
  const auto close = [&](const char* as) { store_->close_findings({found.path}, as).value(); };
  for (const auto& [check, answer] : std::initializer_list<Case>{
           // Cancelled, or the file could not be read, or the cloud not asked.
           {[&] { end_scan(ScanStatus::Cancelled); }, not_quarantined + "the check did not finish."},
           {[&] { end_scan(ScanStatus::Completed); }, not_quarantined + "the check did not finish."},
           {[&] { end_scan(ScanStatus::Completed), close("allowed"); },
            not_quarantined + "someone at the laptop marked it safe."},
           {[&] { end_scan(ScanStatus::Completed), close("cleared"); },
            "not done: Checked again: it is no longer flagged, so it was not quarantined."},
           {[&] { end_scan(ScanStatus::Completed, {found}, true); },
            "done: Checked again and quarantined: it is now known to be harmful."},
       }) {
    // Opens the finding again, which the case before may have closed.
    store_->insert_threat(found, "scan:quick", "reported").value();
    scan_ = [&] { return check(), Result<>(); };
    // The answer serves as the id, for an id that was used before would be no new order.
    carry_out({{.id = answer, .kind = "quarantine", .ref = ref}});
    EXPECT_EQ(details().back(), answer);
  }
}

// The check confirms the finding but does not quarantine it. The answer must then give the reason,
// which here is where the file lies.
TEST_F(ConsoleOrders, AFileOfTheSystemStaysWhereItIs) {
  const types::ThreatInfo found = {
      "1", "Evil", "/usr/bin/env", "high", "malware", times::rfc3339(times::now()), "malicious"};
  store_->insert_threat(found, "scan:full", "reported").value();
  scan_ = [&] { return end_scan(ScanStatus::Completed, {found}), Result<>(); };
  carry_out({{.id = "1", .kind = "quarantine", .ref = console::file_ref(found.name, found.path)}});
  EXPECT_THAT(details(), ElementsAre("not done: Not quarantined: System files are never quarantined."));
}

// The console knows the alert by `review_key(id)`. The order has to find the alert by that key and
// mark it under its full id.
TEST_F(ConsoleOrders, AnAlertIsReviewedUnderTheNameThatTheConsoleHasForIt) {
  const std::string id(60, 'a');
  const types::ThreatInfo alert = {id,           "Files change fast",          "/a", "high",
                                   "Ransomware", times::rfc3339(times::now()), ""};
  store_->insert_threat(alert, std::nullopt, "alerted").value();
  carry_out({{.id = "1", .kind = "review", .ref = db::review_key(id)}});
  EXPECT_THAT(details(), ElementsAre("done: Marked reviewed on the laptop."));
  EXPECT_TRUE(store_->reviewed_ids()->contains(id));
}

// The launch leaves a scan running, and 100 ms later the state shows the end of another run. Taken
// as the answer, that would read "the check did not finish". The order launches its check again
// instead, and the second one ends with the file in quarantine.
TEST_F(ConsoleOrders, AnotherScanInBetweenIsNoAnswer) {
  const types::ThreatInfo found = find_file("tool.bat");
  scan_ = [&] {
    end_scan(ScanStatus::Scanning);
    // The check ended, and before anybody could look another scan began.
    if (launched_.size() == 1) clock_.in(100ms, [&] { end_scan(ScanStatus::Completed); });
    else end_scan(ScanStatus::Completed, {found}, true);
    return Result<>();
  };
  clock_.in(24h, [] {});
  carry_out({{.id = "1", .kind = "quarantine", .ref = console::file_ref(found.name, found.path)}});
  EXPECT_THAT(details(), ElementsAre("done: Checked again and quarantined: it is now known to be harmful."));
}

/// Takes every rule.
struct WillingFilter : platform::PacketFilter {
  Result<std::vector<std::string>> installed_keys() override { return std::vector<std::string>(); }
  Result<std::vector<std::string>> install(const std::vector<platform::Rule>&, const std::string&) override {
    return std::vector<std::string>{"key"};
  }
  Result<> remove_all() override { return {}; }
};

TEST_F(ConsoleOrders, ThePersonHearsOfACutoffAndItsEnd) {
  cutoff_ = std::make_unique<network_cutoff::NetworkCutoff>(
      network_cutoff::NetworkCutoff::Surroundings{.folder = folder_.path() / "cutoff",
                                                  .filter = std::make_unique<WillingFilter>(),
                                                  .set_pins = [](const auto&) {}});
  // The only release code here that is accepted: two base64 texts, of 8 and 32 bytes, and a count.
  const network_cutoff::Details details = {
      .release = {base64::encode("8 bytes!"), base64::encode(std::string(32, 'h')), 10'000}};
  // In turn: a release with nothing to release, a cutoff without details, one whose release code
  // is empty, and one that is complete. Only the last may cut the computer off.
  carry_out({{.id = "1", .kind = "release"},
             {.id = "2", .kind = "cutoff"},
             {.id = "3", .kind = "cutoff", .cutoff = network_cutoff::Details()},
             {.id = "4", .kind = "cutoff", .cutoff = details}});
  EXPECT_EQ(cutoff_->state()->order.action, "4");
  // Set between cutoff and release, so the person reads "Your company" in the first message and
  // the name in the second.
  store_->set_setting("fleet_org_name", "Acme").value();
  carry_out({{.id = "5", .kind = "release"}});
  EXPECT_FALSE(cutoff_->state());
  // `this->` is needed because the local `details` hides the method.
  EXPECT_THAT(this->details(),
              ElementsAre("done: It was not cut off.",
                          "not done: Not cut off: the console sent no release code with it.",
                          "not done: Not cut off: the console's release code is not one this version of "
                          "Quelvane can check.",
                          "done: Cut off from the network. Only Quelvane can reach the console.",
                          "done: Network given back."));
  std::vector<std::string> told;
  for (const auto& change : fleet::console_changes(*store_).value()) told.push_back(change.text);
  // Only the two orders that changed something are told. The three before them leave no message.
  EXPECT_THAT(told, ElementsAre("Your company cut this computer off the network.",
                                "Acme gave this computer its network back."));
}

}  // namespace

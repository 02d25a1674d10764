#include "console/carrying_out.h"

#include <algorithm>

#include "base/logging.h"
#include "base/text.h"
#include "console/file_ref.h"
#include "db/findings.h"
#include "engine/path_rules.h"
#include "fleet/console_changes.h"
#include "quarantine/quarantine.h"
#include "scans/scans.h"

namespace console {

namespace {

using namespace std::chrono_literals;
using db::FindingState;

constexpr std::chrono::seconds kLongestWaitForScans = 30min;
constexpr std::chrono::seconds kLongestCheck = 10min;
constexpr std::chrono::seconds kAfterStop = 2min;
/// A large file that goes into quarantine shall not hold up the next.
constexpr std::chrono::nanoseconds kMostCounted = 100ms;
constexpr std::string_view kScanWasRunning =
    "A scan on the laptop was still running, so this was not done. Ask again later.";
constexpr std::string_view kNobodyCanCutOff =
    "Not done: only Quelvane's background service can cut this laptop off the network, and it is not running "
    "here.";

AppError not_done(std::string_view why) { return error::config(std::string(why)); }

/// The orders of one answer. Each gives the sentence for the console, also as an error when it was not done.
class Orders {
 public:
  Orders(const fleet::Membership& membership, const Hands& with, const std::stop_token& stop)
      : membership_(membership), with_(with), stop_(stop) {}

  Result<std::string> carry_out(const ConsoleAction& order) {
    TRY(pause(with_.effort.rest()));
    if (order.kind == "scan") return scan(order.scan_type.value_or(""));
    if (order.kind == "quarantine") return quarantine(order.ref);
    if (order.kind == "review") return review(order.ref);
    if (order.kind == "checks") return check_anew();
    if (order.kind == "cutoff") return cut_off(order);
    if (order.kind == "release") return release();
    if (order.kind == "fix") return change_setting(order.ref);
    return not_done("This version of Quelvane does not know how to do that.");
  }

  /// Also after the membership: the console may ask again once this computer has come back. False when the
  /// program ends before it could be kept.
  bool keep(const ActionResult& result) {
    for (;;) {
      const Result<> kept = record_result(with_.store, result);
      if (kept.ok()) return true;
      logging::warn("The result of a console action was not kept: {}", kept.error().display());
      // What can't be answered is better not begun, so the next orders wait, too.
      if (!with_.clock.wait(stop_, 1min)) return false;
    }
  }

 private:
  /// Fails when the program ends, or this computer has left the company meanwhile.
  Result<> pause(std::chrono::nanoseconds longest) {
    if (!with_.clock.wait(stop_, longest)) return not_done("The program ends.");
    if (!TRY(fleet::still_stands(with_.store, membership_)))
      return not_done("Not done: the laptop had left the organisation by then.");
    return {};
  }

  Result<std::string> scan(const std::string& type) {
    if (type != "full" && type != "quick") {
      return not_done("Only a Quick Scan or a Full Scan can be asked for.");
    }
    TRY(launch(type));
    return std::string(type == "full" ? "Full Scan" : "Quick Scan") + " started on the laptop.";
  }

  /// As soon as no other scan runs.
  Result<> launch(const std::string& type, const std::optional<std::vector<std::string>>& paths = {}) {
    for (auto waited = 0s;; waited += 1s) {
      const Result<> launched = with_.launch_scan(type, paths);
      if (launched.ok() || !scans::was_busy(launched.error())) return launched;
      if (waited > kLongestWaitForScans) return not_done(kScanWasRunning);
      TRY(pause(1s));
      // Who stopped the scan may want one of their own, or none for now.
      if (paths || with_.state.scan.lock_anyway()->status != state::ScanStatus::Cancelled) continue;
      TRY(pause(kAfterStop));
      waited += kAfterStop;
    }
  }

  Result<std::string> quarantine(const std::optional<std::string>& ref) {
    if (!ref) return not_done("No file was named.");
    const auto finding = TRY(find(*ref));
    if (!finding) return not_done("This laptop has no such file among its detections.");
    if (finding->state != FindingState::NeedsAction) return why_not_quarantined(finding->state);
    return check_and_quarantine(finding->entry);
  }

  /// The console names a file without regard to letter case, so two may share a reference: then the one that
  /// still needs action is meant.
  Result<std::optional<db::Finding>> find(const std::string& ref) {
    std::optional<db::Finding> found;
    const auto is_meant = [&](const db::ThreatLogEntry& row) { return file_ref(row.name, row.path) == ref; };
    for (db::Finding& finding : TRY(with_.store.findings(is_meant))) {
      const bool needs_action = finding.state == FindingState::NeedsAction;
      if (found && !needs_action) continue;
      found = std::move(finding);
      if (needs_action) break;
    }
    return found;
  }

  static Result<std::string> why_not_quarantined(FindingState state) {
    switch (state) {
      case FindingState::Quarantined: return std::string("It was already quarantined.");
      case FindingState::MarkedSafe:
        return not_done("Not quarantined: someone at the laptop marked it safe.");
      case FindingState::Restored:
        return not_done("Not quarantined: someone at the laptop restored it from quarantine.");
      case FindingState::Cleared: return not_done("Not quarantined: it was found clean when checked again.");
      case FindingState::NeedsAction: return not_done("Not quarantined: the check did not finish.");
      case FindingState::Gone:
      case FindingState::BlockedByWindows: break;
    }
    return not_done("Not quarantined: the file is no longer there.");
  }

  Result<std::string> check_and_quarantine(const db::ThreatLogEntry& entry) {
    const auto reported = TRY(check(entry.path));
    if (!reported) return why_nothing_was_found(entry);
    if (reported->quarantined) {
      return std::string("Checked again and quarantined: it is now known to be harmful.");
    }
    // No scan offers them for a decision, so quarantine_reported() would ask for another scan.
    if (engine::is_operating_system_path(entry.path))
      return not_done("Not quarantined: System files are never quarantined.");
    const auto item = quarantine::quarantine_reported(reported->id, with_.state, with_.store, with_.vault);
    if (!item.ok()) return not_done("Not quarantined: " + item.error().for_person());
    return std::string("Checked again and quarantined. It can be restored from Quarantine on the laptop.");
  }

  struct Reported {
    std::string id;
    bool quarantined = false;
  };
  /// Nothing when the check reported nothing, for whatever reason. All files that wait are checked with it,
  /// as before a person's own decision: only what the latest scan found can be decided on.
  Result<std::optional<Reported>> check(const std::string& path) {
    std::vector<std::string> paths = {path};
    for (db::ThreatLogEntry& waiting : TRY(with_.store.unresolved_findings())) {
      if (waiting.path != path) paths.push_back(std::move(waiting.path));
    }
    TRY(launch("recheck", paths));
    const std::stop_source run = TRY(with_.state.scan.lock())->run;
    for (auto waited = 0ms;; waited += 200ms) {
      {
        const auto scan = TRY(with_.state.scan.lock());
        // Another one began before we could look at ours.
        if (scan->run != run) break;
        if (!scan->is_under_way()) {
          const auto found = std::ranges::find(scan->threats, path, &types::ThreatInfo::path);
          if (found == scan->threats.end()) return std::optional<Reported>();
          return std::optional<Reported>({found->id, scan->quarantined_ids.contains(found->id)});
        }
      }
      if (waited > kLongestCheck) return not_done(kScanWasRunning);
      TRY(pause(200ms));
    }
    return check(path);
  }

  /// A check that was stopped, or could not read the file or ask the cloud, finds nothing either.
  Result<std::string> why_nothing_was_found(const db::ThreatLogEntry& entry) {
    const auto findings = TRY(with_.store.findings());
    const auto now =
        std::ranges::find(findings, entry.path, [](const auto& each) { return each.entry.path; });
    if (now == findings.end() || now->state == FindingState::Cleared) {
      return not_done("Checked again: it is no longer flagged, so it was not quarantined.");
    }
    return why_not_quarantined(now->state);
  }

  Result<std::string> review(const std::optional<std::string>& ref) {
    constexpr uint32_t kNewest = 10'000;
    if (!ref) return not_done("Nothing was named to review.");
    const auto rows = TRY(with_.store.threat_log_rows(db::ThreatFilter::Everything, kNewest));
    const auto row = std::ranges::find_if(
        rows, [&](const auto& each) { return each.id == *ref || db::review_key(each.id) == *ref; });
    std::string id;
    if (row != rows.end()) {
      id = row->id;
    } else {
      const auto finding = TRY(find(*ref));
      if (!finding) return not_done("This laptop no longer has that detection.");
      id = finding->entry.id;
    }
    const bool marked = TRY(with_.store.mark_reviewed(id));
    return std::string(marked ? "Marked reviewed on the laptop."
                              : "Nothing on the laptop needed reviewing for it.");
  }

  Result<std::string> check_anew() {
    with_.forget_checks();
    return std::string("Its security checks run again with this report.");
  }

  Result<std::string> cut_off(const ConsoleAction& order) {
    if (with_.cutoff == nullptr) return not_done(kNobodyCanCutOff);
    if (!order.cutoff) return not_done("Not cut off: the console sent no release code with it.");
    const auto wanted = TRY(network_cutoff::Order::from_console(order.id, *order.cutoff));
    std::string done = TRY(with_.cutoff->cut_off(wanted, with_.clock.now()));
    tell_person("cut this computer off the network.");
    return done;
  }

  Result<std::string> release() {
    if (with_.cutoff == nullptr) return not_done(kNobodyCanCutOff);
    const bool was_cut_off = with_.cutoff->state().has_value();
    std::string done = TRY(with_.cutoff->release("console", with_.clock.now()));
    if (was_cut_off) tell_person("gave this computer its network back.");
    return done;
  }

  void tell_person(std::string_view what_the_company_did) {
    const Result<> told = fleet::record_console_change(with_.store, what_the_company_did);
    if (!told.ok()) logging::warn("A change from the console was not noted: {}", told.error().display());
  }

  static Result<std::string> change_setting(const std::optional<std::string>& ref) {
    if (!ref) return not_done("No setting was named.");
    return not_done(
        "Settings are changed from the console on Windows laptops only. On a Mac it is changed in the "
        "computer's own settings.");
  }

  const fleet::Membership& membership_;
  const Hands& with_;
  const std::stop_token& stop_;
};

}  // namespace

void carry_out(const std::vector<ConsoleAction>& orders, const fleet::Membership& membership,
               const Hands& hands, const std::stop_token& stop) {
  Orders batch(membership, hands, stop);
  for (const ConsoleAction& order : orders) {
    const Effort::Counted counted(hands.effort, kMostCounted);
    const Result<std::string> done = batch.carry_out(order);
    // What the program's end cut short has no result yet: the next start answers it.
    if (!done.ok() && stop.stop_requested()) return;
    const std::string detail = done.ok() ? *done : done.error().for_person();
    logging::warn("console action {} ({}): {}: {}", order.id, text::first_characters(order.kind, 40),
                  done.ok() ? "done" : "not done", detail);
    if (!batch.keep({.id = order.id, .ok = done.ok(), .detail = detail})) return;
  }
}

}  // namespace console

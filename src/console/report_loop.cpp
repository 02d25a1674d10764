#include "console/report_loop.h"

#include <algorithm>

#include "base/logging.h"
#include "base/text.h"
#include "console/acknowledgement.h"
#include "fleet/lengths.h"
#include "fleet/settings.h"

namespace console {

namespace {

using namespace std::chrono_literals;
using std::chrono::seconds;
namespace settings = fleet::settings;

constexpr seconds kFirstWait = 20s;
/// After a report that failed, or that was not due.
constexpr seconds kLookAgain = 5min;

class Reporter {
 public:
  explicit Reporter(const Reporting& with) : with_(with) {}

  /// Reports where there is somebody to report to, and gives the wait until the next time.
  seconds report() {
    if (with_.link.delegated()) return kLookAgain;
    const auto membership = fleet::find_membership(with_.store);
    if (!membership.ok() || !membership->token || !answer_earlier_orders()) return kLookAgain;
    last_began_ = with_.clock.now();
    const FleetReport report = with_.build_report();
    // Who left while it was built reports no more.
    if (!fleet::still_stands(with_.store, *membership).value_or(false)) return kLookAgain;
    const Effort::Counted counted(with_.effort);
    const auto said = fleet::send_report<ReportAck>(with_.client, *membership->token, report);
    if (const auto* ack = std::get_if<ReportAck>(&said)) return acknowledged(*membership, report, *ack);
    note_failure(*membership, std::get<fleet::FleetCallError>(said));
    return kLookAgain;
  }

  /// An alert is told soon, but many of them don't become many reports.
  std::chrono::nanoseconds pause_after_alert() const {
    constexpr std::chrono::nanoseconds kShortest = 5s;
    constexpr std::chrono::nanoseconds kBetweenReports = 60s;
    if (!last_began_) return kShortest;
    return std::clamp(*last_began_ + kBetweenReports - with_.clock.now(), kShortest, kBetweenReports);
  }

  /// What became of orders is told at once. A console that has new ones in each answer hears of the next only
  /// some seconds later.
  std::chrono::nanoseconds pause_after_orders() {
    constexpr std::chrono::nanoseconds kBetweenReports = 15s;
    const times::Time now = with_.clock.now();
    std::chrono::nanoseconds pause = with_.effort.rest();
    if (last_for_orders_)
      pause = std::max(pause, std::min(*last_for_orders_ + kBetweenReports - now, kBetweenReports));
    last_for_orders_ = now + pause;
    return pause;
  }
  /// For a report that was asked for on this computer: so are the results of the orders that it brings.
  void begin_anew_with_orders() { last_for_orders_.reset(); }

 private:
  /// False while that can't be done: then no new order may come, either.
  bool answer_earlier_orders() {
    if (!earlier_answered_) earlier_answered_ = answer_cut_short(with_.store).ok();
    return earlier_answered_;
  }

  seconds acknowledged(const fleet::Membership& membership, const FleetReport& report, const ReportAck& ack) {
    const times::Time now = with_.clock.now();
    const std::string organization = text::cut(ack.organization.name, fleet::kLongestName);
    const auto member_since = text::cut(ack.member_since, fleet::kLongestName);
    const std::vector<ConsoleAction> named = read_actions(ack.actions);
    std::vector<ConsoleAction> orders;
    const auto kept =
        with_.store.change_settings(membership.stored, [&](db::SettingsInHand& in_hand) -> Result<> {
          TRY(in_hand.set(settings::kLastReportAt, times::rfc3339(now)));
          TRY(in_hand.set(settings::kOrganization, organization));
          TRY(in_hand.set(settings::kOwn, ack.organization.own ? "true" : ""));
          TRY(in_hand.set(settings::kLastError, ""));
          if (member_since) TRY(in_hand.set(settings::kMemberSince, *member_since));
          TRY(in_hand.set_console_waiting(ack.alerts_waiting.value_or(AlertsWaiting{}).refs));
          TRY(settle(in_hand, report, now));
          TRY(forget_sent_results(in_hand, report.action_results));
          orders = TRY(take_new_actions(in_hand, named));
          return {};
        });
    if (!kept.ok()) {
      logging::warn("What the fleet console answered was not kept: {}", kept.error().display());
      return kLookAgain;
    }
    if (*kept && has_more_to_tell(report)) with_.signal.orders_answered.raise();
    if (*kept && !orders.empty()) with_.carry_out(std::move(orders), membership);
    return seconds(std::clamp<uint64_t>(ack.report_interval_seconds, 60, 3600));
  }

  /// Orders may have been answered before this computer left and came back, or be more than a report can
  /// tell.
  bool has_more_to_tell(const FleetReport& told) const {
    return std::ranges::any_of(action_results(with_.store).value_or({}), [&](const ActionResult& result) {
      return std::ranges::find(told.action_results, result.id, &ActionResult::id) ==
             told.action_results.end();
    });
  }

  void note_failure(const fleet::Membership& membership, const fleet::FleetCallError& failure) {
    using Kind = fleet::FleetCallError::Kind;
    if (failure.kind == Kind::Stopped) return;
    if (failure.kind == Kind::Gone) {
      const auto ended = fleet::end_membership(with_.store, membership,
                                               "This laptop was removed from the organisation, or left it.");
      if (!ended.ok()) logging::warn("The ended membership is still kept: {}", ended.error().display());
      else if (*ended) logging::warn("Fleet console no longer knows this laptop; stopping reports");
      return;
    }
    logging::warn("Fleet report failed: {}", failure.message);
    with_.store
        .change_settings({{settings::kLastError, "Last report failed: " + failure.message}},
                         membership.stored)
        .ignore();
  }

  const Reporting& with_;
  /// Whether the orders of earlier runs have their answers.
  bool earlier_answered_ = false;
  std::optional<times::Time> last_began_;
  std::optional<times::Time> last_for_orders_;
};

}  // namespace

void keep_reporting(const Reporting& with, const std::stop_token& stop) {
  Reporter reporter(with);
  WakeUp& asked_for = with.signal.report_now;
  WakeUp& orders = with.signal.orders_answered;
  WakeUp& alert = with.store.alert_signal();
  std::chrono::nanoseconds pause = kFirstWait;
  while (Woken woken = with.clock.wait(stop, pause, {&asked_for, &orders, &alert})) {
    // What is more urgent ends these waits, too.
    if (woken.by == &alert)
      woken = with.clock.wait(stop, reporter.pause_after_alert(), {&asked_for, &orders});
    if (woken.by == &orders) woken = with.clock.wait(stop, reporter.pause_after_orders(), {&asked_for});
    if (!woken) return;
    if (woken.by == &asked_for) reporter.begin_anew_with_orders();
    pause = reporter.report();
    pause = std::max(pause, with.effort.rest());
  }
}

}  // namespace console

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "db/database.h"
#include "network_cutoff/company_records.h"

/// What the company's console orders this computer to do, and what it hears of it.
namespace console {

/// One order, as it comes with the answer to a report.
struct ConsoleAction {
  std::string id;
  std::string kind;
  /// What it is about: a file, a detection or a setting.
  std::optional<std::string> ref;
  std::optional<std::string> scan_type;
  std::optional<network_cutoff::Details> cutoff;

  static constexpr auto fields = record::fields(
      record::field("id", &ConsoleAction::id), record::field("kind", &ConsoleAction::kind),
      record::field("ref", &ConsoleAction::ref), record::field("scan_type", &ConsoleAction::scan_type),
      record::field("cutoff", &ConsoleAction::cutoff));
};

/// What became of an order.
struct ActionResult {
  /// The order's.
  std::string id;
  bool ok = false;
  /// A whole sentence for the person at the console.
  std::string detail;

  static constexpr auto fields =
      record::fields(record::field("id", &ActionResult::id), record::field("ok", &ActionResult::ok),
                     record::field("detail", &ActionResult::detail));
};

/// The orders of an answer, each read by itself. Of one that can't be read only its id and kind remain, so
/// that the console hears why it was not done; without an id nobody could tell it, and the log does.
std::vector<ConsoleAction> read_actions(const std::vector<Json>& actions);

// Each order is carried out once and answered, whenever the program dies, and also when this computer leaves
// the company and comes back. It is written down before it begins, and stays so with its result until the
// console has heard that and names the order no more.

/// Takes the orders that were never taken before, as many as there is room for: the console names the others
/// again. They may begin once the change stands, which must be tied to the membership.
Result<std::vector<ConsoleAction>> take_new_actions(db::SettingsInHand& settings,
                                                    const std::vector<ConsoleAction>& actions);
Result<> record_result(db::Database& store, const ActionResult& result);
/// Answers the orders that the program's end cut short. Only before this run takes any.
Result<> answer_cut_short(db::Database& store);

/// What the membership's console waits to hear, oldest first. Fails only when the store does.
Result<std::vector<ActionResult>> action_results(db::Database& store);
/// After the console acknowledged a report that carried them.
Result<> forget_sent_results(db::SettingsInHand& settings, const std::vector<ActionResult>& sent);

}  // namespace console

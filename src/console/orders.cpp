/*
 * Keeps the books on the console's orders in three stored lists: the ids taken, the results, and
 * the ids whose results are awaited. read_actions parses an answer, take_new_actions writes down
 * what is new, and record_result adds each outcome. action_results picks the awaited ones for a
 * report, and forget_sent_results stops awaiting them once they were heard. Only then may
 * take_new_actions drop an id and its result, to make room.
 */
#include "console/orders.h"

#include <algorithm>
#include <unordered_set>

#include "base/keep_last.h"
#include "base/logging.h"
#include "fleet/settings.h"

namespace console {

using fleet::settings::kActionResults;
using fleet::settings::kActionsAwaited;
using fleet::settings::kActionsTaken;

namespace {

/// So many orders are known at a time, and so many results are told at once.
constexpr std::size_t kMost = 200;

using Ids = std::unordered_set<std::string>;

Ids as_set(const std::vector<std::string>& ids) { return {ids.begin(), ids.end()}; }
Ids ids_of(const auto& entries) {
  Ids ids;
  for (const auto& entry : entries) ids.insert(entry.id);
  return ids;
}
/// All entries but those whose id is not among these.
void keep_only(std::vector<ActionResult>& results, const Ids& ids) {
  std::erase_if(results, [&](const ActionResult& result) { return !ids.contains(result.id); });
}

}  // namespace

// Results nobody awaits stay stored but are not told. Of more than 200 the first go now; the
// others follow once those are no longer awaited.
Result<std::vector<ActionResult>> action_results(db::Database& store) {
  auto results = TRY(store.get_list<ActionResult>(kActionResults));
  keep_only(results, as_set(TRY(store.get_list<std::string>(kActionsAwaited))));
  if (results.size() > kMost) results.resize(kMost);
  return results;
}

std::vector<ConsoleAction> read_actions(const std::vector<Json>& actions) {
  constexpr std::size_t kLongestId = 200;
  std::vector<ConsoleAction> orders;
  /// Of the first: there may be thousands.
  std::string trouble;
  const auto note = [&](const std::string& what) {
    if (trouble.empty()) trouble = what;
  };
  for (const Json& json : actions) {
    const auto* values = json.as<Json::Array>();
    // An order may also come as an array, with its id and kind in the first two places: ["a1",
    // "x"] gives id "a1" and kind "x". What is missing or not a string becomes empty.
    const auto text_of = [&](std::string_view member, std::size_t place) {
      const Json* found = json.find(member);
      if (values != nullptr && place < values->size()) found = &(*values)[place];
      const auto* text = found == nullptr ? nullptr : found->as<std::string>();
      return text == nullptr ? "" : *text;
    };
    auto order = record::from_json<ConsoleAction>(json);
    if (!order.ok()) {
      // The rest may hold a secret.
      note(record::place_of(order.error()));
      order = ConsoleAction{.id = text_of("id", 0), .kind = text_of("kind", 1)};
    }
    if (order->id.empty() || order->id.size() > kLongestId) note("no id, or one that is too long");
    else orders.push_back(std::move(*order));
  }
  if (!trouble.empty()) logging::warn("A console action can't be read: {}", trouble);
  return orders;
}

Result<std::vector<ConsoleAction>> take_new_actions(db::SettingsInHand& settings,
                                                    const std::vector<ConsoleAction>& actions) {
  std::vector<ConsoleAction> taken_now;
  if (actions.empty()) return taken_now;
  auto taken = TRY(settings.get_list<std::string>(kActionsTaken));
  auto results = TRY(settings.get_list<ActionResult>(kActionResults));
  auto awaited = as_set(TRY(settings.get_list<std::string>(kActionsAwaited)));
  Ids known = as_set(taken);
  // A known order that is named again has not been heard of yet, so its result is to be told
  // again. This comes before can_go is used, or its id could be dropped and the order carried out
  // twice.
  for (const ConsoleAction& action : actions) {
    if (known.contains(action.id)) awaited.insert(action.id);
  }

  // What is answered, and awaited no more, makes room for others: the oldest first.
  const auto can_go = [&, answered = ids_of(results)](const std::string& id) {
    return answered.contains(id) && !awaited.contains(id);
  };
  // Moves the ids that can go to the front, where keep_last drops them first, and counts the rest.
  // With 200 taken and 30 that can go, 170 are needed and 30 new orders fit.
  const std::size_t needed = std::ranges::stable_partition(taken, can_go).size();
  for (const ConsoleAction& action : actions) {
    if (needed + taken_now.size() >= kMost) break;
    // Also skips an id that comes twice in the same answer.
    if (!known.insert(action.id).second) continue;
    taken.push_back(action.id);
    awaited.insert(action.id);
    taken_now.push_back(action);
  }
  // If more than 200 are still needed, no new order was taken and the limit rises to their number,
  // so that none of them is forgotten.
  keep_last(taken, std::max(kMost, needed));

  // Results and awaited ids follow the ids taken: what is dropped there leaves the other two lists
  // as well.
  known = as_set(taken);
  keep_only(results, known);
  std::erase_if(awaited, [&](const std::string& id) { return !known.contains(id); });
  TRY(settings.set(kActionsTaken, record::write(taken)));
  TRY(settings.set(kActionResults, record::write(results)));
  TRY(settings.set(kActionsAwaited, record::write(std::vector(awaited.begin(), awaited.end()))));
  return taken_now;
}

// Replaces an earlier result of the same order, so there is one for each id, and the newest stands
// last.
Result<> record_result(db::Database& store, const ActionResult& result) {
  return store.change_list<ActionResult>(kActionResults, [&](std::vector<ActionResult>& results) {
    std::erase_if(results, [&](const ActionResult& earlier) { return earlier.id == result.id; });
    results.push_back(result);
  });
}

Result<> answer_cut_short(db::Database& store) {
  const auto taken = TRY(store.get_list<std::string>(kActionsTaken));
  if (taken.empty()) return {};
  return store.change_list<ActionResult>(kActionResults, [&](std::vector<ActionResult>& results) {
    const Ids answered = ids_of(results);
    // A taken id without a result was begun or still waiting when the program ended. Its answer
    // keeps ok at false.
    for (const std::string& id : taken) {
      if (answered.contains(id)) continue;
      results.push_back({.id = id, .detail = "Quelvane closed before it was finished."});
    }
  });
}

// The results themselves stay stored: if the console names the order again, take_new_actions
// awaits it anew and the same result is sent.
Result<> forget_sent_results(db::SettingsInHand& settings, const std::vector<ActionResult>& sent) {
  if (sent.empty()) return {};
  return settings.change_list<std::string>(kActionsAwaited, [&](std::vector<std::string>& awaited) {
    std::erase_if(awaited, [ids = ids_of(sent)](const std::string& id) { return ids.contains(id); });
  });
}

}  // namespace console

#include "console/orders.h"

#include <algorithm>
#include <unordered_set>

#include "base/keep_last.h"
#include "base/logging.h"
#include "fleet/forget_sent.h"
#include "fleet/settings.h"

namespace console {

using fleet::settings::kActionResults;
using fleet::settings::kActionsTaken;
using fleet::settings::kActionsUnanswered;

Result<std::vector<ActionResult>> action_results(db::Database& store) {
  return store.get_list<ActionResult>(kActionResults);
}

std::vector<ConsoleAction> read_actions(const std::vector<Json>& actions) {
  std::vector<ConsoleAction> orders;
  for (const Json& json : actions) {
    auto order = record::from_json<ConsoleAction>(json);
    if (order.ok()) {
      orders.push_back(std::move(*order));
      continue;
    }
    // The rest may hold a secret.
    logging::warn("A console action can't be read: {}", record::place_of(order.error()));
    const auto text_of = [&](std::string_view member) {
      const Json* found = json.find(member);
      const auto* text = found == nullptr ? nullptr : found->as<std::string>();
      return text == nullptr ? "" : *text;
    };
    if (std::string id = text_of("id"); !id.empty())
      orders.push_back({.id = std::move(id), .kind = text_of("kind")});
  }
  return orders;
}

Result<std::vector<ConsoleAction>> take_new_actions(db::SettingsInHand& settings,
                                                    const std::vector<ConsoleAction>& actions) {
  constexpr std::size_t kMostTaken = 200;
  std::vector<ConsoleAction> taken_now;
  TRY(settings.change_list<std::string>(kActionsTaken, [&](std::vector<std::string>& taken) {
    std::unordered_set<std::string> known(taken.begin(), taken.end());
    std::unordered_set<std::string> latest;
    for (const ConsoleAction& action : actions) {
      if (known.insert(action.id).second) taken_now.push_back(action);
      latest.insert(action.id);
    }
    // The console may repeat any of these once more, so they come last and all of them stay.
    std::erase_if(taken, [&](const std::string& id) { return latest.contains(id); });
    taken.insert(taken.end(), latest.begin(), latest.end());
    const std::size_t most = std::max(kMostTaken, latest.size());
    keep_last(taken, most);
  }));
  if (taken_now.empty()) return taken_now;
  TRY(settings.change_list<std::string>(kActionsUnanswered, [&](std::vector<std::string>& unanswered) {
    for (const ConsoleAction& action : taken_now) unanswered.push_back(action.id);
  }));
  return taken_now;
}

Result<> record_result(db::SettingsInHand& settings, const ActionResult& result) {
  TRY(settings.change_list<std::string>(
      kActionsUnanswered, [&](std::vector<std::string>& unanswered) { std::erase(unanswered, result.id); }));
  return settings.change_list<ActionResult>(kActionResults, [&](std::vector<ActionResult>& results) {
    std::erase_if(results, [&](const ActionResult& earlier) { return earlier.id == result.id; });
    results.push_back(result);
  });
}

Result<> answer_cut_short(db::SettingsInHand& settings) {
  for (const std::string& id : TRY(settings.get_list<std::string>(kActionsUnanswered))) {
    TRY(record_result(settings, {.id = id, .detail = "Quelvane closed before it was finished."}));
  }
  return {};
}

Result<> forget_sent_results(db::SettingsInHand& settings, const std::vector<ActionResult>& sent) {
  return fleet::forget_sent(settings, kActionResults, sent, &ActionResult::id);
}

}  // namespace console

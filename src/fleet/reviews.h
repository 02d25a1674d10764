#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "db/database.h"

/// Alerts that were reviewed on this computer, for the company's console to hear of. They wait until it has
/// the alert itself.
namespace fleet {

/// Notes that this detection was reviewed here. Does nothing without a membership. Fails only when the store
/// does.
Result<> review_for_console(db::Database& store, std::string_view id);

/// At most 500 of those that wait, oldest first, each by its db::review_key(): those that `console_has`
/// knows, or that wait in the console. The first call also finds the reviews from before there was this list.
std::vector<std::string> reviews_to_send(db::Database& store,
                                         const std::function<bool(const std::string& alert)>& console_has);

/// After the console acknowledged them.
Result<> forget_sent_reviews(db::SettingsInHand& settings, const std::vector<std::string>& sent);

}  // namespace fleet

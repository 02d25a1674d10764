#pragma once

#include <functional>
#include <optional>
#include <string>

#include "db/database.h"

namespace fleet {

/// The membership as one look at the store found it. Whoever asks the company's console looks first, and
/// writes what came of the answer in one `store.change_settings(membership.stored, …)`. That writes nothing
/// when this computer has left or joined another company meanwhile: then the answer is dropped whole.
struct Membership {
  /// Shows the console which computer speaks. Nothing without a membership, and when it can't be read.
  std::optional<std::string> token;
  /// Why the kept token doesn't open on this account. Then nothing is reported, and nothing forgotten.
  std::optional<std::string> unreadable;
  /// The setting that keeps the token, as it stands.
  db::Database::Unchanged stored;
};

/// Fails only when the store does. May wait for the keychain, so never on the main thread. The log tells once
/// when the token doesn't open.
Result<Membership> find_membership(db::Database& store);

/// Whether it still stands as it was found; doesn't open the token. For work that goes on between two
/// changes, and for what was read since the look: it belongs to this company only when this is true.
Result<bool> still_stands(db::Database& store, const Membership& membership);

/// Ends the membership on this computer: clears all that belonged to it, and keeps `last_error` for the page.
/// False, and nothing changed, when it has ended already. Fails only when the store does.
Result<bool> end_membership(db::Database& store, const Membership& membership, std::string_view last_error);

/// Changes settings of the membership that stands at this moment, for features that have something to tell.
/// False, and nothing changed, without one. Doesn't open the token. Fails only when the store or `change`
/// does.
Result<bool> change_membership(db::Database& store,
                               const std::function<Result<>(db::SettingsInHand&)>& change);

/// Clears all that belongs to one membership, inside a change of the settings.
Result<> clear_membership(db::SettingsInHand& settings);

}  // namespace fleet

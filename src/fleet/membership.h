#pragma once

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

/// Fails only when the store does. May wait for the keychain, so never on the main thread.
Result<Membership> find_membership(db::Database& store);

}  // namespace fleet

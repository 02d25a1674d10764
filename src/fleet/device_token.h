#pragma once

#include <string>

#include "db/database.h"

/// The secret that shows the company's console which computer speaks, and what is derived for it. Calls that
/// seal or open it ask the keychain, so never on the main thread.
namespace fleet {

/// Whether a new token could be kept. Nobody should join to learn that it can't.
Result<> can_keep_token();
/// The token as the store keeps it. Fails with the whole message for a person.
Result<std::string> seal_token(std::string_view token);

/// Older stores kept the token in the clear. Where it can't be sealed it stays as it was, and the log tells.
void seal_token_in_place(db::Database& store);

/// By which the console knows this computer again. It is made of a random text that the store keeps, so it
/// tells nothing of the computer or its person. Fails only when the store does.
Result<std::string> machine_id(db::Database& store);

/// Notes with which token this computer leaves, so that it is known again without being kept. The newest 20
/// stay.
Result<> remember_token_left(db::SettingsInHand& in_hand, std::string_view token);

}  // namespace fleet

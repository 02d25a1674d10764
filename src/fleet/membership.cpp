/*
 * Finds the setting whose token opens, and lets a membership be ended or changed only while that
 * setting still holds the same text. `Membership::stored`, the setting's key and its raw text,
 * links the steps: `find_membership` fills it, and the later functions compare with it. A caller
 * can therefore wait for the console in between and still notice that somebody else left or
 * joined.
 */
#include "fleet/membership.h"

#include "base/logging.h"
#include "fleet/device_token.h"
#include "fleet/settings.h"
#include "local_secret/local_secret.h"

namespace fleet {

namespace {

/// The token that a setting keeps. Only the older of the two may hold it in the clear.
Result<std::string> open_token(std::string_view key, const std::string& kept) {
  // Failing to open and not being sealed are different: the first returns here, the second gives
  // an empty optional. In the older setting an unsealed text is itself the token.
  const auto opened = TRY(local_secret::open_text(kept, local_secret::Purpose::FleetDeviceToken));
  if (!opened && key == settings::kToken) return error::config("it is not sealed");
  return opened.value_or(kept);
}

/// Once for each token, however often it is asked for.
void tell_unreadable(const Membership& membership) {
  static Locked<std::optional<std::string>> told;
  // The exchange notes this text and returns the one before under a single lock, so two threads
  // can't both log the same one.
  if (std::exchange(*told.lock_anyway(), membership.stored.value) == membership.stored.value) return;
  logging::error(
      "This computer's company enrollment does not open on this account ({}); it is kept, and nothing is "
      "reported until it is joined again",
      *membership.unreadable);
}

}  // namespace

Result<Membership> find_membership(db::Database& store) {
  Membership membership;
  for (const char* key : {settings::kToken, settings::kClearToken}) {
    const auto kept = TRY(store.get_setting(key));
    // With no token in either setting this stays at kToken and what was read there, which lets a
    // later change notice a join.
    if (membership.stored.key.empty()) membership.stored = {key, kept};
    if (!kept || kept->empty()) continue;
    const auto opened = open_token(key, *kept);
    // The sealed setting is tried first and wins. If only the clear one opens, the fresh value
    // carries no `unreadable`, so nothing is logged about the other.
    if (opened.ok()) return Membership{.token = *opened, .stored = {key, kept}};
    if (!membership.unreadable) {
      membership.unreadable = opened.error().message;
      membership.stored = {key, kept};
    }
  }
  if (membership.unreadable) tell_unreadable(membership);
  return membership;
}

Result<bool> still_stands(db::Database& store, const Membership& membership) {
  // Compares the raw texts without opening them, so the keychain is not needed.
  return TRY(store.get_setting(membership.stored.key)) == membership.stored.value;
}

Result<bool> end_membership(db::Database& store, const Membership& membership, std::string_view last_error) {
  return store.change_settings(membership.stored, [&](db::SettingsInHand& in_hand) -> Result<> {
    // Marked while the token is at hand. One that didn't open can't be marked, but its membership
    // can still be ended.
    if (membership.token) TRY(remember_token_left(in_hand, *membership.token));
    TRY(clear_membership(in_hand));
    // Set after clearing, so that the message stays whatever the clearing empties.
    return in_hand.set(settings::kLastError, last_error);
  });
}

Result<bool> change_membership(db::Database& store,
                               const std::function<Result<>(db::SettingsInHand&)>& change) {
  for (const char* key : {settings::kToken, settings::kClearToken}) {
    const auto kept = TRY(store.get_setting(key));
    // Takes the first setting with any text, even one that doesn't open, and so works without the
    // keychain.
    if (!kept.value_or("").empty()) return store.change_settings({key, kept}, change);
  }
  // No membership: `change` was not run.
  return false;
}

Result<> clear_membership(db::SettingsInHand& in_hand) {
  // The names have to be read before the settings below are emptied. Each completes the key of one
  // program list, so a name missing here would leave its list behind.
  for (const std::string& name : TRY(in_hand.get_list<std::string>(settings::kProgramsBy)))
    TRY(in_hand.set(settings::kProgramsOf + name, ""));
  for (const char* key : settings::kOfOneMembership) TRY(in_hand.set(key, ""));
  return {};
}

}  // namespace fleet

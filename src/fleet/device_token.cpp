/*
 * Seals the device token for the store, moves a token from the older clear setting into the sealed
 * one, and derives two hashes: an id for this computer and a mark for a token it left with.
 * Sealing and opening share one purpose. Settings are replaced only while they still hold what was
 * read, so a change made in between is not overwritten.
 */
#include "fleet/device_token.h"

#include <algorithm>

#include "base/hasher.h"
#include "base/ids.h"
#include "base/keep_last.h"
#include "base/logging.h"
#include "fleet/settings.h"
#include "local_secret/local_secret.h"

namespace fleet {

namespace {

constexpr auto kPurpose = local_secret::Purpose::FleetDeviceToken;

AppError not_kept(const AppError& reason) {
  return error::config("The enrollment could not be saved on this computer: " + reason.for_person());
}

Result<> move_clear_token(db::Database& store, const std::string& kept) {
  const auto opened = local_secret::open_text(kept, kPurpose);
  // A text that fails to open can't be resealed. It stays where it is, and that is not reported as
  // a failure.
  if (!opened.ok()) return {};
  const std::optional<std::string> sealed = TRY(store.get_setting(settings::kToken));
  if (sealed && !sealed->empty()) {
    // The sealed one counts. Only where it doesn't open, the clear one is still needed.
    const auto counts = local_secret::open_text(*sealed, kPurpose);
    // The clear copy is emptied only when the sealed one opens, and only while that setting still
    // holds the very text that was opened.
    if (counts.ok() && *counts)
      TRY(store.change_settings({{settings::kClearToken, ""}}, {settings::kToken, sealed}));
    return {};
  }
  // `opened` holds no value for a text that was never sealed; then `kept` is the token itself. If
  // it was sealed, its content is used, so nothing is sealed twice.
  const std::string resealed = TRY(local_secret::seal_text_checked(opened->value_or(kept), kPurpose));
  // Both settings change together, so no moment exists with the token in neither.
  TRY(store.change_settings({{settings::kToken, resealed}, {settings::kClearToken, ""}},
                            {settings::kClearToken, kept}));
  logging::info("The company enrollment is sealed for this account");
  return {};
}

}  // namespace

// Asks the keychain for the key without sealing anything, so it can run before there is a token.
Result<> can_keep_token() {
  const auto key = local_secret::keychain::key(kPurpose, true);
  return key.ok() ? Result<>() : not_kept(key.error());
}

Result<std::string> seal_token(std::string_view token) {
  auto sealed = local_secret::seal_text_checked(token, kPurpose);
  return sealed.ok() ? std::move(sealed) : not_kept(sealed.error());
}

void seal_token_in_place(db::Database& store) {
  const std::string kept = store.setting_or(settings::kClearToken, "");
  if (kept.empty()) return;
  const Result<> moved = move_clear_token(store, kept);
  // The failure ends in the log: callers get no result and can go on with the token as it was.
  if (!moved.ok()) {
    logging::warn("The company enrollment could not be sealed; it stays as it was: {}",
                  moved.error().message);
  }
}

Result<std::string> machine_id(db::Database& store) {
  const auto kept = TRY(store.get_setting(settings::kMachineSeed));
  std::string seed = kept.value_or("");
  if (seed.empty()) {
    seed = ids::uuid();
    // Two callers may both find no seed. Only one write goes through, since it requires the
    // setting to be as read; the other caller starts over and returns the id made from the
    // winner's seed.
    const bool first =
        TRY(store.change_settings({{settings::kMachineSeed, seed}}, {settings::kMachineSeed, kept}));
    if (!first) return machine_id(store);
  }
  // The prefix is part of what is hashed, so changing it would give this computer a different id.
  return hasher::sha256_bytes("quelvane-fleet:" + seed);
}

Result<> remember_token_left(db::SettingsInHand& in_hand, std::string_view token) {
  constexpr std::size_t kMost = 20;
  const std::string mark = hasher::sha256_bytes("quelvane-fleet-token-left/1:" + std::string(token));
  return in_hand.change_list<std::string>(settings::kTokensLeft, [&](std::vector<std::string>& marks) {
    // A mark already in the list is neither added again nor moved, so leaving twice with one token
    // takes one of the 20 places.
    if (std::ranges::find(marks, mark) == marks.end()) marks.push_back(mark);
    keep_last(marks, kMost);
  });
}

}  // namespace fleet

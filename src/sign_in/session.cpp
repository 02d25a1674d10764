/*
 * Keeps a sign-in in two places, sealed in the store and plain in the client, and changes them
 * together under changing_. A browser sign-in calls find() first and replace() at its end, which
 * writes only if the sealed token is still the one found. end() and the picture in profile() rely
 * on the same kind of conditional write. Requests to the service and for pictures run outside the
 * lock.
 */
#include "sign_in/session.h"

#include "base/logging.h"
#include "local_secret/local_secret.h"
#include "sign_in/avatar.h"
#include "sign_in/cancelled.h"
#include "sign_in/end_session.h"

namespace sign_in {

namespace {

constexpr auto kPurpose = local_secret::Purpose::AuthToken;
constexpr const char* kToken = "auth_token";
constexpr const char* kAvatar = "user_avatar";

/// What a person reads when a new sign-in must be given up.
AppError not_kept(const AppError& reason) {
  return error::config("The sign-in could not be saved on this computer: " + reason.for_person());
}

/// The stored sign-in. An empty token stands for nobody.
std::map<std::string, std::string> settings_of(const std::string& sealed_token, const UserProfile& profile) {
  // Token and profile go into one map, so a single change_settings() call writes them together.
  // end() passes an empty token and profile to overwrite all six.
  return {{kToken, sealed_token},        {"user_id", profile.user_id}, {"user_name", profile.name},
          {"user_email", profile.email}, {kAvatar, profile.avatar},    {"auth_provider", profile.provider}};
}

}  // namespace

// The caller must hold changing_. The mutex isn't recursive, so methods that have locked it call
// this and not token(). A failed read looks the same as no sign-in.
std::optional<std::string> Session::read_token() {
  return store_->get_sealed_setting(kToken, kPurpose).value_or(std::nullopt);
}

std::optional<std::string> Session::token() {
  const std::lock_guard lock(changing_);
  return read_token();
}

bool Session::resume() {
  const std::lock_guard lock(changing_);
  const std::optional<std::string> token = read_token();
  // A token the client already holds is left alone.
  if (token && !client_->is_authenticated()) client_->set_token(*token);
  return token.has_value();
}

std::optional<UserProfile> Session::profile() {
  UserProfile profile;
  {
    const std::lock_guard lock(changing_);
    if (!read_token()) return std::nullopt;
    std::map<std::string, std::string> stored = store_->get_all_settings().value_or({});
    profile = {.user_id = stored["user_id"],
               .name = stored["user_name"],
               .email = stored["user_email"],
               .avatar = stored[kAvatar],
               .provider = stored["auth_provider"],
               .ends_with_program = ends_with_program()};
  }
  // From here on the lock is free and profile is a copy, so a slow picture holds up no sign-in or
  // sign-out.
  if (profile.avatar.starts_with("data:image/")) return profile;
  // The page never gets the address itself: if the fetch fails the avatar is empty, while the
  // store keeps the address for another try at the next call.
  const std::string address = std::exchange(profile.avatar, "");
  if (const auto picture = sign_in::avatar_data_url(client_->http(), address)) {
    profile.avatar = *picture;
    // Written only while the store still has this address, so the picture of someone who signed in
    // meanwhile isn't overwritten.
    store_->change_settings({{kAvatar, *picture}}, {kAvatar, address}).ignore();
  }
  return profile;
}

bool Session::ends_with_program() const { return local_secret::keychain::has_temporary_key(kPurpose); }

Result<Session::Found> Session::find() {
  const std::lock_guard lock(changing_);
  auto sealed_token = store_->get_setting(kToken);
  if (!sealed_token.ok()) return not_kept(sealed_token.error());
  return Found{std::move(sealed_token).value()};
}

Result<std::optional<std::string>> Session::replace(const Found& found, const std::string& token,
                                                    const UserProfile& profile) {
  // Done before sealing, so that each new sign-in tries the keychain again even if an earlier one
  // had to do without.
  local_secret::keychain::drop_temporary_key(kPurpose);
  auto sealed = local_secret::seal_text_checked(token, kPurpose);
  if (!sealed.ok()) {
    logging::warn("The sign-in ends with the program: {}", sealed.error().message);
    // From now on ends_with_program() is true, and the second attempt seals with this key.
    local_secret::keychain::use_temporary_key(kPurpose);
    sealed = local_secret::seal_text_checked(token, kPurpose);
  }
  if (!sealed.ok()) return not_kept(sealed.error());
  const std::lock_guard lock(changing_);
  // The client lacks the stored one where the keychain was locked when the program started.
  const std::optional<std::string> held = client_->get_token();
  // Must be read before change_settings() replaces the stored token.
  const std::optional<std::string> before = held ? held : read_token();
  const auto stored = store_->change_settings(settings_of(*sealed, profile), {kToken, found.sealed_token});
  if (!stored.ok()) return not_kept(stored.error());
  // If find() saw "A" and another sign-in has stored "B" since, nothing is written and this one
  // ends as cancelled.
  if (!*stored) return cancelled();
  // Only after the store has accepted: on every failure above, the client keeps the token it had.
  client_->set_token(token);
  return before;
}

Result<> Session::end() {
  std::optional<std::string> token;
  {
    const std::lock_guard lock(changing_);
    const std::optional<std::string> found = TRY(store_->get_setting(kToken));
    // A failure returns here, before the client is touched, so the person stays signed in on both
    // sides.
    const bool forgotten = TRY(store_->change_settings(settings_of("", {}), {kToken, found}));
    if (!forgotten) return {};  // somebody else's sign-in stands there by now
    token = client_->get_token();
    client_->clear_token();
  }
  // Outside the lock, as the service may take seconds. Its answer doesn't matter to the result:
  // the sign-in is already forgotten here.
  if (token) sign_in::end_session_quietly(*client_, *token);
  return {};
}

}  // namespace sign_in

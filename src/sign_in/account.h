#pragma once

#include "api/client.h"

/// What the cloud service knows of a person's account.
namespace sign_in {

struct UserInfo {
  uint64_t id = 0;
  std::string name;
  std::string email;

  static constexpr auto fields =
      record::fields(record::field("id", &UserInfo::id), record::field("name", &UserInfo::name),
                     record::field("email", &UserInfo::email));
};

/// The answer to a sign-in with a password.
struct AuthResponse {
  std::string token;
  UserInfo user;

  static constexpr auto fields = record::fields(record::field("token", &AuthResponse::token),
                                                record::field("user", &AuthResponse::user));
};

/// The client holds the new token afterwards. Fails with the whole message, and then it keeps the old one.
Result<AuthResponse> login(api::ApiClient& client, const std::string& email, const std::string& password);

/// Whether the account of this token asks for a second factor; nothing when the service can't tell or fails.
std::optional<bool> two_factor_enabled(const api::ApiClient& client, const std::string& token);

}  // namespace sign_in

/*
 * Talks to the cloud service about an account: one request trades a password for a token, the
 * other asks for the profile with a given token. The records here describe the JSON of both.
 * login() changes the client, whereas two_factor_enabled() only sends through it.
 */
#include "sign_in/account.h"

#include "api/plain.h"
#include "platform/computer.h"

namespace sign_in {

namespace {

struct LoginRequest {
  std::string email;
  std::string password;
  std::string device_name;

  static constexpr auto fields = record::fields(record::field("email", &LoginRequest::email),
                                                record::field("password", &LoginRequest::password),
                                                record::field("device_name", &LoginRequest::device_name));
};

struct ProfileData {
  // Optional, so that "not told" stays apart from "off".
  std::optional<bool> two_factor_enabled;

  static constexpr auto fields =
      record::fields(record::field("two_factor_enabled", &ProfileData::two_factor_enabled));
};

struct ProfileReply {
  ProfileData data;

  static constexpr auto fields = record::fields(record::field("data", &ProfileReply::data));
};

}  // namespace

Result<AuthResponse> login(api::ApiClient& client, const std::string& email, const std::string& password) {
  const LoginRequest login{email, password, platform::host_name().value_or("unknown")};
  const auto answer = TRY(api::plain::accepted(client.send(client.post("/api/v1/auth/login", login)),
                                               "Login failed", api::plain::Reader::Log));
  AuthResponse response = TRY(api::plain::parsed<AuthResponse>(answer));
  // Set only once the answer was accepted and parsed; a failure in either returns earlier, and the
  // client keeps its old token.
  client.set_token(response.token);
  return response;
}

std::optional<bool> two_factor_enabled(const api::ApiClient& client, const std::string& token) {
  api::http::Request request = client.request("/api/v1/user/profile");
  // Replaces the whole list of headers, so it must come before with_bearer() puts the token on the
  // request.
  request.headers = {{"Accept", "application/json"}};
  const api::http::Outcome outcome = client.send(request.with_bearer(token));
  const auto* answer = std::get_if<api::http::Answer>(&outcome);
  // No answer and a refusal both give nothing rather than false, so a caller can't take a failure
  // for an account without a second factor.
  if (answer == nullptr || !answer->is_success()) return std::nullopt;
  const auto reply = answer->read<ProfileReply>();
  return reply.ok() ? reply->data.two_factor_enabled : std::nullopt;
}

}  // namespace sign_in

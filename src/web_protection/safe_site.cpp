/*
 * Sends the cloud service a host with the verdict "safe" and turns each outcome into success or a
 * sentence for the person. The name is normalized and the token fetched before the request is
 * made, so a bad name or a missing sign-in ends the call early.
 */
#include "web_protection/safe_site.h"

#include "base/logging.h"
#include "web_protection/host_name.h"

namespace web_protection {

namespace {

struct Report {
  std::string domain;
  std::string verdict = "safe";

  static constexpr auto fields =
      record::fields(record::field("domain", &Report::domain), record::field("verdict", &Report::verdict));
};

}  // namespace

Result<> report_safe_site(const api::ApiClient& client, const std::string& host) {
  const std::optional<std::string> name = normalize(host);
  if (!name) return error::config("That is not a website's name.");
  // Used twice: when there is no token here, and when the server answers 401 to the one sent.
  const AppError not_signed_in = error::config("Sign in to Quelvane, then tell us again.");
  const std::optional<std::string> token = client.get_token();
  if (!token) return not_signed_in;

  api::http::Request request = client.post("/api/v1/desktop/web-protection/reports", Report{*name});
  request.headers.emplace_back("Accept", "application/json");
  const api::http::Outcome outcome = client.send(request.with_bearer(token));
  const auto* answer = std::get_if<api::http::Answer>(&outcome);
  if (answer == nullptr) {
    return error::config("Our server could not be reached. Check the internet connection, then try again.");
  }
  if (answer->is_success()) return {};
  if (answer->status == 401) return not_signed_in;
  if (answer->status == 429) {
    return error::config("You have told us of many sites in a short time. Try again in an hour.");
  }
  // Only the status is logged, not the site's name.
  logging::warn("Web Protection: a site reported as safe was answered {}", answer->status);
  return error::config("Our server could not take it now. Try again later.");
}

}  // namespace web_protection

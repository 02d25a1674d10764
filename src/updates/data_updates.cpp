/*
 * Asks the server whether newer models or signatures exist than those in use. Both public
 * functions differ only in path and error text and share check. An empty optional means there is
 * nothing newer, while an error means the question was not answered.
 */
#include "updates/data_updates.h"

#include "api/plain.h"

namespace updates {

namespace {

Result<std::optional<UpdateOffer>> check(const api::ApiClient& client, std::string_view path,
                                         const std::string& current, std::string_view what_failed) {
  // The version comes from the caller, and a raw "&" in it would begin another parameter.
  api::http::Request request =
      client.request(std::string(path) + "?current=" + api::http::query_value(current));
  // 304 has to be listed as accepted, or being up to date would be reported as a failure.
  const auto answer = TRY(api::plain::accepted(client.send(request.with_bearer(client.get_token())),
                                               what_failed, api::plain::Reader::Log, {304}));
  // A 304 has no body, so this must return before the parsing.
  if (answer.status == 304) return std::optional<UpdateOffer>();
  return std::optional(TRY(api::plain::parsed<UpdateOffer>(answer)));
}

}  // namespace

Result<std::optional<UpdateOffer>> check_model_update(const api::ApiClient& client,
                                                      const std::string& current) {
  return check(client, "/api/v1/desktop/models/latest", current, "Model update check failed");
}

Result<std::optional<UpdateOffer>> check_signature_update(const api::ApiClient& client,
                                                          const std::string& current) {
  return check(client, "/api/v1/desktop/signatures/latest", current, "Signature update check failed");
}

}  // namespace updates

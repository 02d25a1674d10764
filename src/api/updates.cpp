/*
 * Asks the cloud service whether it offers an update to the current models or signatures. Both
 * public functions go through check and differ only in the path and in the words that open the
 * error for an unexpected status. The result is an error, no offer or an offer, so callers have to
 * look at both layers.
 */
#include "api/updates.h"

#include "api/plain.h"

namespace api {

namespace {

Result<std::optional<UpdateOffer>> check(const ApiClient& client, std::string_view path,
                                         const std::string& current, std::string_view what_failed) {
  http::Request request = client.request(std::string(path) + "?current=" + http::query_value(current));
  const http::Outcome outcome = client.send(request.with_bearer(client.get_token()));
  if (const auto* failure = std::get_if<http::Failure>(&outcome)) return plain::network_error(*failure);
  const http::Answer& answer = std::get<http::Answer>(outcome);
  // 304 lies outside 200 to 299, so it has to be caught before the next check makes an error of
  // it.
  if (answer.status == 304) return std::optional<UpdateOffer>();
  if (!answer.is_success()) return plain::unexpected_status(what_failed, answer);
  return std::optional(TRY(plain::parsed<UpdateOffer>(answer)));
}

}  // namespace

Result<std::optional<UpdateOffer>> check_model_update(const ApiClient& client, const std::string& current) {
  return check(client, "/api/v1/desktop/models/latest", current, "Model update check failed");
}

Result<std::optional<UpdateOffer>> check_signature_update(const ApiClient& client,
                                                          const std::string& current) {
  return check(client, "/api/v1/desktop/signatures/latest", current, "Signature update check failed");
}

}  // namespace api

#include "updates/data_updates.h"

#include "api/plain.h"

namespace updates {

namespace {

Result<std::optional<UpdateOffer>> check(const api::ApiClient& client, std::string_view path,
                                         const std::string& current, std::string_view what_failed) {
  api::http::Request request =
      client.request(std::string(path) + "?current=" + api::http::query_value(current));
  const api::http::Outcome outcome = client.send(request.with_bearer(client.get_token()));
  if (const auto* failure = std::get_if<api::http::Failure>(&outcome))
    return api::plain::network_error(*failure);
  const api::http::Answer& answer = std::get<api::http::Answer>(outcome);
  if (answer.status == 304) return std::optional<UpdateOffer>();
  if (!answer.is_success()) return api::plain::unexpected_status(what_failed, answer);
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

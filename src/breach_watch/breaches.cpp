#include "breach_watch/breaches.h"

#include "api/plain.h"

namespace breaches {

namespace {

constexpr std::string_view kContext = "breach watch";

struct Reply {
  std::optional<BreachStatus> data;
  std::optional<std::string> message;

  static constexpr auto fields =
      record::fields(record::field("data", &Reply::data), record::field("message", &Reply::message));
};

BreachStatus signed_out() { return {.state = "signed_out"}; }

AppError not_as_expected(std::string_view detail) {
  return error::config(api::plain::with_reference(api::plain::kNotAsExpected, kContext, detail));
}

/// With data, always.
Result<Reply> read(const api::http::Answer& answer) {
  auto reply = answer.read<Reply>();
  if (!reply.ok()) return not_as_expected(record::place_of(reply.error()));
  if (!reply->data) return not_as_expected("an answer without data");
  return reply;
}

api::http::Outcome send(const api::ApiClient& client, api::http::Request request, const std::string& token) {
  request.headers = {{"Accept", "application/json"}};
  return client.send(request.with_bearer(token));
}

Result<BreachStatus> status_of(const api::ApiClient& client, const std::string& token) {
  const api::http::Outcome outcome = send(client, client.request("/api/v1/desktop/breaches"), token);
  if (const auto* failure = std::get_if<api::http::Failure>(&outcome))
    return error::config(api::plain::unreachable_quietly(kContext, *failure));
  const auto& answer = std::get<api::http::Answer>(outcome);
  if (answer.status == 401) return signed_out();
  if (!answer.is_success()) return error::config(api::plain::not_as_expected(kContext, answer.status));
  return *TRY(read(answer)).data;
}

Result<CheckNow> check_for(const api::ApiClient& client, const std::string& token) {
  const api::http::Outcome outcome =
      send(client, client.request("/api/v1/desktop/breaches/check", "POST"), token);
  if (const auto* failure = std::get_if<api::http::Failure>(&outcome)) {
    if (failure->kind == api::http::Failure::Kind::Stopped) return api::plain::network_error(*failure);
    return error::config(api::plain::unreachable(kContext, *failure));
  }
  const auto& answer = std::get<api::http::Answer>(outcome);
  if (answer.status == 401) return CheckNow{signed_out(), {}};
  // A refusal tells how things stand, too.
  if (!answer.is_success() && answer.status != 409 && answer.status != 429)
    return not_as_expected(api::plain::status_text(answer.status));
  Reply reply = TRY(read(answer));
  if (answer.status == 200) reply.message.reset();
  return CheckNow{std::move(*reply.data), std::move(reply.message)};
}

}  // namespace

Result<BreachStatus> breach_status(const api::ApiClient& client) {
  while (const std::optional<std::string> token = client.get_token()) {
    auto status = status_of(client, *token);
    if (client.get_token() == token) return status;
  }
  return signed_out();
}

Result<CheckNow> check_now(const api::ApiClient& client) {
  const std::optional<std::string> token = client.get_token();
  if (!token) return CheckNow{signed_out(), {}};
  auto checked = check_for(client, *token);
  if (client.get_token() == token) return checked;
  return CheckNow{TRY(breach_status(client)), {}};
}

}  // namespace breaches

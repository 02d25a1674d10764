/*
 * Asks the service for the breach status or for a new check, and turns a 401 into a signed-out
 * status instead of an error. Both public functions compare the client's token before and after
 * the request, so an answer for one account is not handed to the next. breach_status repeats its
 * request until the token held still, while check_now sends its own request once and then falls
 * back on breach_status.
 */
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

/// With data, always.
Result<Reply> read(const api::http::Answer& answer) {
  auto reply = answer.read<Reply>();
  if (!reply.ok()) return api::plain::unusable(kContext, record::place_of(reply.error()));
  // Tested here so that status_of and check_for can dereference the data without a test of their
  // own.
  if (!reply->data) return api::plain::unusable(kContext, "an answer without data");
  return reply;
}

api::http::Outcome send(const api::ApiClient& client, api::http::Request request, const std::string& token) {
  request.headers = {{"Accept", "application/json"}};
  return client.send(request.with_bearer(token));
}

Result<BreachStatus> status_of(const api::ApiClient& client, const std::string& token) {
  const auto answer =
      TRY(api::plain::accepted(send(client, client.request("/api/v1/desktop/breaches"), token), kContext,
                               api::plain::Reader::Page, {401}));
  if (answer.status == 401) return signed_out();
  return *TRY(read(answer)).data;
}

Result<CheckNow> check_for(const api::ApiClient& client, const std::string& token) {
  // A refusal with 409 or 429 tells how things stand, too.
  const auto answer =
      TRY(api::plain::accepted(send(client, client.request("/api/v1/desktop/breaches/check", "POST"), token),
                               kContext, api::plain::Reader::Person, {401, 409, 429}));
  if (answer.status == 401) return CheckNow{signed_out(), {}};
  Reply reply = TRY(read(answer));
  // The message is kept only when the check was turned down, as with 409 or 429, where it goes
  // along with the status.
  if (answer.status == 200) reply.message.reset();
  return CheckNow{std::move(*reply.data), std::move(reply.message)};
}

}  // namespace

Result<BreachStatus> breach_status(const api::ApiClient& client) {
  while (const std::optional<std::string> token = client.get_token()) {
    auto status = status_of(client, *token);
    // If token A gave way to B meanwhile, the answer for A is dropped, even a failure, and the
    // loop asks with B. With no token left, the loop ends as signed out.
    if (client.get_token() == token) return status;
  }
  return signed_out();
}

Result<CheckNow> check_now(const api::ApiClient& client) {
  const std::optional<std::string> token = client.get_token();
  if (!token) return CheckNow{signed_out(), {}};
  auto checked = check_for(client, *token);
  if (client.get_token() == token) return checked;
  // Whoever signed in meanwhile did not ask for a check, so only their status is read.
  return CheckNow{TRY(breach_status(client)), {}};
}

}  // namespace breaches

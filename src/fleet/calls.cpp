#include "fleet/calls.h"

#include <fmt/format.h>

#include "api/plain.h"
#include "base/text.h"
#include "fleet/lengths.h"

namespace fleet {

namespace {

using Kind = FleetCallError::Kind;

constexpr std::string_view kContext = "company console";

struct Envelope {
  /// Null also where the service leaves it out.
  Json data;
  static constexpr auto fields = record::fields(record::or_default("data", &Envelope::data));
};

struct Refusal {
  std::optional<std::string> message;
  static constexpr auto fields = record::fields(record::field("message", &Refusal::message));
};

FleetCallError unreached(const api::http::Failure& failure, bool quietly) {
  if (failure.kind == api::http::Failure::Kind::Stopped)
    return {Kind::Stopped, std::string(api::plain::kUnreached)};
  return {Kind::Failed, quietly ? api::plain::unreachable_quietly(kContext, failure)
                                : api::plain::unreachable(kContext, failure)};
}

FleetCallError refused(const api::http::Answer& answer) {
  // A blank one says as little as none.
  std::string told = answer.read<Refusal>().value_or({}).message.value_or("");
  if (text::trim(told).empty())
    told = fmt::format("The server refused the request ({}).", api::plain::status_text(answer.status));
  return {Kind::Refused, text::cut(told, kLongestExplanation)};
}

}  // namespace

namespace detail {

FleetCallError not_as_expected(std::string_view detail) {
  return {Kind::Failed, api::plain::with_reference(api::plain::kNotAsExpected, kContext, detail)};
}

Answered<Json> read_envelope(const api::http::Outcome& outcome, bool quietly) {
  if (const auto* failure = std::get_if<api::http::Failure>(&outcome)) return unreached(*failure, quietly);
  const auto& answer = std::get<api::http::Answer>(outcome);
  if (answer.status == 401)
    return FleetCallError{Kind::Gone, "This laptop is no longer part of the organisation."};
  if (answer.status >= 400 && answer.status <= 499) return refused(answer);
  if (!answer.is_success()) {
    if (quietly) return FleetCallError{Kind::Failed, api::plain::not_as_expected(kContext, answer.status)};
    return not_as_expected(api::plain::status_text(answer.status));
  }
  Result<Envelope> envelope = answer.read<Envelope>();
  if (!envelope.ok()) return not_as_expected(record::place_of(envelope.error()));
  return std::move(envelope->data);
}

}  // namespace detail

Answered<Enrollment> send_enrollment(const api::ApiClient& client, const EnrollRequest& request) {
  constexpr std::size_t kLongestToken = 4096;  // it goes with every report
  auto answered = detail::read_answer<Enrollment>(
      client.send(client.post("/api/v1/desktop/fleet/enroll", request)), false);
  if (auto* enrollment = std::get_if<Enrollment>(&answered)) {
    if (enrollment->device_token.size() > kLongestToken)
      return detail::not_as_expected("the device's token is too long");
    enrollment->device_id = text::cut(enrollment->device_id, kLongestName);
    enrollment->organization.name = text::cut(enrollment->organization.name, kLongestName);
  }
  return answered;
}

Answered<std::optional<Assignment>> ask_assignment(const api::ApiClient& client) {
  const std::optional<std::string> token = client.get_token();
  if (!token) return std::optional<Assignment>();
  api::http::Request request = client.request("/api/v1/desktop/fleet/assignment?own=1");
  auto answered =
      detail::read_answer<std::optional<Assignment>>(client.send(request.with_bearer(token)), false);
  const auto* error = std::get_if<FleetCallError>(&answered);
  // Here it speaks of the person's sign-in, not of this computer.
  const bool unknown_account = error != nullptr && error->kind == Kind::Gone;
  // Somebody else may have signed in meanwhile.
  if (unknown_account || client.get_token() != token) return std::optional<Assignment>();
  if (auto* assignment = std::get_if<std::optional<Assignment>>(&answered); assignment && *assignment)
    (*assignment)->organization.name = text::cut((*assignment)->organization.name, kLongestName);
  return answered;
}

std::optional<FleetCallError> send_leaving(const api::ApiClient& client, const std::string& token) {
  api::http::Request request = client.request("/api/v1/desktop/fleet/leave", "POST");
  const api::http::Outcome outcome = client.send(request.with_bearer(token));
  if (const auto* failure = std::get_if<api::http::Failure>(&outcome)) return unreached(*failure, false);
  const auto& answer = std::get<api::http::Answer>(outcome);
  // With 401 it no longer knows this computer: there is nothing left to tell.
  if (answer.is_success() || answer.status == 401) return std::nullopt;
  return FleetCallError{Kind::Failed, fmt::format("The server could not record leaving ({}).",
                                                  api::plain::status_text(answer.status))};
}

}  // namespace fleet

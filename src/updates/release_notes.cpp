#include "updates/release_notes.h"

#include "api/plain.h"

namespace updates {

namespace {

constexpr std::string_view kContext = "release notes";

struct Envelope {
  std::vector<ReleaseNote> data;
  static constexpr auto fields = record::fields(record::field("data", &Envelope::data));
};

AppError not_as_expected(std::string_view detail) {
  return error::config(api::plain::with_reference(api::plain::kNotAsExpected, kContext, detail));
}

}  // namespace

Result<std::vector<ReleaseNote>> get_release_notes(const api::ApiClient& client) {
  using api::http::Failure;
  const api::http::Outcome outcome =
      client.send(client.request("/api/v1/desktop/releases?target=darwin&arch=x86_64"));
  if (const auto* failure = std::get_if<Failure>(&outcome)) {
    if (failure->kind == Failure::Kind::Stopped) return api::plain::network_error(*failure);
    return error::config(api::plain::unreachable(kContext, *failure));
  }
  const auto& answer = std::get<api::http::Answer>(outcome);
  if (!answer.is_success()) return not_as_expected(api::plain::status_text(answer.status));
  Result<Envelope> read = answer.read<Envelope>();
  if (!read.ok()) return not_as_expected(read.error().message);
  return std::move(read->data);
}

}  // namespace updates

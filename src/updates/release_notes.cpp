#include "updates/release_notes.h"

#include "api/plain.h"

namespace updates {

namespace {

struct Envelope {
  std::vector<ReleaseNote> data;
  static constexpr auto fields = record::fields(record::field("data", &Envelope::data));
};

AppError failed(std::string_view message, std::string_view detail) {
  return error::config(api::plain::with_reference(message, "release notes", detail));
}

}  // namespace

Result<std::vector<ReleaseNote>> get_release_notes(const api::ApiClient& client) {
  using api::http::Failure;
  const api::http::Outcome outcome =
      client.send(client.request("/api/v1/desktop/releases?target=darwin&arch=x86_64"));
  if (const auto* failure = std::get_if<Failure>(&outcome)) {
    if (failure->kind == Failure::Kind::Stopped) return api::plain::network_error(*failure);
    const bool refused = failure->kind == Failure::Kind::CertificateRefused;
    return failed(refused ? api::plain::kNotTrusted : api::plain::kUnreached, failure->reason);
  }
  const auto& answer = std::get<api::http::Answer>(outcome);
  if (!answer.is_success()) return failed(api::plain::kNotAsExpected, api::plain::status_text(answer.status));
  Result<Envelope> read = answer.read<Envelope>();
  if (!read.ok()) return failed(api::plain::kNotAsExpected, read.error().message);
  return std::move(read->data);
}

}  // namespace updates

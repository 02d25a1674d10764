/*
 * Fetches the published versions from the service and takes the list out of the answer's data
 * field.
 */
#include "updates/release_notes.h"

#include "api/plain.h"

namespace updates {

namespace {

constexpr std::string_view kContext = "release notes";

struct Envelope {
  std::vector<ReleaseNote> data;
  static constexpr auto fields = record::fields(record::field("data", &Envelope::data));
};

}  // namespace

Result<std::vector<ReleaseNote>> get_release_notes(const api::ApiClient& client) {
  const auto answer = TRY(
      api::plain::accepted(client.send(client.request("/api/v1/desktop/releases?target=darwin&arch=x86_64")),
                           kContext, api::plain::Reader::Person));
  Result<Envelope> read = answer.read<Envelope>();
  // An answer that was accepted but does not fit Envelope fails here, with the reader's message
  // passed on as the detail.
  if (!read.ok()) return api::plain::unusable(kContext, read.error().message);
  return std::move(read->data);
}

}  // namespace updates

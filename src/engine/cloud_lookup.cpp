#include "engine/cloud_lookup.h"

#include <algorithm>

#include "api/plain.h"
#include "base/logging.h"
#include "base/text.h"

namespace engine {

namespace {

constexpr std::size_t kMostDigests = 500;

struct HashLookupRequest {
  std::vector<std::string> hashes;
  static constexpr auto fields = record::fields(record::field("hashes", &HashLookupRequest::hashes));
};

struct HealthResponse {
  std::optional<ThreatDatabase> signatures;
  static constexpr auto fields = record::fields(record::field("signatures", &HealthResponse::signatures));
};

}  // namespace

CloudDetections::CloudDetections(std::vector<ThreatLookupResult> results) {
  for (ThreatLookupResult& result : results) {
    if (!result.known) continue;
    std::string digest = text::ascii_lower(result.hash);
    by_digest_.insert_or_assign(std::move(digest), std::move(result));
  }
}

const ThreatLookupResult* CloudDetections::get(std::string_view digest) const {
  const auto found = by_digest_.find(text::ascii_lower(digest));
  return found != by_digest_.end() ? &found->second : nullptr;
}

Result<std::vector<ThreatLookupResult>> lookup_hashes(const api::ApiClient& client,
                                                      const std::vector<std::string>& hashes,
                                                      std::stop_token stop) {
  using Results = std::vector<ThreatLookupResult>;
  if (hashes.empty()) return Results();
  api::http::Request request = client.post("/api/v1/desktop/threat/lookup", HashLookupRequest{hashes});
  request.stop = std::move(stop);
  return api::plain::parsed<Results>(TRY(api::plain::accepted(
      client.send(request.with_bearer(client.get_token())), "Hash lookup failed", api::plain::Reader::Log)));
}

Result<CloudDetections> lookup_blocking(const api::ApiClient& client, const std::vector<std::string>& hashes,
                                        std::stop_token stop) {
  std::vector<ThreatLookupResult> all;
  for (auto batch = hashes.begin(); batch != hashes.end();) {
    const auto end = batch + std::min<std::ptrdiff_t>(hashes.end() - batch, kMostDigests);
    auto results = lookup_hashes(client, {batch, end}, stop);
    if (!results.ok()) {
      if (!api::plain::was_stopped(results.error()))
        logging::warn("Cloud hash lookup failed: {}", results.error().message);
      return results.error();
    }
    std::move(results->begin(), results->end(), std::back_inserter(all));
    batch = end;
  }
  return CloudDetections(std::move(all));
}

Result<ThreatDatabase> threat_database(const api::ApiClient& client) {
  constexpr std::string_view kContext = "threat database";
  const auto answer = TRY(
      api::plain::accepted(client.send(client.request("/api/health")), kContext, api::plain::Reader::Page));
  const auto health = answer.read<HealthResponse>();
  if (!health.ok()) return api::plain::unusable(kContext, health.error().message);
  if (!health->signatures) return error::config("The server did not report its threat database.");
  return *health->signatures;
}

}  // namespace engine

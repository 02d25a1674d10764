/*
 * Turns digests of files into what the cloud service knows of them, and asks the service for the
 * state of its own threat database. Both look-ups go through ask(), which posts the digests with
 * the client's token, and read(), which makes results or an error of the outcome.
 * lookup_blocking() adds batches on top, drops what was not asked for or is no threat, and gathers
 * the rest in a CloudDetections. Nothing is kept between calls.
 */
#include "engine/cloud_lookup.h"

#include <algorithm>
#include <span>
#include <unordered_set>

#include "api/plain.h"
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

using Results = std::vector<ThreatLookupResult>;

api::http::Outcome ask(const api::ApiClient& client, std::vector<std::string> hashes, std::stop_token stop) {
  api::http::Request request =
      client.post("/api/v1/desktop/threat/lookup", HashLookupRequest{std::move(hashes)});
  request.stop = std::move(stop);
  return client.send(request.with_bearer(client.get_token()));
}

Result<Results> read(api::http::Outcome outcome) {
  return api::plain::parsed<Results>(
      TRY(api::plain::accepted(std::move(outcome), "Hash lookup failed", api::plain::Reader::Log)));
}

bool is_silent(const api::http::Outcome& outcome) {
  const auto* failure = std::get_if<api::http::Failure>(&outcome);
  return failure != nullptr && failure->kind != api::http::Failure::Kind::Unreached;
}

/// Whoever asks may keep hundreds of answers for a while, so they hold nothing that was not asked.
void keep_threats_among(std::span<const std::string> asked, Results& results) {
  std::unordered_set<std::string> digests;
  for (const std::string& digest : asked) digests.insert(text::ascii_lower(digest));
  // Digests are lowered on both sides, so an answer in capitals still matches a question in small
  // letters.
  std::erase_if(results, [&](const ThreatLookupResult& result) {
    return !result.known || !digests.contains(text::ascii_lower(result.hash));
  });
}

// Reads the pause as a count of seconds and caps it at a day: "120" gives two minutes, "100000"
// gives 86,400 seconds. Without the header, or when it doesn't parse as a count, there is no pause
// and the caller picks its own.
std::optional<std::chrono::seconds> wanted_pause(const api::http::Outcome& outcome) {
  constexpr uint64_t kLongest = 24 * 60 * 60;
  const auto* answer = std::get_if<api::http::Answer>(&outcome);
  const auto named = answer != nullptr ? answer->header("Retry-After") : std::nullopt;
  const auto seconds = named ? text::parse_count(*named) : std::nullopt;
  if (!seconds) return std::nullopt;
  return std::chrono::seconds(std::min(*seconds, kLongest));
}

}  // namespace

CloudDetections::CloudDetections(std::vector<ThreatLookupResult> results) {
  for (ThreatLookupResult& result : results) {
    if (!result.known) continue;
    // Must be made before `result` is moved on the next line. get() lowers its argument in the
    // same way, so the two meet.
    std::string digest = text::ascii_lower(result.hash);
    by_digest_.insert_or_assign(std::move(digest), std::move(result));
  }
}

// The pointer leads into by_digest_, so it lasts no longer than this object.
const ThreatLookupResult* CloudDetections::get(std::string_view digest) const {
  const auto found = by_digest_.find(text::ascii_lower(digest));
  return found != by_digest_.end() ? &found->second : nullptr;
}

Result<std::vector<ThreatLookupResult>> lookup_hashes(const api::ApiClient& client,
                                                      const std::vector<std::string>& hashes,
                                                      std::stop_token stop) {
  if (hashes.empty()) return Results();
  return read(ask(client, hashes, std::move(stop)));
}

CloudAnswer lookup_blocking(const api::ApiClient& client, const std::vector<std::string>& hashes,
                            std::stop_token stop) {
  Results all;
  for (auto batch = hashes.begin(); batch != hashes.end();) {
    // 1,200 digests go out as 500, 500 and 200; the last batch ends exactly at hashes.end(), which
    // ends the loop.
    const auto end = batch + std::min<std::ptrdiff_t>(hashes.end() - batch, kMostDigests);
    api::http::Outcome outcome = ask(client, {batch, end}, stop);
    // This and the pause have to be read here, since read() takes the outcome away and its error
    // does not carry them.
    const bool is_silence = is_silent(outcome);
    const auto pause = wanted_pause(outcome);
    auto results = read(std::move(outcome));
    if (!results.ok()) {
      if (api::plain::has_no_service(results.error())) return Result(CloudDetections());
      CloudAnswer failed(results.error());
      failed.is_silence = is_silence;
      failed.pause = pause;
      return failed;
    }
    keep_threats_among({batch, end}, *results);
    std::move(results->begin(), results->end(), std::back_inserter(all));
    batch = end;
  }
  return Result(CloudDetections(std::move(all)));
}

Result<ThreatDatabase> threat_database(const api::ApiClient& client) {
  constexpr std::string_view kContext = "threat database";
  const auto answer = TRY(
      api::plain::accepted(client.send(client.request("/api/health")), kContext, api::plain::Reader::Page));
  const auto health = answer.read<HealthResponse>();
  if (!health.ok()) return api::plain::unusable(kContext, health.error().message);
  // An answer that can be read but lacks the field gets a message of its own, apart from one that
  // can't be read.
  if (!health->signatures) return error::config("The server did not report its threat database.");
  return *health->signatures;
}

}  // namespace engine

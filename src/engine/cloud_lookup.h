#pragma once

#include <chrono>
#include <functional>
#include <unordered_map>

#include "api/client.h"

/// What the cloud service knows of threats.
namespace engine {

/// What it says of one digest.
struct ThreatLookupResult {
  std::string hash;
  /// Whether it is the digest of a threat.
  bool known = false;
  std::optional<std::string> threat_name;
  /// "low", "medium", "high" or "critical"
  std::optional<std::string> severity;
  std::optional<std::string> family;

  static constexpr auto fields = record::fields(
      record::field("hash", &ThreatLookupResult::hash), record::field("known", &ThreatLookupResult::known),
      record::field("threat_name", &ThreatLookupResult::threat_name),
      record::field("severity", &ThreatLookupResult::severity),
      record::field("family", &ThreatLookupResult::family));
};

/// The threats among the digests that were looked up. Letter case does not count.
class CloudDetections {
 public:
  CloudDetections() = default;
  /// Of two results for one digest the later holds.
  explicit CloudDetections(std::vector<ThreatLookupResult> results);

  /// nullptr for a digest that is no known threat.
  const ThreatLookupResult* get(std::string_view digest) const;

 private:
  std::unordered_map<std::string, ThreatLookupResult> by_digest_;
};

/// Asks about all digests at once, and gives every result in the service's order. Fails with the whole
/// message for a person.
Result<std::vector<ThreatLookupResult>> lookup_hashes(const api::ApiClient& client,
                                                      const std::vector<std::string>& hashes,
                                                      std::stop_token stop = {});

/// What came of one question to the service.
struct CloudAnswer {
  CloudAnswer(Result<CloudDetections> given) : detections(std::move(given)) {}

  Result<CloudDetections> detections;
  /// Of a failure: whether nobody answered at all, as without a connection.
  bool is_silence = false;
  /// Of a failure: how long the service wants to be left in peace, where it says so.
  std::optional<std::chrono::milliseconds> pause = {};
};

/// Asks about any number of digests, 500 at a time, and waits for each answer: up to 30 seconds when the
/// service is silent, or until `stop` is requested. The first failure ends it, and then nothing is known of
/// any digest. A build without a service knows no threat, which is no failure: nobody will ever answer.
CloudAnswer lookup_blocking(const api::ApiClient& client, const std::vector<std::string>& hashes,
                            std::stop_token stop = {});

/// What scans and monitors ask the service with, as lookup_blocking() does; a test gives them something else.
using CloudLookup = std::function<CloudAnswer(const std::vector<std::string>& digests, std::stop_token stop)>;

/// The service's own threat database.
struct ThreatDatabase {
  uint64_t signatures = 0;
  /// When it last heard from all its sources, as the service writes it.
  std::optional<std::string> last_success_at;

  static constexpr auto fields =
      record::fields(record::field("signatures", &ThreatDatabase::signatures),
                     record::field("last_success_at", &ThreatDatabase::last_success_at));
};

/// Fails with the whole message for a person.
Result<ThreatDatabase> threat_database(const api::ApiClient& client);

}  // namespace engine

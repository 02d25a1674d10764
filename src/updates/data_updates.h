#pragma once

#include "api/client.h"

namespace updates {

/// Newer data for scanning that the service offers, as it describes it.
struct UpdateOffer {
  std::string version;
  std::string download_url;
  std::string sha256;
  uint64_t size_bytes = 0;
  std::string released_at;

  static constexpr auto fields = record::fields(record::field("version", &UpdateOffer::version),
                                                record::field("download_url", &UpdateOffer::download_url),
                                                record::field("sha256", &UpdateOffer::sha256),
                                                record::field("size_bytes", &UpdateOffer::size_bytes),
                                                record::field("released_at", &UpdateOffer::released_at));
};

/// Nothing when there is nothing newer than the current version. Both fail with the whole message for a
/// person.
Result<std::optional<UpdateOffer>> check_model_update(const api::ApiClient& client,
                                                      const std::string& current);
Result<std::optional<UpdateOffer>> check_signature_update(const api::ApiClient& client,
                                                          const std::string& current);

}  // namespace updates

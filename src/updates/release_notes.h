#pragma once

#include "api/client.h"

namespace updates {

/// One published version, as the service tells it.
struct ReleaseNote {
  std::string version;
  std::string published_at;
  /// In a small markup of lines, which the pages read.
  std::string notes;

  static constexpr auto fields = record::fields(record::field("version", &ReleaseNote::version),
                                                record::field("published_at", &ReleaseNote::published_at),
                                                record::field("notes", &ReleaseNote::notes));
};

/// Every published version, in the service's order. Fails with the whole sentence for a person.
Result<std::vector<ReleaseNote>> get_release_notes(const api::ApiClient& client);

}  // namespace updates

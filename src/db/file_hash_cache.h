#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace db {

/// A file's digests, and what the file looked like when they were computed.
struct CacheEntry {
  std::string hash;
  /// Missing in old rows.
  std::optional<std::string> md5;
  /// Whole seconds since 1970.
  int64_t modified_at = 0;
  uint64_t size = 0;
  /// Nanoseconds since 1970. Missing in old rows.
  std::optional<int64_t> changed_at;
};

}  // namespace db

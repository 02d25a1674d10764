#pragma once

#include <cstdint>
#include <string>

#include "base/record.h"

namespace db {

/// One file in quarantine. The vault keeps it under the same id.
struct QuarantineItem {
  std::string id;
  std::string file_name;
  std::string original_path;
  std::string threat_name;
  std::string severity;
  std::string quarantined_at;
  uint64_t size = 0;

  static constexpr auto fields = record::fields(
      record::field("id", &QuarantineItem::id), record::field("file_name", &QuarantineItem::file_name),
      record::field("original_path", &QuarantineItem::original_path),
      record::field("threat_name", &QuarantineItem::threat_name),
      record::field("severity", &QuarantineItem::severity),
      record::field("quarantined_at", &QuarantineItem::quarantined_at),
      record::field("size", &QuarantineItem::size));
};

}  // namespace db

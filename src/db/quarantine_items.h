#pragma once

#include <cstdint>
#include <string>
#include <string_view>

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

/// What a file is called in its folder for the moment in which it leaves it. Whoever finds it under this name
/// can tell that it is being taken. It keeps its extension: should it ever stay there, scans look at it as
/// before.
std::string name_while_taken(std::string_view id, const std::string& name);

}  // namespace db

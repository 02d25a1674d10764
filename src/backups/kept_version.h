#pragma once

#include <optional>
#include <string>

#include "backups/records.h"

namespace backups {

/// One version that the protection service holds.
struct KeptVersion {
  /// The service's own name for it.
  std::string id;
  std::string original_path;
  uint32_t version = 0;
  uint64_t size_bytes = 0;
  std::string sha256;
  std::string backed_up_at;
  std::string received_at;

  /// The last name of its path; the whole path when that has none.
  std::string file_name() const;

  static constexpr auto fields = record::fields(
      record::field("id", &KeptVersion::id), record::field("original_path", &KeptVersion::original_path),
      record::field("version", &KeptVersion::version), record::field("size_bytes", &KeptVersion::size_bytes),
      record::field("sha256", &KeptVersion::sha256),
      record::field("backed_up_at", &KeptVersion::backed_up_at),
      record::field("received_at", &KeptVersion::received_at));
};

/// The service's answer to a file that it now keeps.
struct Kept {
  KeptVersion version;
  /// The version of the same file that made room for it.
  std::optional<uint32_t> removed;

  static constexpr auto fields =
      record::fields(record::field("version", &Kept::version), record::field("removed", &Kept::removed));
};

/// The same version as pages see it.
BackupEntry entry_of(const KeptVersion& version);

}  // namespace backups

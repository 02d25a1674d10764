/*
 * Turns what the protection service tells of a version into an entry for pages.
 */
#include "backups/kept_version.h"

#include "backups/original_file.h"

namespace backups {

std::string KeptVersion::file_name() const {
  const std::string name = name_of(original_path);
  return name.empty() ? original_path : name;
}

// backup_path, owner and mount keep their defaults, as a KeptVersion has none.
BackupEntry entry_of(const KeptVersion& version) {
  return {.original_path = version.original_path,
          .file_name = version.file_name(),
          .size_bytes = version.size_bytes,
          .backed_up_at = version.backed_up_at,
          .version = version.version};
}

}  // namespace backups

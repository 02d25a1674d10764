#include "backups/kept_version.h"

#include "backups/original_file.h"
#include "base/hasher.h"

namespace backups {

std::string KeptVersion::file_name() const {
  const std::string name = name_of(original_path);
  return name.empty() ? original_path : name;
}

BackupEntry entry_of(const KeptVersion& version) {
  return {.original_path = version.original_path,
          .file_name = version.file_name(),
          .size_bytes = version.size_bytes,
          .backed_up_at = version.backed_up_at,
          .version = version.version};
}

Result<std::string> sha256_of(const std::filesystem::path& file) {
  const OpenFile opened = TRY(files::open_regular(file));
  hasher::Sha256 digest;
  std::string piece(64 * 1024, '\0');
  while (const std::size_t count = TRY(files::read_piece(opened, piece)))
    digest.update({piece.data(), count});
  return digest.finish();
}

}  // namespace backups

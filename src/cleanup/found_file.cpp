/*
 * Builds the record of a file that was found, and later compares that record with the disk.
 */
#include "cleanup/found_file.h"

#include "base/hasher.h"

namespace cleanup {

FoundFile FoundFile::make(const std::filesystem::path& path, uint64_t size, times::Time modified_at) {
  constexpr std::size_t kIdLength = 16;
  // Only the path is hashed, so a file keeps its id from one search to the next even when its
  // content changes.
  const std::string digest = hasher::sha256_bytes(path.native());
  return {.id = digest.substr(0, kIdLength),
          .path = path,
          .name = path.filename(),
          .folder = path.parent_path(),
          .size_bytes = size,
          .modified = times::rfc3339(modified_at),
          .modified_at = modified_at};
}

bool FoundFile::unchanged() const {
  const auto facts = files::facts(path, files::Links::Refuse);
  return facts.ok() && facts->is_regular && facts->size == size_bytes && facts->modified == modified_at;
}

}  // namespace cleanup

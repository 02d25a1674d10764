#pragma once

#include <filesystem>
#include <vector>

#include "base/cipher.h"
#include "base/result.h"

/// The file with the key that seals every quarantined file. Without it none of them comes back, so it is
/// never written over.
namespace quarantine::vault_key {

/// The key, and behind it those of before that were kept aside and can be read by now. Fails when there is
/// none.
Result<std::vector<cipher::Key>> read_all(const std::filesystem::path& file);

/// Makes a key when there is none. A file that can't be a key, or that the disk fails to read several times,
/// is kept beside the new one as "NAME.damaged-…"; another failure to read it is one of this call. For one
/// caller at a time.
Result<cipher::Key> read_or_make(const std::filesystem::path& file);

}  // namespace quarantine::vault_key

#pragma once

#include <filesystem>

#include "base/cipher.h"
#include "base/result.h"

/// The file with the one key that seals every quarantined file. Without it none of them comes back, so it is
/// never written over.
namespace quarantine::vault_key {

/// Fails when there is no key, or none that can be read.
Result<cipher::Key> read(const std::filesystem::path& file);

/// Makes a key when there is none. A file that can't be a key is kept beside the new one as
/// "NAME.damaged-…"; one that can't be read is a failure. For one caller at a time.
Result<cipher::Key> read_or_make(const std::filesystem::path& file);

}  // namespace quarantine::vault_key

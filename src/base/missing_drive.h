#pragma once

#include <filesystem>

#include "base/result.h"

/// For files that come back to where a drive was, or an encrypted folder. `mount` is where that was mounted.
/// While nothing is, the file would lie in the empty folder there: readable for everybody, and out of sight
/// once something is mounted over it. Fails then, with a sentence for the person.
Result<> refuse_below_missing_drive(const std::filesystem::path& file, const std::filesystem::path& mount);

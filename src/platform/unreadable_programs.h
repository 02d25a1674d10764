#pragma once

#include <filesystem>

#include "base/files.h"

/// A program runs also when nobody may read it, and malware hides so from whoever looks for it.
namespace platform {

/// Whether it is a file of the person's, who may run but not read it.
bool is_unreadable_program(const files::Facts& file);

/// Gives such a file's owner the right to read it, and opens it for reading. The right stays: whoever
/// quarantines the file or scans it again needs it, too. Every other file stays as it is, and so does one
/// behind another account's link: that is an Io error.
Result<OpenFile> open_unreadable_program(const std::filesystem::path& path);

}  // namespace platform

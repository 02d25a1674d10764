#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>

#include "base/times.h"

/// Old temporary files, which several features delete from the same folders. Other programs work there.
namespace platform {

struct TemporaryFile {
  /// What deleting it frees, in bytes: not its holes, and nothing for a file that has other names too.
  uint64_t size = 0;
  /// When its content, its name or anything else about it changed.
  times::Time changed;
};

/// Finds a file as delete_old_file does, and leaves it alone. Nothing when that calls it none of ours.
std::optional<TemporaryFile> find_temporary_file(const std::filesystem::path& folder,
                                                 const std::filesystem::path& file);

struct Deletion {
  enum Outcome {
    Deleted,
    /// Its content, its name or anything else about it changed too recently.
    TooRecent,
    /// Somebody has it open, or the system keeps it.
    InUse,
    /// Nothing to delete or to count: no regular file, another person's, hidden, behind a link, or what the
    /// environment names.
    NotOurs,
  } outcome;
  /// Of a TemporaryFile.
  uint64_t size = 0;
};

/// Deletes a file for good when it is this person's, nobody has it open, and nothing about it changed after
/// `unchanged_since`. `file` is its path below `folder`. The folder may be reached through links of
/// this person and of root; below it none is followed, nothing is entered that is mounted there, and names
/// that begin with "." are left alone: locks of running programs lie there. So is what a variable of the
/// environment names. Never waits for whoever uses the file.
Deletion delete_old_file(const std::filesystem::path& folder, const std::filesystem::path& file,
                         times::Time unchanged_since);

/// The folder that a variable of the environment ("TEMP", "TMP", "TMPDIR") names for temporary files. Nothing
/// when it is not set, or names something missing, a relative path, the person's home or a folder above it.
std::optional<std::filesystem::path> temporary_folder(const char* variable);

}  // namespace platform

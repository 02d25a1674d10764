#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "backups/records.h"
#include "base/result.h"

namespace backups {

/// All versions of each file, the oldest first, by the file's path. No file is without a version.
using BackupList = std::map<std::string, std::vector<BackupEntry>>;

/// Lies beside a file's copies and has its own path. It is no version.
inline constexpr const char* kPathNote = "original path.txt";

/// The list of the local versions on the disk, beside their copies. One thread at a time.
class BackupIndex {
 public:
  explicit BackupIndex(std::filesystem::path folder);

  /// Every whole copy on the disk that tells whose it is, also one that the list doesn't know: from a crash
  /// or an older list, or because it was away, it may be all that is left of a file.
  BackupList read() const;
  /// Has the copies of this file tell whose they are. Without it they are lost together with the list.
  void note_path(const std::string& original_path) const;
  /// For a file whose last copy is about to go: a copy that is only away must still tell when it comes back.
  void forget_path(const BackupEntry& last) const;

  /// Replaces the list whole: after a failure the disk has the old one.
  Result<> write(const BackupList& list) const;

  /// Where the copy of a version lies.
  std::filesystem::path place_of(const std::string& original_path, uint32_t version) const;

 private:
  /// Adds the copies that the list doesn't name, as far as they tell whose they are.
  void add_unlisted(BackupList& list) const;

  std::filesystem::path folder_;
  std::filesystem::path file_;
};

}  // namespace backups

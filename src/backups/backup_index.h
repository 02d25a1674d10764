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

  /// What the disk has, without versions whose copy is gone. Where this list can't be read, or an earlier one
  /// could not, it also has every other copy that tells whose it is.
  BackupList read();
  /// Has the copies of this file tell whose they are. Without it they are lost together with the list.
  void note_path(const std::string& original_path) const;
  /// For a file whose last copy is gone.
  void forget_path(const std::string& original_path) const;

  /// Replaces the list whole: after a failure the disk has the old one. One that could not be read is set
  /// aside first, as it may tell which copies belong to which file.
  Result<> write(const BackupList& list);

  /// Whether the disk has a list. There must be one before the first copy: copies without any tell that it
  /// was lost.
  bool is_there() const { return is_there_; }

  /// Removes what a crash left: the copies that this list, the one that was read, doesn't name, and paths
  /// without a copy. While there is no list, or one that was set aside, copies stay, as they may be all that
  /// is left of a file.
  void remove_left_over(const BackupList& list) const;

  /// Where the copy of a version lies.
  std::filesystem::path place_of(const std::string& original_path, uint32_t version) const;

 private:
  /// Adds the copies that the list doesn't name, as far as they tell whose they are.
  void add_unlisted(BackupList& list) const;
  /// Whether an earlier list could not be read.
  bool has_set_aside() const;

  std::filesystem::path folder_;
  std::filesystem::path file_;
  bool is_there_ = false;
  /// The list is damaged, or gone while its copies are there.
  bool is_unreadable_ = false;
};

}  // namespace backups

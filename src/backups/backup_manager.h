#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "backups/backup_index.h"
#include "backups/records.h"
#include "base/locked.h"
#include "platform/held_folder.h"

namespace backups {

/// The versions that are kept in this person's own folder: up to five of each file, as plain copies. Any
/// thread may use them, also through a copy of this object. Failures are sentences for the person.
///
/// The person's own file may lie in a folder that falls silent. Whoever hangs there keeps only those waiting
/// who work there, too, and changes nothing any more once `given_up` is requested.
class BackupManager {
 public:
  /// Reads the list, and removes what a crash left: unfinished copies and restores.
  explicit BackupManager(const std::filesystem::path& data_folder);

  /// Fails once an exception may have left the list half changed.
  Result<> check() const;

  struct NewEntry {
    BackupEntry entry;
    /// The version that made room for it.
    std::optional<uint32_t> removed;
  };
  /// Keeps what the file holds now. Of more than five versions the oldest goes, but never `keeping`.
  Result<NewEntry> backup_keeping(const std::filesystem::path& file, std::optional<uint32_t> keeping = {},
                                  const std::stop_token& given_up = {});

  /// Backs up each file that lies directly in the folder. Those that fail are logged and left out. Ends early
  /// when asked to, with those that are done.
  Result<std::vector<BackupEntry>> backup_directory(const std::filesystem::path& folder,
                                                    const std::stop_token& stop);

  /// Brings a version back, the newest unless one is named.
  Result<RestoreOutcome> restore(const std::string& path, std::optional<uint32_t> version, bool keep_current,
                                 const std::stop_token& given_up = {});

  /// For good. It makes room on a full disk.
  Result<> delete_backup(const std::string& path, uint32_t version);

  /// The oldest first; none for a path without any.
  std::vector<BackupEntry> get_file_versions(const std::string& path) const;
  /// The versions of all files, file by file.
  std::vector<BackupEntry> all_versions() const;
  BackupStats get_stats() const;

 private:
  struct Copy;
  struct Kept;
  struct Changes;
  /// Reads what the file holds, unless there is no room for it beside the `others`, which have so many bytes.
  /// `path` is the one that the person named.
  Result<Copy> read(const std::string& path, const platform::FilePlace& file, uint64_t others,
                    const std::stop_token& given_up) const;
  /// Of the versions that make room for the file's next one.
  uint64_t size_of_next_to_go(const std::string& path) const;
  /// Of more than five versions the oldest goes, but never `keeping`. Gives the one that went.
  std::optional<uint32_t> make_room(const std::string& path, uint32_t keeping);

  std::filesystem::path folder_;
  std::shared_ptr<Locked<Kept>> kept_;
};

}  // namespace backups

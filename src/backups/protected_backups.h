#pragma once

#include <filesystem>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "backups/backup_manager.h"
#include "backups/kept_version.h"
#include "base/files.h"

namespace backups {

/// A store of versions that programs of this person can't change. Calls wait for it; a failure is a sentence
/// for the person.
class Vault {
 public:
  virtual ~Vault() = default;
  /// Keeps the content of `file`, which may be no link, as a new version of `original_path`. The version
  /// `keeping` must not make room for it. The store notes its own time unless one is given.
  virtual Result<Kept> keep_file(const std::string& original_path, const std::filesystem::path& file,
                                 std::optional<uint32_t> keeping,
                                 std::optional<std::string> backed_up_at) = 0;
  /// Writes the version's content. What it wrote is worth nothing unless it succeeds.
  virtual Result<> read_into(const KeptVersion& version, const OpenFile& target) = 0;
  /// Every version of every file.
  virtual Result<std::vector<KeptVersion>> list() = 0;
  virtual Result<> remove(const std::string& id) = 0;
};

/// The versions in such a store, with the work of a BackupManager. It keeps nothing itself: any thread may
/// use one.
class ProtectedBackups {
 public:
  explicit ProtectedBackups(Vault& vault) : vault_(vault) {}

  Result<BackupEntry> backup_file(const std::filesystem::path& file);
  Result<std::vector<BackupEntry>> backup_directory(const std::filesystem::path& folder,
                                                    const std::stop_token& stop);
  Result<std::vector<BackupEntry>> list_backups();
  /// The lowest version first.
  Result<std::vector<KeptVersion>> versions_of(const std::string& path);
  Result<std::vector<BackupEntry>> get_file_versions(const std::string& path);
  Result<> delete_backup(const std::string& path, uint32_t version);
  Result<RestoreOutcome> restore(const std::string& path, std::optional<uint32_t> version, bool keep_current,
                                 const std::stop_token& given_up);
  Result<BackupStats> get_stats();

 private:
  Vault& vault_;
};

struct Moved {
  std::size_t moved = 0;
  std::size_t left = 0;
};
/// Moves the local versions into the store, the oldest of each file first. What can't be moved, or isn't when
/// it is asked to stop, stays where it is.
Moved move_into_protected(BackupManager& local, Vault& vault, const std::stop_token& stop);

}  // namespace backups

#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "backups/backup_manager.h"
#include "base/clock.h"
#include "base/locked.h"
#include "protection_service/link.h"

/// Earlier versions of files that the person chose.
namespace backups {

/// The backups, wherever they are: with the protection service while that answers, otherwise in this person's
/// own folder. What lies there moves to the service once it can. Any thread may use it, and waits for the
/// work. One that hangs in the person's folder keeps only those waiting who work there, too, and changes
/// nothing any more once `given_up` is requested. Failures are sentences for the person.
class Backups {
 public:
  Backups(std::filesystem::path data_folder, std::shared_ptr<protection_service::ServiceLink> link,
          std::stop_token stop, const Clock& clock = system_clock());

  /// Reads the list, and removes what a crash left unfinished. Everything else does so, too, if it comes
  /// first.
  void open_local();

  Result<BackupEntry> backup_file(const std::string& path, const std::stop_token& given_up);
  Result<std::vector<BackupEntry>> backup_directory(const std::string& path, const std::stop_token& stop);
  Result<std::vector<BackupEntry>> list();
  Result<std::vector<BackupEntry>> versions_of(const std::string& path);
  Result<> remove(const std::string& path, uint32_t version);
  Result<RestoreOutcome> restore(const std::string& path, std::optional<uint32_t> version, bool keep_current,
                                 const std::stop_token& given_up);
  Result<BackupStats> stats();

 private:
  Result<BackupManager> local();
  /// Where the next operation works. Moves the local versions when it is time to.
  bool is_protected();

  const std::filesystem::path data_folder_;
  const std::shared_ptr<protection_service::ServiceLink> link_;
  const std::stop_token stop_;
  const Clock& clock_;
  /// Locked only until it is there.
  Locked<std::optional<BackupManager>> local_;
  /// When moving was last begun. Locked while it goes on.
  Locked<std::optional<times::Time>> last_move_;
};

}  // namespace backups

#pragma once

#include <filesystem>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "base/record.h"
#include "base/times.h"
#include "protection_service/link.h"

namespace performance {

struct RestorePointInfo {
  std::string description;
  std::string creation_time;
  uint64_t sequence_number = 0;

  static constexpr auto fields =
      record::fields(record::field("description", &RestorePointInfo::description),
                     record::field("creation_time", &RestorePointInfo::creation_time),
                     record::field("sequence_number", &RestorePointInfo::sequence_number));
};

/// What the earlier versions of the person's files come to.
struct BackupStatusInfo {
  uint64_t files_backed_up = 0;
  uint64_t versions = 0;
  uint64_t total_size_bytes = 0;
  /// When the newest version was made.
  std::optional<std::string> latest_backup_at;
  /// False when there may be more than was counted.
  bool complete = true;
  /// This computer has none to list.
  std::string restore_points_status = "failed";
  std::vector<RestorePointInfo> restore_points;

  static constexpr auto fields =
      record::fields(record::field("files_backed_up", &BackupStatusInfo::files_backed_up),
                     record::field("versions", &BackupStatusInfo::versions),
                     record::field("total_size_bytes", &BackupStatusInfo::total_size_bytes),
                     record::field("latest_backup_at", &BackupStatusInfo::latest_backup_at),
                     record::field("complete", &BackupStatusInfo::complete),
                     record::field("restore_points_status", &BackupStatusInfo::restore_points_status),
                     record::field("restore_points", &BackupStatusInfo::restore_points));
};

/// Counts a folder that holds a folder of versions for each file. Ends at `deadline` or when `stop` is
/// requested, and then is incomplete.
BackupStatusInfo count_backups(const std::filesystem::path& folder, times::Time deadline,
                               const std::stop_token& stop);

/// The versions that the protection service keeps or, where there is none or it doesn't tell, those in the
/// folder. Takes some seconds at most, and may wait for the service.
BackupStatusInfo backup_status(const std::filesystem::path& folder, protection_service::ServiceLink& link,
                               const std::stop_token& stop);

}  // namespace performance

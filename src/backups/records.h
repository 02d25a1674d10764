#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/record.h"

namespace backups {

/// One kept version of one file.
struct BackupEntry {
  std::string original_path;
  /// Of the copy; empty where the protection service has it.
  std::string backup_path;
  std::string file_name;
  uint64_t size_bytes = 0;
  std::string backed_up_at;
  /// Counted from 1 for each file.
  uint32_t version = 0;
  /// The account that the file belonged to, if that was neither the person nor root: it knew this version.
  std::optional<uint32_t> owner;
  /// Where that was mounted on which the file lay. Older versions don't know it.
  std::optional<std::string> mount;

  static constexpr auto fields = record::fields(record::field("original_path", &BackupEntry::original_path),
                                                record::field("backup_path", &BackupEntry::backup_path),
                                                record::field("file_name", &BackupEntry::file_name),
                                                record::field("size_bytes", &BackupEntry::size_bytes),
                                                record::field("backed_up_at", &BackupEntry::backed_up_at),
                                                record::field("version", &BackupEntry::version),
                                                record::left_out("owner", &BackupEntry::owner),
                                                record::left_out("mount", &BackupEntry::mount));
};

/// How many versions of a file are kept at least.
inline constexpr uint64_t kMaxVersions = 5;

struct BackupStats {
  uint64_t total_files = 0;
  uint64_t total_versions = 0;
  uint64_t total_size_bytes = 0;
  /// Empty where the protection service has them.
  std::string backup_dir;
  uint64_t max_versions = kMaxVersions;
  /// Whether the protection service has them.
  bool is_protected = false;
  /// 0 where versions are limited by their number alone.
  uint32_t all_kept_for_days = 0;
  /// Versions in this person's folder that could not be moved to the service yet.
  uint64_t not_moved = 0;

  static constexpr auto fields =
      record::fields(record::field("total_files", &BackupStats::total_files),
                     record::field("total_versions", &BackupStats::total_versions),
                     record::field("total_size_bytes", &BackupStats::total_size_bytes),
                     record::field("backup_dir", &BackupStats::backup_dir),
                     record::field("max_versions", &BackupStats::max_versions),
                     record::field("protected", &BackupStats::is_protected),
                     record::field("all_kept_for_days", &BackupStats::all_kept_for_days),
                     record::field("not_moved", &BackupStats::not_moved));
};

/// What a restore did, so that it can be undone.
struct RestoreOutcome {
  uint32_t version = 0;
  /// The version that holds what the file held before.
  std::optional<uint32_t> kept_as;
  /// Whether that one is new.
  bool kept_new = false;
  /// The version that made room for it.
  std::optional<uint32_t> removed;
  /// The file held the chosen version already.
  bool unchanged = false;
  /// Why what the file holds could not be kept. Then nothing was restored.
  std::optional<std::string> could_not_keep;
  /// It was not kept, as the person chose.
  bool not_kept = false;

  static constexpr auto fields = record::fields(
      record::field("version", &RestoreOutcome::version), record::field("kept_as", &RestoreOutcome::kept_as),
      record::field("kept_new", &RestoreOutcome::kept_new),
      record::field("removed", &RestoreOutcome::removed),
      record::field("unchanged", &RestoreOutcome::unchanged),
      record::field("could_not_keep", &RestoreOutcome::could_not_keep),
      record::field("not_kept", &RestoreOutcome::not_kept));
};

}  // namespace backups

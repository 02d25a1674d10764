#pragma once

#include <array>
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "base/record.h"
#include "shell/commands.h"

/// Tells whether somebody changed the program's own files since this version first ran.
namespace integrity {

enum class IntegrityStatus { Ok, Modified, Missing };
constexpr std::array<std::pair<IntegrityStatus, std::string_view>, 3> names(IntegrityStatus) {
  return {{{IntegrityStatus::Ok, "Ok"},
           {IntegrityStatus::Modified, "Modified"},
           {IntegrityStatus::Missing, "Missing"}}};
}

/// One file against its fingerprint, a SHA-256.
struct IntegrityCheck {
  std::string file;
  std::string expected_hash;
  /// Empty for a file that can't be read.
  std::string actual_hash;
  IntegrityStatus status = IntegrityStatus::Ok;

  static constexpr auto fields =
      record::fields(record::field("file", &IntegrityCheck::file),
                     record::field("expected_hash", &IntegrityCheck::expected_hash),
                     record::field("actual_hash", &IntegrityCheck::actual_hash),
                     record::field("status", &IntegrityCheck::status));
};

struct IntegrityReport {
  std::vector<IntegrityCheck> checks;
  uint64_t total = 0;
  uint64_t passed = 0;
  uint64_t failed = 0;
  /// A file failed, or a suspicious process runs.
  bool tampered = false;
  /// Running programs that can look into others or change them.
  std::vector<std::string> suspicious_processes;

  static constexpr auto fields = record::fields(
      record::field("checks", &IntegrityReport::checks), record::field("total", &IntegrityReport::total),
      record::field("passed", &IntegrityReport::passed), record::field("failed", &IntegrityReport::failed),
      record::field("tampered", &IntegrityReport::tampered),
      record::field("suspicious_processes", &IntegrityReport::suspicious_processes));
};

/// Whether a process of this name is a tool that can look into other programs or change them.
bool is_inspection_tool(std::string_view process_name);

/// The program's files and their fingerprints, which are kept in the data folder. Commands reach it as
/// Locked<SelfProtection>; every operation may read whole files.
class SelfProtection {
 public:
  /// Recalls the fingerprints of before; none when they can't be read.
  explicit SelfProtection(const std::filesystem::path& data_folder);

  /// Whether every monitored file has its fingerprint. None has where the program was moved to another
  /// folder.
  bool has_baseline() const;
  void monitor_own_install();
  void add_monitored_file(std::filesystem::path path);

  /// Fingerprints every monitored file anew, and stores that.
  Result<> build_baseline();
  IntegrityReport verify_integrity() const;

 private:
  std::filesystem::path baseline_path_;
  std::vector<std::filesystem::path> monitored_files_;
  std::map<std::string, std::string> baseline_;
};

void add_commands(shell::Commands& commands);

}  // namespace integrity

#include "backups/backups.h"

#include "backups/service_vault.h"
#include "base/logging.h"

namespace backups {

namespace {

using namespace std::chrono_literals;

constexpr auto kBetweenMoves = 600s;

}  // namespace

Backups::Backups(std::filesystem::path data_folder, std::shared_ptr<protection_service::ServiceLink> link,
                 std::stop_token stop, const Clock& clock)
    : data_folder_(std::move(data_folder)), link_(std::move(link)), stop_(std::move(stop)), clock_(clock) {}

void Backups::open_local() { local().ignore(); }

Result<Backups::Local::Held> Backups::local() {
  auto held = TRY(local_.lock());
  if (!*held) held->emplace(data_folder_);
  return held;
}

bool Backups::is_protected() {
  if (!link_->delegated()) return false;
  const auto held = local();
  if (!held.ok()) return true;
  BackupManager& manager = ***held;
  if (manager.get_stats().total_versions == 0) return true;
  const auto last = last_move_.lock_anyway();
  const times::Time now = clock_.now();
  // A clock that was set back must not put it off for years.
  if (*last && now >= **last && now - **last < kBetweenMoves) return true;
  *last = now;
  ServiceVault vault(*link_);
  const Moved done = move_into_protected(manager, vault, stop_);
  logging::info("Backups: {} version(s) moved where they are protected, {} left in the old folder",
                done.moved, done.left);
  return true;
}

Result<BackupEntry> Backups::backup_file(const std::string& path) {
  if (ServiceVault vault(*link_); is_protected()) return ProtectedBackups(vault).backup_file(path);
  const auto manager = TRY(local());
  return TRY((*manager)->backup_keeping(path)).entry;
}

Result<std::vector<BackupEntry>> Backups::backup_directory(const std::string& path) {
  if (ServiceVault vault(*link_); is_protected())
    return ProtectedBackups(vault).backup_directory(path, stop_);
  const auto manager = TRY(local());
  return (*manager)->backup_directory(path, stop_);
}

Result<std::vector<BackupEntry>> Backups::list() {
  if (ServiceVault vault(*link_); is_protected()) return ProtectedBackups(vault).list_backups();
  const auto manager = TRY(local());
  return (*manager)->all_versions();
}

Result<std::vector<BackupEntry>> Backups::versions_of(const std::string& path) {
  if (ServiceVault vault(*link_); is_protected()) return ProtectedBackups(vault).get_file_versions(path);
  const auto manager = TRY(local());
  return (*manager)->get_file_versions(path);
}

Result<> Backups::remove(const std::string& path, uint32_t version) {
  if (ServiceVault vault(*link_); is_protected()) return ProtectedBackups(vault).delete_backup(path, version);
  const auto manager = TRY(local());
  return (*manager)->delete_backup(path, version);
}

Result<RestoreOutcome> Backups::restore(const std::string& path, std::optional<uint32_t> version,
                                        bool keep_current) {
  if (ServiceVault vault(*link_); is_protected())
    return ProtectedBackups(vault).restore(path, version, keep_current);
  const auto manager = TRY(local());
  return (*manager)->restore(path, version, keep_current);
}

Result<BackupStats> Backups::stats() {
  if (ServiceVault vault(*link_); is_protected()) {
    BackupStats stats = TRY(ProtectedBackups(vault).get_stats());
    const auto manager = local();
    if (manager.ok()) stats.not_moved = (**manager)->get_stats().total_versions;
    return stats;
  }
  const auto manager = TRY(local());
  return (*manager)->get_stats();
}

}  // namespace backups

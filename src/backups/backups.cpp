/*
 * Sends each backup operation either to the protection service, through a ServiceVault, or to a
 * BackupManager over the person's own folder. The choice is made anew by is_protected() when an
 * operation starts, and that same call moves local versions to the service when a move is due. The
 * local manager is made on first use and kept behind a lock; the time of the last move sits behind
 * another, which is held while a move runs.
 */
#include "backups/backups.h"

#include "backups/service_vault.h"
#include "base/logging.h"

namespace backups {

namespace {

using namespace std::chrono_literals;

// Counted from the start of a move, not its end: after one begun at 12:00:00, a call at 12:09:59
// skips moving and one at 12:10:00 moves again.
constexpr auto kBetweenMoves = 600s;

}  // namespace

Backups::Backups(std::filesystem::path data_folder, std::shared_ptr<protection_service::ServiceLink> link,
                 std::stop_token stop, const Clock& clock)
    : data_folder_(std::move(data_folder)), link_(std::move(link)), stop_(std::move(stop)), clock_(clock) {}

// A failure can be dropped here, since later operations that need the folder run check() again and
// return their own.
void Backups::open_local() { local().ignore(); }

Result<BackupManager> Backups::local() {
  const auto held = TRY(local_.lock());
  if (!*held) held->emplace(data_folder_);
  TRY((*held)->check());
  // Hands out a copy, so the lock is let go before the caller starts its work.
  return **held;
}

bool Backups::is_protected() {
  if (!link_->delegated()) return false;
  Result<BackupManager> manager = local();
  // Still true when the folder can't be read or is empty: new work goes to the service anyway,
  // there is just nothing to move.
  if (!manager.ok() || manager->get_stats().total_versions == 0) return true;
  // Taken before the clock is read, so two threads can't both find the same move due: the second
  // waits, then compares with the time that the first one set.
  const auto last = last_move_.lock_anyway();
  const times::Time now = clock_.now();
  // A clock that was set back must not put it off for years.
  if (*last && now >= **last && now - **last < kBetweenMoves) return true;
  *last = now;
  ServiceVault vault(*link_);
  const Moved done = move_into_protected(*manager, vault, stop_);
  logging::info("Backups: {} version(s) moved where they are protected, {} left in the old folder",
                done.moved, done.left);
  return true;
}

Result<BackupEntry> Backups::backup_file(const std::string& path, const std::stop_token& given_up) {
  if (ServiceVault vault(*link_); is_protected()) return ProtectedBackups(vault).backup_file(path);
  return TRY(TRY(local()).backup_keeping(path, {}, given_up)).entry;
}

Result<std::vector<BackupEntry>> Backups::backup_directory(const std::string& path,
                                                           const std::stop_token& stop) {
  if (ServiceVault vault(*link_); is_protected()) return ProtectedBackups(vault).backup_directory(path, stop);
  return TRY(local()).backup_directory(path, stop);
}

Result<std::vector<BackupEntry>> Backups::list() {
  if (ServiceVault vault(*link_); is_protected()) return ProtectedBackups(vault).list_backups();
  return TRY(local()).all_versions();
}

Result<std::vector<BackupEntry>> Backups::versions_of(const std::string& path) {
  if (ServiceVault vault(*link_); is_protected()) return ProtectedBackups(vault).get_file_versions(path);
  return TRY(local()).get_file_versions(path);
}

Result<> Backups::remove(const std::string& path, uint32_t version) {
  if (ServiceVault vault(*link_); is_protected()) return ProtectedBackups(vault).delete_backup(path, version);
  return TRY(local()).delete_backup(path, version);
}

Result<RestoreOutcome> Backups::restore(const std::string& path, std::optional<uint32_t> version,
                                        bool keep_current, const std::stop_token& given_up) {
  if (ServiceVault vault(*link_); is_protected())
    return ProtectedBackups(vault).restore(path, version, keep_current, given_up);
  return TRY(local()).restore(path, version, keep_current, given_up);
}

Result<BackupStats> Backups::stats() {
  if (ServiceVault vault(*link_); is_protected()) {
    BackupStats stats = TRY(ProtectedBackups(vault).get_stats());
    const auto manager = local();
    // Counted apart from the totals, which cover the service alone. If the folder can't be read,
    // not_moved stays 0 and the rest is still told.
    if (manager.ok()) stats.not_moved = manager->get_stats().total_versions;
    return stats;
  }
  return TRY(local()).get_stats();
}

}  // namespace backups

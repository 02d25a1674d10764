#pragma once

#include <memory>

#include "base/tasks.h"
#include "protection/monitors/archive_scans.h"
#include "protection/monitors/changed_files.h"
#include "protection/monitors/file_checker.h"
#include "protection/monitors/quarantine_retries.h"
#include "protection/monitors/scanned_until.h"

namespace monitors {

/// The life of the thread "realtime-scan": scans one changed file after the other, settles what the scans of
/// archives gave too, tries again what could not be quarantined or read, and has the cloud service asked
/// meanwhile.
class ScanLoop {
 public:
  ScanLoop(scans::Services services, std::shared_ptr<ChangedFiles> changed,
           std::shared_ptr<ArchiveScans> archives, std::shared_ptr<ScannedUntil> scanned_until,
           std::shared_ptr<RealtimeCloud> cloud, Tasks::Start start_thread);

  /// Until the queues are closed or `stop` is requested. Closes them at its end, whatever ended it.
  void run(const std::stop_token& stop);

 private:
  void turn(const std::stop_token& stop);
  bool is_finished();
  void settle(const std::string& path, std::optional<engine::FileScanResult> result,
              const std::stop_token& stop);
  std::optional<platform::ToldUntil> scanned_until();
  void note_progress(Moment now);
  void ask_cloud(Moment now);
  void save_cache(Moment now);
  std::optional<Moment> wake_up_at();

  const scans::Services services_;
  const std::shared_ptr<ChangedFiles> changed_;
  const std::shared_ptr<ArchiveScans> archives_;
  const std::shared_ptr<ScannedUntil> scanned_until_;
  const Tasks::Start start_thread_;
  const std::shared_ptr<RealtimeCloud> cloud_;
  FileChecker checker_{services_, *cloud_, changed_};
  QuarantineRetries retries_;
  /// When to note that everything is scanned; nothing once it is.
  std::optional<Moment> note_progress_at_ = Moment();
  /// When the cache is written; nothing while it holds nothing new.
  std::optional<Moment> save_cache_at_;
  /// Whether the end came in the middle of a file.
  bool was_cut_short_ = false;
};

}  // namespace monitors

#include "protection/monitors/file_watcher.h"

#include <fmt/format.h>

#include "api/client.h"
#include "base/logging.h"
#include "platform/personal_folders.h"
#include "protection/monitors/scan_loop.h"

namespace monitors {

namespace {

/// Starts the threads that scan what changes.
class ScanThreads {
 public:
  ScanThreads(scans::Services services, std::shared_ptr<ChangedFiles> changed, ScannedUntil scanned_until,
              Tasks::Start start_thread)
      : services_(std::move(services)),
        changed_(std::move(changed)),
        scanned_until_(std::move(scanned_until)),
        start_thread_(std::move(start_thread)) {}

  /// Does nothing once they run. Not from two threads at a time.
  Result<> start() {
    if (are_there_) return {};
    if (archives_ == nullptr) {
      const auto archives = std::make_shared<ArchiveScans>();
      TRY(start_thread_("archive-scan",
                        [archives, services = services_, changed = changed_](const std::stop_token& stop) {
                          archives->run(services, *changed, stop);
                        }));
      archives_ = archives;
    }
    TRY(start_thread_("realtime-scan", [archives = archives_, services = services_, changed = changed_,
                                        until = scanned_until_,
                                        start = start_thread_](const std::stop_token& stop) {
      ScanLoop(services, changed, archives, until, start).run(stop);
    }));
    are_there_ = true;
    return {};
  }

 private:
  const scans::Services services_;
  const std::shared_ptr<ChangedFiles> changed_;
  const ScannedUntil scanned_until_;
  const Tasks::Start start_thread_;
  std::shared_ptr<ArchiveScans> archives_;
  bool are_there_ = false;
};

}  // namespace

std::vector<std::filesystem::path> FileWatcher::get_watch_paths() {
  using platform::PersonalFolder;
  return {platform::personal_folder(PersonalFolder::Downloads),
          platform::personal_folder(PersonalFolder::Desktop),
          platform::personal_folder(PersonalFolder::Documents), "/tmp"};
}

Coverage FileWatcher::coverage(db::Database&) const {
  const std::string_view asking =
      api::has_cloud_service() ? ", and asks Quelvane's threat database about programs and scripts" : "";
  return {
      .watches = as_texts(get_watch_paths()),
      .how = fmt::format("Checks each file as it is created or changed in these folders{}. A known threat "
                         "is moved to quarantine; anything else suspicious is reported for you to decide.",
                         asking)};
}

Result<> FileWatcher::start_with_paths(const std::vector<std::filesystem::path>& folders,
                                       scans::Services services) {
  if (is_running()) return {};
  for (Side* side : {&here_, &elsewhere_}) {
    const Result<> started = side->start(folders, services, *events_, *tasks_);
    if (started.ok()) continue;
    for (Side* failed : {&here_, &elsewhere_}) failed->let_go();
    return started;
  }
  for (const std::filesystem::path& folder : folders) logging::info("Monitoring: {}", folder.native());
  logging::info("Real-time file watcher started");
  return {};
}

/// On most computers nothing lies elsewhere, and no thread is there for it.
Result<> FileWatcher::Side::start(const std::vector<std::filesystem::path>& folders,
                                  const scans::Services& services, platform::FileEvents& events,
                                  Tasks& tasks) {
  let_go();
  changed = std::make_shared<ChangedFiles>();
  const ScannedUntil scanned_until(services.store, reach);
  const bool is_here = reach == platform::Reach::Here;
  const auto threads = std::make_shared<ScanThreads>(services, changed, scanned_until,
                                                     is_here ? tasks.awaited() : tasks.unawaited());
  if (is_here) TRY(error::or_tell("Failed to start the real-time scanner", threads->start()));
  const auto tell_failure = [](const platform::UnwatchedFolder& unwatched) {
    logging::warn("Failed to watch {}: {}", unwatched.folder.native(), unwatched.error.message);
  };
  watch = TRY(error::or_tell(
      "Failed to create file watcher",
      events.watch(folders,
                   {.events =
                        [threads, changed = changed](const auto& events) {
                          threads->start().ignore();
                          changed->hear(events);
                        },
                    .unwatched = tell_failure,
                    .told_until =
                        [threads, changed = changed](const auto& until) {
                          threads->start().ignore();
                          changed->heard_until(until);
                        }},
                   scanned_until.since(), reach)));
  return {};
}

void FileWatcher::stop() {
  for (Side* side : {&here_, &elsewhere_}) side->stop();
  logging::info("Real-time file watcher stopped");
}

void FileWatcher::finish() {
  for (Side* side : {&here_, &elsewhere_}) side->finish();
  logging::info("Real-time file watcher works off what waits");
}

void FileWatcher::Side::stop() {
  let_go();
  if (const auto last = finishing.lock()) last->close();
}

void FileWatcher::Side::finish() {
  const bool may_have_changes = reach == platform::Reach::Here || (is_running() && changed->has_heard());
  if (!is_running() || !may_have_changes) return let_go();
  changed->finish(std::move(watch));
  finishing = changed;
  changed.reset();
}

void FileWatcher::Side::let_go() {
  watch.reset();
  if (changed != nullptr) changed->close();
  changed.reset();
}

std::vector<platform::UnwatchedFolder> FileWatcher::unwatched() const {
  return all_unwatched({here_.watch.get(), elsewhere_.watch.get()});
}

}  // namespace monitors

#include "protection/monitors/file_watcher.h"

#include <fmt/format.h>

#include "api/client.h"
#include "base/logging.h"
#include "platform/personal_folders.h"
#include "protection/monitors/scan_loop.h"

namespace monitors {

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

Result<> FileWatcher::start_scanning(scans::Services services, const ScannedUntil& scanned_until) {
  changed_ = std::make_shared<ChangedFiles>();
  const auto archives = std::make_shared<ArchiveScans>();
  TRY(tasks_->start("archive-scan", [=, changed = changed_](const std::stop_token& stop) {
    archives->run(services, *changed, changed->archives(), stop);
  }));
  TRY(tasks_->start("distant-scan", [=, changed = changed_](const std::stop_token& stop) {
    archives->run(services, *changed, changed->distant(), stop);
  }));
  return tasks_->start("realtime-scan", [=, changed = changed_, tasks = tasks_](const std::stop_token& stop) {
    ScanLoop(services, changed, archives, scanned_until, *tasks).run(stop);
  });
}

Result<> FileWatcher::start_with_paths(const std::vector<std::filesystem::path>& folders,
                                       scans::Services services) {
  if (is_running()) return {};
  let_go();
  ScannedUntil scanned_until(services.store);
  const auto since = scanned_until.begin();
  const Result<> scanning = start_scanning(std::move(services), scanned_until);
  if (!scanning.ok()) {
    scanned_until.ended(std::nullopt);
    let_go();
    return error::config("Failed to start the real-time scanner: " + scanning.error().message);
  }
  auto watch = events_->watch(
      folders,
      {.events = [changed = changed_](const auto& events) { changed->hear(events); },
       .unwatched =
           [](const platform::UnwatchedFolder& unwatched) {
             logging::warn("Failed to watch {}: {}", unwatched.folder.native(), unwatched.error.message);
           },
       .told_until = [changed = changed_](const auto& until) { changed->heard_until(until); }},
      since);
  if (!watch.ok()) {
    let_go();
    return error::config("Failed to create file watcher: " + watch.error().message);
  }
  watch_ = std::move(watch).value();
  for (const std::filesystem::path& folder : folders) logging::info("Monitoring: {}", folder.native());
  logging::info("Real-time file watcher started");
  return {};
}

void FileWatcher::stop() {
  let_go();
  if (const auto finishing = finishing_.lock()) finishing->close();
  logging::info("Real-time file watcher stopped");
}

void FileWatcher::finish() {
  if (!is_running()) return let_go();
  changed_->finish(std::move(watch_));
  finishing_ = changed_;
  changed_.reset();
  logging::info("Real-time file watcher works off what waits");
}

void FileWatcher::let_go() {
  watch_.reset();
  if (changed_ != nullptr) changed_->close();
  changed_.reset();
}

std::vector<platform::UnwatchedFolder> FileWatcher::unwatched() const {
  return watch_ == nullptr ? std::vector<platform::UnwatchedFolder>() : watch_->unwatched();
}

}  // namespace monitors

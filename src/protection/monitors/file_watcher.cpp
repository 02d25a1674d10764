#include "protection/monitors/file_watcher.h"

#include "base/logging.h"
#include "engine/path_rules.h"
#include "platform/personal_folders.h"
#include "protection/monitors/scan_loop.h"

namespace monitors {

namespace {

bool brings_content(platform::FileEventKind kind) {
  using enum platform::FileEventKind;
  return kind != Removed && kind != RenamedFrom && kind != FolderRenamed;
}

/// A pipe is not even opened: that would let whoever waits at its other end go on.
bool is_plain_file(const std::filesystem::path& path) {
  const Result<files::Facts> facts = files::facts(path, files::Links::Refuse);
  return facts.ok() && facts->is_regular;
}

void take_in(PathQueue& queue, const std::vector<platform::FileEvent>& events) {
  for (const platform::FileEvent& event : events) {
    if (!brings_content(event.kind) || !is_plain_file(event.path)) continue;
    queue.push(event.path, engine::quick_scan_wants(event.path));
  }
}

}  // namespace

std::vector<std::filesystem::path> FileWatcher::get_watch_paths() {
  using platform::PersonalFolder;
  return {platform::personal_folder(PersonalFolder::Downloads),
          platform::personal_folder(PersonalFolder::Desktop),
          platform::personal_folder(PersonalFolder::Documents), "/tmp"};
}

Result<> FileWatcher::start_with_paths(const std::vector<std::filesystem::path>& folders,
                                       WatcherServices services) {
  if (is_running()) return {};
  let_go();
  auto queue = std::make_shared<PathQueue>();
  auto alerts = std::make_shared<Alerts>(services.store);
  const Result<> scanning = tasks_->start("realtime-scan", [queue, alerts, services = std::move(services),
                                                            tasks = tasks_](const std::stop_token& stop) {
    ScanLoop(services, queue, alerts, *tasks).run(stop);
  });
  if (!scanning.ok()) {
    return error::config("Failed to start the real-time scanner: " + scanning.error().message);
  }
  queue_ = queue;
  alerts_ = alerts;
  auto watch =
      events_->watch(folders, {.events = [queue](const auto& events) { take_in(*queue, events); },
                               .unwatched =
                                   [](const platform::UnwatchedFolder& unwatched) {
                                     logging::warn("Failed to watch {}: {}", unwatched.folder.native(),
                                                   unwatched.error.message);
                                   }});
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
  logging::info("Real-time file watcher stopped");
}

void FileWatcher::let_go() {
  watch_.reset();
  if (queue_ != nullptr) queue_->close();
  queue_.reset();
  alerts_.reset();
}

std::vector<platform::UnwatchedFolder> FileWatcher::unwatched() const {
  return watch_ == nullptr ? std::vector<platform::UnwatchedFolder>() : watch_->unwatched();
}

}  // namespace monitors

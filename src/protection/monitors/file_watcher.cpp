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

Result<> FileWatcher::start_with_paths(const std::vector<std::filesystem::path>& folders,
                                       scans::Services services) {
  if (is_running()) return {};
  let_go();
  for (const auto reach : {platform::Reach::Here, platform::Reach::Elsewhere}) {
    const Result<> started = start_side(reach, folders, services);
    if (started.ok()) continue;
    let_go();
    return started;
  }
  for (const std::filesystem::path& folder : folders) logging::info("Monitoring: {}", folder.native());
  logging::info("Real-time file watcher started");
  return {};
}

Result<> FileWatcher::start_side(platform::Reach reach, const std::vector<std::filesystem::path>& folders,
                                 const scans::Services& services) {
  const auto changed = std::make_shared<ChangedFiles>();
  sides_.push_back({changed, nullptr});
  const ScannedUntil scanned_until(services.store, reach);
  const bool is_here = reach == platform::Reach::Here;
  const auto scan = [=, start = is_here ? tasks_->awaited() : tasks_->unawaited()]() -> Result<> {
    const auto archives = std::make_shared<ArchiveScans>();
    TRY(start("archive-scan", [=](const std::stop_token& stop) { archives->run(services, *changed, stop); }));
    return start("realtime-scan", [=](const std::stop_token& stop) {
      ScanLoop(services, changed, archives, scanned_until, start).run(stop);
    });
  };
  if (is_here) TRY(error::or_tell("Failed to start the real-time scanner", scan()));
  sides_.back().watch = TRY(
      error::or_tell("Failed to create file watcher",
                     events_->watch(folders,
                                    {.begin =
                                         [=] {
                                           if (!is_here) scan().ignore();
                                         },
                                     .events = [=](const auto& events) { changed->hear(events); },
                                     .unwatched =
                                         [](const platform::UnwatchedFolder& unwatched) {
                                           logging::warn("Failed to watch {}: {}", unwatched.folder.native(),
                                                         unwatched.error.message);
                                         },
                                     .told_until = [=](const auto& until) { changed->heard_until(until); }},
                                    scanned_until.since(), reach)));
  return {};
}

void FileWatcher::stop() {
  let_go();
  if (const auto finishing = finishing_.lock()) finishing->close();
  logging::info("Real-time file watcher stopped");
}

void FileWatcher::finish() {
  if (!is_running()) return let_go();
  Side here = std::move(sides_.front());
  sides_.erase(sides_.begin());
  let_go();
  here.changed->finish(std::move(here.watch));
  finishing_ = here.changed;
  logging::info("Real-time file watcher works off what waits");
}

void FileWatcher::let_go() {
  for (Side& side : std::exchange(sides_, {})) {
    side.watch.reset();
    side.changed->close();
  }
}

std::vector<platform::UnwatchedFolder> FileWatcher::unwatched() const { return all_unwatched(sides_); }

}  // namespace monitors

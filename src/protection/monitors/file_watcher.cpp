/*
 * Connects the watching of folders with the threads that scan what changed. side_maker() gives
 * `sides_` a recipe for one side: a ChangedFiles that hears the events, and two threads that empty
 * its queues, one for archives and one for the rest. stop() ends the sides and whatever finish()
 * left running; finish() hands the local watches to their ChangedFiles, so that the changes made
 * so far are still scanned.
 */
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
  // A second start changes nothing: the folders watched already stay, and the new ones are not
  // added.
  if (is_running()) return {};
  TRY(sides_.start(folders, "Failed to create file watcher", side_maker(services)));
  for (const std::filesystem::path& folder : folders) logging::info("Monitoring: {}", folder.native());
  logging::info("Real-time file watcher started");
  return {};
}

FileWatcher::Sides::Make FileWatcher::side_maker(const scans::Services& services) {
  const auto tell = [](const platform::UnwatchedFolder& unwatched) {
    logging::warn("Failed to watch {}: {}", unwatched.folder.native(), unwatched.error.message);
  };
  // Made once for the whole recipe, so the local sides take turns with each other and all sides
  // share one cloud check. What is made inside the lambda belongs to one side.
  const auto turns = std::make_shared<Turns>();
  const auto cloud = std::make_shared<RealtimeCloud>();
  return [=](const auto& folder, platform::Reach reach, const Tasks::Start& start) -> Sides::Side {
    const auto changed = std::make_shared<ChangedFiles>();
    // Another computer may be silent for long, and nobody else waits for it.
    const auto scanned_until = std::make_shared<ScannedUntil>(
        services.store, folder, reach, reach == platform::Reach::Here ? turns : std::make_shared<Turns>());
    const auto scan = [=]() -> Result<> {
      // Both threads hold this by shared pointer: the first leaves its results there, and the scan
      // loop picks them up. The archive thread starts first, and if it can't, the scan loop isn't
      // started either.
      const auto archives = std::make_shared<ArchiveScans>();
      TRY(start("archive-scan",
                [=](const auto& stop) { archives->run(services, *changed, *scanned_until, stop); }));
      return start("realtime-scan", [=](const std::stop_token& stop) {
        ScanLoop(services, changed, archives, scanned_until, cloud, start).run(stop);
      });
    };
    // Nothing runs yet at this point: the threads start when `start_threads` is called. The
    // closures keep `changed` alive by their own copies, even after the side itself is dropped.
    return {.heard = changed,
            .start_threads = [=] { return error::or_tell("Failed to start the real-time scanner", scan()); },
            .receiver = {.unwatched = tell,
                         .told_until = [=](const auto& until) { changed->heard_until(until); }},
            .since = scanned_until->since()};
  };
}

void FileWatcher::stop() {
  sides_.stop();
  // These sides were taken out of `sides_` by finish(), so the stop above doesn't reach them. A
  // pointer that no longer locks belongs to scans that have ended. The exchange empties the list,
  // so another stop() won't close them twice.
  for (const auto& finishing : std::exchange(finishing_, {})) {
    if (const auto changed = finishing.lock()) changed->close();
  }
  logging::info("Real-time file watcher stopped");
}

void FileWatcher::finish() {
  if (!is_running()) return sides_.stop();
  for (Sides::Side& side : sides_.all) {
    // What another computer holds is not waited for; such a side stays in the list and is ended by
    // the stop below.
    if (side.reach == platform::Reach::Elsewhere) continue;
    // Kept as a weak pointer, so this list doesn't hold the object once its threads are through.
    finishing_.push_back(side.heard);
    side.heard->finish(std::move(side.watch));
  }
  // Has to come before the stop, which would otherwise end the very sides that are to work off
  // their queues.
  std::erase_if(sides_.all, [](const Sides::Side& side) { return side.reach == platform::Reach::Here; });
  sides_.stop();
  logging::info("Real-time file watcher works off what waits");
}

}  // namespace monitors

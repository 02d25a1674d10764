#pragma once

#include <algorithm>
#include <atomic>
#include <chrono>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/locked.h"
#include "base/tasks.h"
#include "platform/file_events.h"
#include "platform/mounts.h"
#include "protection/monitors/moment.h"

namespace monitors {

/// How a monitor watches folders. Another account may flood one, and another computer may keep whoever looks
/// into one waiting for ever. So each has a side for each platform::Reach, with a watch and threads of its
/// own: none ever waits for another.
template <class Heard>
struct WatchSides {
  struct Side {
    /// Takes the events. The side's threads share it, own all else that they use, and end once it is closed.
    std::shared_ptr<Heard> heard;
    std::function<Result<>()> start_threads;
    platform::FileEventReceiver receiver = {};
    std::optional<platform::ToldUntil> since = {};
    /// The rest comes with add().
    std::filesystem::path folder = {};
    platform::Reach reach = platform::Reach::Here;
    std::shared_ptr<platform::FileWatch> watch = {};
  };
  /// Gives a side that has no watch yet, whose threads are to start by what it is given: at once for what
  /// lies on this computer, and for elsewhere when the folder lies there.
  using Make = std::function<Side(const std::filesystem::path& folder, platform::Reach, Tasks::Start)>;
  using Folders = std::vector<std::filesystem::path>;

  /// All or none.
  Result<> start(const Folders& wanted, std::string_view what_failed, const Make& make) {
    stop();
    folders = std::make_shared<Locked<Folders>>();
    Result<> started;
    for (auto folder = wanted.begin(); folder != wanted.end() && started.ok(); ++folder)
      started = add(*folder, what_failed, make);
    if (!started.ok()) stop();
    return started;
  }
  /// Both sides or none; not while stopped, nor is remove().
  Result<> add(const std::filesystem::path& folder, std::string_view what_failed, const Make& make) {
    remove(folder);
    folders->lock_anyway()->push_back(folder);
    const auto start_side = [&](platform::Reach reach, Tasks::Start start_thread) -> Result<> {
      Side& side = all.emplace_back(make(folder, reach, std::move(start_thread)));
      side.folder = folder;
      side.reach = reach;
      // To know it asks the system hundreds of things, and events may come 200 times a second. What is told
      // twice meanwhile does no harm; what nobody tells would.
      const auto tells_until = std::make_shared<std::atomic<Moment>>();
      side.receiver.events = [=, heard = side.heard, all = folders](const auto& events) {
        const Moment now = Moment::clock::now();
        if (now >= tells_until->load()) {
          const Folders known = *all->lock_anyway();
          if (!is_told_by(folder, known)) return;
          *tells_until = now + std::chrono::seconds(1);
        }
        heard->hear(events);
      };
      if (reach == platform::Reach::Here) TRY(side.start_threads());
      else side.receiver.begin = [start = side.start_threads] { start().ignore(); };
      side.watch = TRY(error::or_tell(what_failed, events->watch(folder, side.receiver, side.since, reach)));
      return {};
    };
    Result<> started = start_side(platform::Reach::Here, tasks->awaited());
    if (started.ok()) started = start_side(platform::Reach::Elsewhere, tasks->unawaited());
    if (!started.ok()) remove(folder);
    return started;
  }
  void remove(const std::filesystem::path& folder) {
    std::erase(*folders->lock_anyway(), folder);
    for (Side& side : all) {
      if (side.folder == folder) side.heard->close();
    }
    std::erase_if(all, [&](const Side& side) { return side.folder == folder; });
  }
  void stop() {
    for (Side& side : std::exchange(all, {})) side.heard->close();
    folders.reset();
  }

  bool is_running() const {
    return folders && std::ranges::none_of(all, [](const Side& side) { return side.heard->is_closed(); });
  }
  std::vector<platform::UnwatchedFolder> unwatched() const {
    std::vector<platform::UnwatchedFolder> found;
    for (const Side& side : all) {
      if (auto unwatched = side.watch->unwatched()) found.push_back(std::move(*unwatched));
    }
    return found;
  }

  /// Of folders that lie in each other, each hears what happens in the inner one, and so it is with two names
  /// for one. The outermost tells it, and the first name. Links may lead elsewhere at any moment.
  static bool is_told_by(const std::filesystem::path& folder, const Folders& folders) {
    const std::string place = platform::real_place(folder), mount = platform::mount_elsewhere(folder);
    const auto tells = std::ranges::min_element(folders, {}, [&](const std::filesystem::path& other) {
      const std::string others = platform::real_place(other);
      const bool hears = files::lies_in(place, others) && platform::mount_elsewhere(other) == mount;
      return hears ? others.size() : std::string::npos;
    });
    return tells != folders.end() && *tells == folder;
  }

  Tasks* tasks;
  std::shared_ptr<platform::FileEvents> events;
  std::vector<Side> all = {};
  /// Nothing while stopped.
  std::shared_ptr<Locked<Folders>> folders = {};
};

}  // namespace monitors

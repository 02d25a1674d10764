#pragma once

#include <algorithm>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/files.h"
#include "base/locked.h"
#include "base/tasks.h"
#include "platform/file_events.h"
#include "platform/mounts.h"

namespace monitors {

/// How a monitor watches folders. Another account may flood one, and another computer may keep whoever looks into
/// one waiting for ever. So each has two sides, one for each platform::Reach, with a watch and threads of their
/// own: no folder ever waits for another.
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
    std::unique_ptr<platform::FileWatch> watch = {};
  };
  /// Gives a side that has no watch yet, whose threads are to start by what it is given: at once for what lies on
  /// this computer, and for elsewhere when the folder lies there.
  using Make = std::function<Side(const std::filesystem::path& folder, platform::Reach, Tasks::Start)>;

  /// All or none.
  Result<> start(const std::vector<std::filesystem::path>& wanted, std::string_view what_failed,
                 const Make& make) {
    stop();
    is_on = true;
    for (const std::filesystem::path& folder : wanted) {
      const Result<> added = add(folder, what_failed, make);
      if (added.ok()) continue;
      stop();
      return added;
    }
    return {};
  }
  /// Does nothing for a folder that it has.
  Result<> add(const std::filesystem::path& folder, std::string_view what_failed, const Make& make) {
    {
      const auto known = folders->lock_anyway();
      if (std::ranges::find(*known, folder) != known->end()) return {};
      known->push_back(folder);
    }
    const auto start_side = [&](platform::Reach reach, Tasks::Start start_thread) -> Result<> {
      Side& side = all.emplace_back(make(folder, reach, std::move(start_thread)));
      side.folder = folder;
      side.reach = reach;
      side.receiver.events = [heard = side.heard, folder, all = folders](const auto& events) {
        if (!is_told_by_another(folder, *all->lock_anyway())) heard->hear(events);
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
    std::erase_if(all, [&](Side& side) { return side.folder == folder && end(side); });
  }
  void stop() {
    for (Side& side : all) end(side);
    all.clear();
    folders = std::make_shared<Locked<Folders>>();
    is_on = false;
  }

  bool is_running() const {
    return is_on && std::ranges::none_of(all, [](const Side& side) { return side.heard->is_closed(); });
  }
  std::vector<platform::UnwatchedFolder> unwatched() const {
    std::vector<platform::UnwatchedFolder> found;
    for (const Side& side : all) {
      if (auto unwatched = side.watch->unwatched()) found.push_back(std::move(*unwatched));
    }
    return found;
  }

  using Folders = std::vector<std::filesystem::path>;

  Tasks* tasks;
  std::shared_ptr<platform::FileEvents> events;
  bool is_on = false;
  std::vector<Side> all = {};
  std::shared_ptr<Locked<Folders>> folders = std::make_shared<Locked<Folders>>();

 private:
  static bool end(Side& side) {
    side.watch.reset();
    side.heard->close();
    return true;
  }

  /// What happens in a folder that lies in another one is told by both, and so it is where two are one by
  /// different names. Links may lead elsewhere at any moment.
  static bool is_told_by_another(const std::filesystem::path& folder, const Folders& folders) {
    const std::filesystem::path place = platform::real_place(folder);
    const std::string mount = platform::mount_elsewhere(folder);
    bool is_earlier = true;
    return std::ranges::any_of(folders, [&](const std::filesystem::path& other) {
      if (other == folder) is_earlier = false;
      if (other == folder) return false;
      const std::filesystem::path others_place = platform::real_place(other);
      return (is_earlier || others_place != place) && files::lies_in(place.native(), others_place.native()) &&
             platform::mount_elsewhere(other) == mount;
    });
  }
};

}  // namespace monitors

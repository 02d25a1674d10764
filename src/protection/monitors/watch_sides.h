#pragma once

#include <algorithm>
#include <filesystem>
#include <functional>
#include <iterator>
#include <memory>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "base/tasks.h"
#include "platform/file_events.h"

namespace monitors {

/// How a monitor watches folders. One may lie on another computer, which can keep whoever looks there waiting
/// for ever. So there is a side for each platform::Reach, with a watch and threads of its own: what lies on
/// this computer never waits for what doesn't.
template <class Heard>
struct WatchSides {
  struct Side {
    /// Takes the events. The side's threads share it, own all else that they use, and end once it is closed.
    std::shared_ptr<Heard> heard;
    std::function<Result<>()> start_threads;
    platform::FileEventReceiver receiver = {};
    std::optional<platform::ToldUntil> since = {};
    std::unique_ptr<platform::FileWatch> watch = {};
  };

  /// Both or none. `make` gives a side that has no watch yet, whose threads are to start by what it is given:
  /// at once for what lies on this computer, and for elsewhere when a folder lies there.
  Result<> start(const std::vector<std::filesystem::path>& folders, std::string_view what_failed,
                 const std::function<Side(platform::Reach, Tasks::Start)>& make) {
    stop();
    const auto start_side = [&](platform::Reach reach, Tasks::Start start_thread) -> Result<> {
      Side& side = all.emplace_back(make(reach, std::move(start_thread)));
      side.receiver.events = [heard = side.heard](const auto& events) { heard->hear(events); };
      if (reach == platform::Reach::Here) TRY(side.start_threads());
      else side.receiver.begin = [start = side.start_threads] { start().ignore(); };
      side.watch = TRY(error::or_tell(what_failed, events->watch(folders, side.receiver, side.since, reach)));
      return {};
    };
    Result<> started = start_side(platform::Reach::Here, tasks->awaited());
    if (started.ok()) started = start_side(platform::Reach::Elsewhere, tasks->unawaited());
    if (!started.ok()) stop();
    return started;
  }
  void stop() {
    for (Side& side : std::exchange(all, {})) {
      side.watch.reset();
      side.heard->close();
    }
  }

  bool is_running() const { return !all.empty() && !all.front().heard->is_closed(); }
  std::vector<platform::UnwatchedFolder> unwatched() const {
    std::vector<platform::UnwatchedFolder> folders;
    for (const Side& side : all) std::ranges::move(side.watch->unwatched(), std::back_inserter(folders));
    return folders;
  }

  Tasks* tasks;
  std::shared_ptr<platform::FileEvents> events;
  /// This computer's first. None while stopped.
  std::vector<Side> all = {};
};

}  // namespace monitors

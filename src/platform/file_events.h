#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "base/tasks.h"
#include "base/times.h"

/// What happens to files below folders, told as it happens. One instance serves every monitor.
namespace platform {

/// Which of its folders a watch looks at. What hangs elsewhere must hang alone, so each of the two has a
/// thread and a queue of the system of its own, and whoever watches both gives them the same folders: one may
/// change sides at any moment.
enum class Reach {
  /// What lies on this computer.
  Here,
  /// Folders for which another computer or some program answers, without what is mounted in them.
  Elsewhere,
};

enum class FileEventKind {
  /// Closed after writing.
  Written,
  /// New here: closed after its first writing, linked, or written lately in a folder that is new here itself.
  Created,
  /// Came from a place that nobody watches.
  MovedIn,
  /// The old name of a file that was renamed or moved away.
  RenamedFrom,
  /// The new name. Its RenamedFrom came before it.
  RenamedTo,
  Removed,
  /// An older file of which nobody has told: its folder came with it, or nobody watched when it changed.
  Found,
  /// A folder's new name; what lies in it moved along and is not told one by one.
  FolderRenamed,
};

/// Of everything that is not a folder, but for FolderRenamed: a name may stand for a link, a pipe or a
/// device, so look before opening it. By the time it is told, anything may have happened to it again.
struct FileEvent {
  FileEventKind kind;
  std::filesystem::path path;
  /// The folder's old name.
  std::filesystem::path was = {};
  /// Of a name that is new here: a file had it before. Whoever renames one over another removes that without
  /// any event. Now and then this is told of a name that nobody had, but hardly ever of many.
  bool had_file = false;
  friend bool operator==(const FileEvent&, const FileEvent&) = default;
};

/// A folder whose files nobody sees for now, with all below it.
struct UnwatchedFolder {
  std::filesystem::path folder;
  AppError error;
};

/// Everything that happened before the moment was told. For the next watch, also after a restart, to go on
/// from there.
struct ToldUntil {
  times::Time moment;
  /// The numbers of those folders that may be replaced by others without any event.
  std::map<std::string, uint64_t> folders;
};

/// Called on the thread that all watches of the same reach share: be quick, and never wait. What they use
/// must live as long as they do; hold it in shared pointers.
struct FileEventReceiver {
  /// Before all others. From elsewhere it comes once a folder lies there, which on most computers is never.
  std::function<void()> begin = [] {};
  /// In the order in which it happened; never empty.
  std::function<void(const std::vector<FileEvent>&)> events;
  /// Once for each folder that can't be watched, such as when the system's table of watches is full. It is
  /// tried again until it can, or is gone.
  std::function<void(const UnwatchedFolder&)> unwatched = [](const UnwatchedFolder&) {};
  /// Now and then, after the events.
  std::function<void(const ToldUntil&)> told_until = [](const ToldUntil&) {};
};

/// The watch over some folders, each with everything below it. It ends with this object; a call that is under
/// way then may still be going on. From any thread; nothing here waits for the disk.
class FileWatch {
 public:
  virtual ~FileWatch() = default;
  /// A folder that isn't there is watched as soon as it appears. Links below a folder are not followed; a
  /// folder that is given as a link is watched, and told, where the link leads.
  virtual void add(const std::filesystem::path& folder) = 0;
  virtual void remove(const std::filesystem::path& folder) = 0;
  /// For the status: what can't be watched now. A folder that doesn't exist is none of them.
  virtual std::vector<UnwatchedFolder> unwatched() const = 0;
};

class FileEvents {
 public:
  /// `left_out` are folders that are never watched, wherever they lie: the program's own, or each note that
  /// it writes of an event would be the next event. Nothing is opened until somebody watches.
  static std::shared_ptr<FileEvents> make(Tasks& tasks, std::vector<std::filesystem::path> left_out);
  virtual ~FileEvents() = default;

  /// Begins to watch and returns at once. What the folders hold already is not told, but for what changed
  /// since an earlier watch. Fails when the system gives no watcher or no thread.
  virtual Result<std::unique_ptr<FileWatch>> watch(const std::vector<std::filesystem::path>& folders,
                                                   FileEventReceiver receiver,
                                                   std::optional<ToldUntil> since = {},
                                                   Reach reach = Reach::Here) = 0;
};

}  // namespace platform

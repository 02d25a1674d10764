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

/// What happens to files below folders, told as it happens. One instance serves every monitor, and each
/// folder has a thread and a queue of the system of its own: whoever floods or silences one does so to that
/// one alone.
namespace platform {

/// Where a watch looks at its folder. A thread that hangs elsewhere is never waited for, so each of the two
/// has its own. The folder may change sides at any moment: whoever wants to see it in any case watches both.
enum class Reach {
  /// While it lies on this computer.
  Here,
  /// While another computer or some program answers for it, without what is mounted in it.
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

/// Whether nothing has the told name any more.
constexpr bool removes_name(FileEventKind kind) {
  return kind == FileEventKind::Removed || kind == FileEventKind::RenamedFrom;
}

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
  /// Of a RenamedFrom, and of what came of it wherever that is watched: the same number.
  uint32_t move = 0;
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
  /// The numbers of the folder, and of those in it that may be replaced by others without any event.
  std::map<std::string, uint64_t> folders;
};

/// Called on the folder's thread, which all its watches of the same reach share: be quick, and never wait.
/// What they use must live as long as they do; hold it in shared pointers.
struct FileEventReceiver {
  /// Before all others. From elsewhere it comes once the folder lies there, which on most computers is never.
  std::function<void()> begin = [] {};
  /// In the order in which it happened; never empty.
  std::function<void(const std::vector<FileEvent>&)> events;
  /// Once for each folder that can't be watched, such as when the system's table of watches is full, or when
  /// it gives no queue. It is tried again until it can, or is gone.
  std::function<void(const UnwatchedFolder&)> unwatched = [](const UnwatchedFolder&) {};
  /// Now and then, after the events.
  std::function<void(const ToldUntil&)> told_until = [](const ToldUntil&) {};
};

/// The watch over a folder with everything below it. It ends with this object; a call that is under way then
/// may still be going on. From any thread; nothing here waits for the disk.
class FileWatch {
 public:
  virtual ~FileWatch() = default;
  /// For the status: the first folder that can't be watched now. One that doesn't exist is none.
  virtual std::optional<UnwatchedFolder> unwatched() const = 0;
};

class FileEvents {
 public:
  /// `left_out` are folders that are never watched, wherever they lie: the program's own, or each note that
  /// it writes of an event would be the next event. Nothing is opened until somebody watches.
  static std::shared_ptr<FileEvents> make(Tasks& tasks, std::vector<std::filesystem::path> left_out);
  virtual ~FileEvents() = default;

  /// Begins to watch and returns at once. What the folder holds already is not told, but for what changed
  /// since an earlier watch. One that isn't there is watched as soon as it appears. Links below it are not
  /// followed; a folder that is given as a link is watched, and told, where the link leads. Fails when the
  /// system gives no thread.
  virtual Result<std::shared_ptr<FileWatch>> watch(const std::filesystem::path& folder,
                                                   FileEventReceiver receiver,
                                                   std::optional<ToldUntil> since = {},
                                                   Reach reach = Reach::Here) = 0;
};

}  // namespace platform

#pragma once

#include <atomic>
#include <deque>
#include <filesystem>
#include <string>

#include "base/locked.h"
#include "platform/file_events.h"
#include "protection/monitors/moment.h"

namespace monitors {

/// The documents that vanished of late from folders that people keep. Ransomware may be at work in several
/// protected folders at once, so all of them share it. From any thread.
class VanishedDocuments {
 public:
  /// For a document that left its name, deleted or moved.
  void note(const platform::FileEvent& event, const std::filesystem::path& protected_folder, Moment now);
  /// When the last one vanished.
  Moment last() const { return last_; }
  /// Whether one of this name was deleted at about this moment, and from another protected folder.
  bool was_deleted_elsewhere(const std::string& name, const std::filesystem::path& protected_folder,
                             Moment when);

 private:
  struct Deleted {
    std::string name;
    std::filesystem::path protected_folder;
    Moment when;
  };
  std::atomic<Moment> last_ = Moment();
  Locked<std::deque<Deleted>> deleted_;
};

}  // namespace monitors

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
  void note(const platform::FileEvent& event, const std::filesystem::path& protected_folder, Moment now);
  /// When the last one vanished.
  Moment last() const { return last_; }
  /// Whether a document of this name was deleted from another protected folder as this file was written.
  bool has_given_its_name_to(const std::filesystem::path& file, const std::filesystem::path& protected_folder,
                             Moment written);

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

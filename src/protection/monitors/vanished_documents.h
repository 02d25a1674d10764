#pragma once

#include <deque>
#include <filesystem>
#include <string>

#include "base/locked.h"
#include "protection/monitors/moment.h"

namespace monitors {

/// The documents that vanished of late from folders that people keep. Ransomware may be at work in several
/// protected folders at once, so all of them share it. From any thread.
class VanishedDocuments {
 public:
  /// One that isn't deleted has only moved, and its name is forgotten.
  void note(const std::filesystem::path& document, Moment now, bool is_deleted);
  /// When the last one vanished.
  Moment last();
  /// Whether one of this file's name was deleted within the last minute, wherever it was.
  bool had_name_of(const std::filesystem::path& file, Moment now);

 private:
  struct Vanished {
    std::string name;  ///< empty for one that moved
    Moment when;
  };
  Locked<std::deque<Vanished>> documents_;
};

}  // namespace monitors

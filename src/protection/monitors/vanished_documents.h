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
  void note(const std::filesystem::path& document, Moment now);
  /// When the last one vanished.
  Moment last();
  /// Whether one of this file's name vanished within the last minute, wherever it was.
  bool had_name_of(const std::filesystem::path& file, Moment now);

 private:
  struct Vanished {
    std::string name;
    Moment when;
  };
  Locked<std::deque<Vanished>> documents_;
};

}  // namespace monitors

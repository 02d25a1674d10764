#pragma once

#include <map>
#include <optional>
#include <string>

#include "base/unstoppable.h"

namespace platform {

/// Where all of a folder's links lead. Waits for the disk.
std::string real_place(const std::string& folder);

/// Asks the same of folders that may lie on another computer, which may never answer. For one thread.
class FolderPlaces {
 public:
  /// Nothing for a folder that can't be looked into within a second. From then on its answer is not waited
  /// for.
  std::optional<std::string> find(const std::string& folder);

 private:
  std::map<std::string, unstoppable::Question<std::string>> unanswered_;
};

}  // namespace platform

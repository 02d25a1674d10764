#pragma once

#include <chrono>
#include <map>
#include <optional>
#include <string>

#include "base/unstoppable.h"

namespace platform {

/// Asks where folders lie for which another computer or a program has to answer, which may never happen. For
/// one thread.
class FolderPlaces {
 public:
  /// Only begins to ask: whoever does so for several folders first waits for all of them at once.
  void ask(const std::string& folder);
  /// Nothing for a folder that can't be looked into within a second. From then on its answer is not waited
  /// for, unless something else is mounted there.
  std::optional<std::string> find(const std::string& folder);

 private:
  struct Asked {
    std::string mount;
    unstoppable::Question<std::string> question;
    std::chrono::steady_clock::time_point latest;
  };

  std::map<std::string, Asked> asked_;
};

}  // namespace platform

#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

/// The paths of files that a scan will look at, in the order found; they are taken out once, in that order.
/// Millions fit into little memory, since each folder's path is kept once.
class FoundFiles {
 public:
  /// A folder's path ends with a slash. The files that follow lie in it.
  void enter(std::string_view folder);
  void add(std::string_view name);

  /// How many are in it now.
  uint64_t count() const { return count_; }
  /// Everything that was added so far. What is added next still lies in the same folder.
  FoundFiles take_all();
  /// Nothing after the last one.
  std::optional<std::filesystem::path> take();

 private:
  /// Folders and names, each with a zero behind it; names hold no slash.
  std::string texts_;
  uint64_t count_ = 0;
  std::string entered_;
  bool is_entered_written_ = true;  ///< only folders with files are

  std::size_t at_ = 0;
  std::string folder_;
};

/// Which files below its roots a scan looks at.
struct WalkRules {
  int depth = 20;  ///< files in the root itself are at 1
  bool only_what_a_quick_scan_wants = false;
  /// Left out below the root, since they are walked by themselves.
  std::vector<std::filesystem::path> other_roots = {};
};

/// Lets a scan go on: may wait while it is paused, and gives what is requested when files have to be let go
/// of. Requested already, it says that the scan has ended.
using GoOn = std::function<std::stop_token()>;

/// Folders, and files, that were passed over.
struct Walked {
  /// Of developers' tools.
  uint64_t skipped = 0;
  /// Nobody answers for them.
  uint64_t silent = 0;
};

/// Adds every regular file below the root, or the root itself when it is a file; links below it are not
/// followed, and what is mounted below it from no disk of this computer is left out. The root itself may lie
/// elsewhere. A folder that can't be read is passed over, and one that other accounts can fill comes after
/// all others. `go_on` is asked before each folder and after each file, with nothing open.
Walked walk(const std::filesystem::path& root, const WalkRules& rules, FoundFiles& files, const GoOn& go_on);

}  // namespace engine

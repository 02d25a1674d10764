#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace monitors {

/// Gives a path that lies in a renamed folder its new name; false for any other.
bool follow_folder(std::string& path, const std::string& from, const std::string& to);

/// Files that wait for somebody, in the order in which their folders came. Millions fit into little memory,
/// since each folder's path is kept once. For one thread.
class WaitingFiles {
 public:
  /// A file that waits already waits once; while its folder has its turn, it may be given again.
  void add(std::string_view path);
  /// Nothing when none waits.
  std::optional<std::string> take();
  bool empty() const { return in_turn_.names.empty() && turns_.empty(); }
  /// What lies in the folder waits under its new name.
  void folder_renamed(const std::string& from, const std::string& to);
  /// To be called whenever events were heard. Once many names have come, those are forgotten whose file is
  /// gone: somebody may make and delete files faster than they have their turn.
  void events_heard();

 private:
  struct Folder {
    /// Each with a zero behind it.
    std::string names;
    /// Of files that were not found. They may have moved along with the folder, as will be heard soon.
    std::string missed;
    uint64_t turn = 0;
  };
  /// A folder's path ends with a slash, so that what lies in one folder stands together.
  using Folders = std::map<std::string, Folder, std::less<>>;
  struct InTurn {
    std::string folder;
    std::string names;
    std::size_t at = 0;
  };

  void look_for_all();
  void forget_missed();

  /// How much has to come before all are looked for: looking costs the more the more there are.
  static constexpr std::size_t kLeastToLook = 1024 * 1024;

  Folders folders_;
  std::map<uint64_t, Folders::iterator> turns_;
  uint64_t last_turn_ = 0;
  InTurn in_turn_;
  std::size_t added_ = 0;
  std::size_t added_until_look_ = kLeastToLook;
  /// Until what was missed is forgotten.
  int rounds_left_ = 0;
};

}  // namespace monitors

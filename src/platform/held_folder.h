#pragma once

#include <filesystem>
#include <functional>
#include <string>

#include "base/files.h"

/// Where other accounts can write, a path may lead somewhere else by the next moment. So whoever changes
/// something there holds its folder, and goes by that and a single name from then on.
namespace platform {

/// Whose symbolic links are followed on the way to a folder. Another account may lead the person's program
/// with its links, so what is written must not follow them, nor the person's own where others can move them.
enum class LinksOf { Anybody, PersonAndRoot };

/// A path to this very file, whatever its own path means by now; a program that is started can use it, too.
/// Never to be shown or stored, and of no use once the file is closed.
std::filesystem::path path_of(const OpenFile& file);

/// A folder that is held open: it stays this very folder, wherever it and what leads to it go. Every failure
/// is an Io error with the system's text.
class HeldFolder {
 public:
  static Result<HeldFolder> open(const std::filesystem::path& folder, LinksOf followed);
  /// The same, and makes what is missing on the way.
  static Result<HeldFolder> open_or_make(const std::filesystem::path& folder, LinksOf followed);
  /// A folder below this one. Follows nobody's links on the way, and enters nothing that is mounted there.
  Result<HeldFolder> below(const std::filesystem::path& way) const;
  /// What stands below this folder, found in the same way. The handle names it and does not open it: opening
  /// a pipe would wake who waits at its other end.
  Result<OpenFile> find(const std::filesystem::path& way) const;

  /// What this name means in this folder, for the calls of `files::`. Each of them stays in the folder if it
  /// follows no link of that last name. Never to be shown or stored, and of no use once this object is gone.
  std::filesystem::path at(const std::string& name) const;
  /// The folder itself, in the same way.
  std::filesystem::path itself() const;
  /// Its own path at this moment, without links, for those who judge by it.
  Result<std::filesystem::path> real_path() const;

 private:
  friend class WayToFolder;
  explicit HeldFolder(OpenFile folder) : folder_(std::move(folder)) {}

  OpenFile folder_;
};

/// A file by its folder and its name there, which is no link any more.
struct FilePlace {
  HeldFolder folder;
  std::string name;
  /// Whether only the person and root can have put there what has this name. No where nothing has it.
  bool is_ours = false;
  /// Where that was mounted on which it lies. Asked before the folder was held: a drive may go at any moment,
  /// and another one would seem to have it.
  std::filesystem::path mount = {};

  std::filesystem::path path() const { return folder.at(name); }
};
/// Where a path leads, also when nothing stands there. Follows links of the person and of root, the last one
/// included.
Result<FilePlace> find_place(const std::filesystem::path& file);
/// The same, and makes the folders that are missing on the way.
Result<FilePlace> make_place(const std::filesystem::path& file);

enum class Removal {
  Removed,
  /// What has the name is not what was meant. It stands there as before.
  NotMeant,
  /// The same, but something else took its name in that instant: it stands under the name `aside`.
  Displaced,
};
/// Removes the file that has this name if it is the one that is meant. The system deletes names, not files,
/// and another file may take a name at any moment. So whatever has it gets the name `aside`, which nobody
/// else knows, and `is_meant` looks at it there, where it can't be exchanged any more. If the program ends
/// meanwhile, it stands aside. A file that gets no second name, as on a full disk, is looked at and removed
/// in its place.
Result<Removal> remove_exactly(const HeldFolder& folder, const std::string& name, const std::string& aside,
                               const std::function<bool(const files::Facts& found)>& is_meant);

}  // namespace platform

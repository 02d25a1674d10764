#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "platform/held_folder.h"

namespace quarantine {

struct QuarantinedFile;

/// A file that is to go into quarantine, or was on its way there. Its folder is held, since by the next
/// moment the path may lead to another file, also to one of the person's own.
struct SourceFile {
  /// Anybody's links may lead to the folder: nothing is removed there but the very file that was read.
  static Result<SourceFile> hold(const std::filesystem::path& path);

  /// As people know it; only for texts and records.
  std::filesystem::path path;
  /// Where it comes back to. The same, but for a file that others' links led to: those may lead elsewhere by
  /// then, so this is where it really lies.
  std::filesystem::path way_back;
  platform::HeldFolder folder;
  std::string name;
  /// The same as in platform::FilePlace, as valid text.
  std::string mount;

  /// For the calls of `files::`.
  std::filesystem::path place() const { return folder.at(name); }
  /// Without links, for those who judge by it.
  Result<std::filesystem::path> real_path() const;
  /// What the file watcher is told when the file loses its name for a moment.
  std::filesystem::path path_while_taken(std::string_view id) const;

  /// Whether remove() can succeed. What has to stay is not worth sealing: another account may have it there
  /// under any number of names.
  Result<> may_be_removed() const;
  /// Removes the file if it still is the one that was read, as it was then; it must still be open, as its
  /// number may be another's otherwise. For a moment it is called name_while_taken(). Whatever else has its
  /// name stays; where even that was taken in this moment, it gets the first free_name(). After a failure the
  /// file stands there still, unless files::is_cut_off(): then nobody can tell.
  Result<> remove(std::string_view id, const files::Facts& as_read) const;
  /// Ends such a removal that was cut off: what still has the other name goes if it is in the vault, and gets
  /// its own name back otherwise.
  Result<> finish_removal(std::string_view id, const QuarantinedFile& in_vault) const;

 private:
  AppError not_removed(const AppError& why) const;
  Result<> give_name_back(const std::string& aside) const;
};

}  // namespace quarantine

#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <stop_token>

#include "backups/records.h"
#include "base/files.h"
#include "platform/file_rights.h"
#include "platform/held_folder.h"

namespace backups {

/// A version that was just made, and the one that made room for it already.
struct NewVersion {
  uint32_t version = 0;
  std::optional<uint32_t> removed;
};

/// What a restore needs of the place where the versions are.
struct Restore {
  /// The one to bring back.
  uint32_t version = 0;
  /// The version whose content the file has now: the chosen one, if several have it.
  std::function<Result<std::optional<uint32_t>>(const platform::FilePlace& file)> find_held;
  /// Makes a version of what the file holds now.
  std::function<Result<NewVersion>(const platform::FilePlace& file)> keep;
  /// Removes that version again, as nothing was restored. Missing where versions can't be removed so easily.
  std::function<void(uint32_t version)> take_back;
  /// Writes the chosen version's whole content, each time anew. What it wrote counts only once it succeeds.
  std::function<Result<>(const OpenFile& target)> write;
  /// What the file had when the version was kept. Missing where nobody has noted them.
  std::optional<platform::FileRights> rights;
  /// Where that was mounted on which the file lay. Missing in the same way.
  std::optional<std::string> mount;
  /// Requested once nobody waits for it any more. From then on the person's file stays as it is, unless it
  /// was changing already.
  std::stop_token given_up;
};

/// Brings a version back over the person's file, after keeping what it holds. The file has its old content or
/// the new one at every moment; when somebody changes it meanwhile, it stays as it is. Only where no other
/// file can take its place is it written over, and when that breaks off, the failure names the version that
/// holds what it held. A new file lets in other accounts only as far as both the version and the file in its
/// place did. Fails, and writes nothing, when another account's link leads there.
Result<RestoreOutcome> restore_over(const std::filesystem::path& path, const Restore& restore,
                                    bool keep_current);

/// Removes the unfinished file that a restore of this path left when the program ended. Fails where nobody
/// can tell whether there is one.
Result<> remove_unfinished_restore(const std::filesystem::path& path);

}  // namespace backups

/*
 * Gives the folders in which a search starts. own_folders() collects those that are there, and
 * outermost() reduces a list so that no folder would be walked twice. Folders are compared as text
 * through key_of(), without asking the disk, so two different paths that lead to one folder both
 * stay.
 */
#include "cleanup/search_roots.h"

#include <algorithm>
#include <string>

#include "base/text.h"
#include "platform/folders.h"
#include "platform/mounts.h"
#include "platform/personal_folders.h"

namespace cleanup {

namespace {

/// With one separator at its end, so that only what lies in a folder begins with its key.
std::string key_of(const std::filesystem::path& folder) {
  std::string key = text::lower(text::valid_utf8(folder.native()));
  std::ranges::replace(key, '\\', '/');
  // For a path of nothing but separators the search gives npos, and npos + 1 is 0, so all is
  // erased and the key is "/". "C:\Data\" becomes "c:/data/".
  key.erase(key.find_last_not_of('/') + 1);
  return key + '/';
}

}  // namespace

std::vector<std::filesystem::path> own_folders() {
  const Result<std::filesystem::path> home = platform::home_folder();
  // Without a home folder there is nothing to search, which is no error for the caller.
  if (!home.ok()) return {};
  std::vector<std::filesystem::path> folders;
  using enum platform::PersonalFolder;
  for (const auto which : {Desktop, Documents, Downloads, Pictures, Videos, Music}) {
    folders.push_back(platform::personal_folder(which));
  }
  folders.push_back(*home / "Movies");
  // A folder that leads elsewhere stays even when it is no readable directory. The error_code
  // keeps an unreadable folder from throwing: it counts as not there.
  std::erase_if(folders, [](const auto& folder) {
    std::error_code unreadable;
    return !platform::leads_elsewhere(folder) && !std::filesystem::is_directory(folder, unreadable);
  });
  return folders;
}

std::vector<std::filesystem::path> outermost(const std::vector<std::filesystem::path>& folders) {
  std::vector<std::filesystem::path> kept;
  for (const auto& folder : folders) {
    const std::string key = key_of(folder);
    // Also true for the same folder, as a key begins with itself. "/data/pic/" does not hold
    // "/data/pictures/", thanks to the separator at its end.
    const auto holds_it = [&](const auto& other) { return key.starts_with(key_of(other)); };
    if (std::ranges::any_of(kept, holds_it)) continue;
    // An outer folder may come after its inner ones: for "/a/b", "/a", "/A/c" the second removes
    // the first, and the third is skipped.
    std::erase_if(kept, [&](const auto& other) { return key_of(other).starts_with(key); });
    kept.push_back(folder);
  }
  return kept;
}

}  // namespace cleanup

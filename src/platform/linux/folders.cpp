/*
 * Finds an account's folders: an absolute path in the environment wins, otherwise a fixed way
 * below the home folder is taken. Nothing here makes a folder or checks that it exists.
 */
#include "platform/folders.h"

#include <cstdlib>
#include <pwd.h>
#include <unistd.h>

#include "platform/linux/user_folders.h"

namespace platform {

Result<std::filesystem::path> home_folder() {
  // An empty or relative value counts as unset, since a relative one would change with the working
  // directory.
  if (const char* named = std::getenv("HOME"); named != nullptr && named[0] == '/')
    return std::filesystem::path(named);
  const passwd* user = getpwuid(getuid());
  if (user == nullptr || user->pw_dir == nullptr)
    return AppError{error::Kind::Io, "this user has no home folder"};
  return std::filesystem::path(user->pw_dir);
}

Result<std::filesystem::path> user_folder(const char* variable, const char* below_home) {
  if (const char* named = std::getenv(variable); named != nullptr && named[0] == '/')
    return std::filesystem::path(named);
  // Home is looked up only here, so an account without one still gets its folder when the variable
  // is set.
  return TRY(home_folder()) / below_home;
}

Result<std::filesystem::path> data_folder(std::string_view identifier) {
  // With the variable unset and HOME=/home/a, "x" gives /home/a/.local/share/x. An absolute
  // identifier would replace the whole path.
  return TRY(user_folder("XDG_DATA_HOME", ".local/share")) / identifier;
}

Result<std::filesystem::path> log_folder(std::string_view identifier) {
  return TRY(user_folder("XDG_STATE_HOME", ".local/state")) / identifier;
}

}  // namespace platform

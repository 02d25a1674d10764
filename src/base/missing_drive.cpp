#include "base/missing_drive.h"

#include <fmt/format.h>

#include "base/files.h"
#include "platform/mounts.h"

Result<> refuse_below_missing_drive(const std::filesystem::path& file, const std::filesystem::path& mount) {
  const std::string place = platform::real_place(file);
  const bool is_away = files::lies_in(place, mount.native()) && platform::mount_point_of(mount) != mount;
  std::error_code gone;
  if (!is_away || !std::filesystem::is_directory(mount, gone) || !std::filesystem::is_empty(mount, gone))
    return {};
  return error::config(fmt::format(
      "Its drive or encrypted folder is not there now. Connect or open it, then restore the file. If it is "
      "lost for good, delete the empty folder {} first, or put any file into it.",
      mount.string()));
}

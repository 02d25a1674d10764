#pragma once

#include <fcntl.h>
#include <filesystem>
#include <fmt/format.h>
#include <string>
#include <sys/mount.h>
#include <unistd.h>

/// Mounts another computer's folder whose computer answers no more, until the returned file is closed; -1
/// where the system allows no such mount. For a process of its own, see apart().
inline int mount_silent_computer(const std::filesystem::path& folder, const char* kind = "fuse.sshfs") {
  const int silent = ::open("/dev/fuse", O_RDWR);  // whoever mounts it has to answer, and we never do
  const std::string options = fmt::format("fd={},rootmode=40000,user_id=0,group_id=0", silent);
  return ::mount("/dev/fuse", folder.c_str(), kind, 0, options.c_str()) == 0 ? silent : -1;
}

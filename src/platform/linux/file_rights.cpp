#include "platform/file_rights.h"

#include <fcntl.h>
#include <string_view>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>
#include <vector>

#include "platform/held_folder.h"

namespace platform {

namespace {

/// The access list is one of them ("system.posix_acl_access").
void copy_attributes(const std::filesystem::path& from, const OpenFile& to) {
  // The system allows no longer list, and no longer value.
  std::vector<char> names(64 * 1024), value(64 * 1024);
  const ssize_t size = ::listxattr(from.c_str(), names.data(), names.size());
  std::string_view left(names.data(), size > 0 ? static_cast<std::size_t>(size) : 0);
  while (!left.empty()) {
    const std::string_view name = left.data();
    left.remove_prefix(name.size() + 1);
    if (!name.starts_with("system.") && !name.starts_with("user.")) continue;
    const ssize_t length = ::getxattr(from.c_str(), name.data(), value.data(), value.size());
    if (length >= 0) ::fsetxattr(to.number(), name.data(), value.data(), static_cast<std::size_t>(length), 0);
  }
}

}  // namespace

void take_over_rights(const std::filesystem::path& from, const OpenFile& to) {
  // Held, as its name may mean another file by the next call. Only a path can ask such a handle for marks.
  const OpenFile held(::open(from.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC));
  struct stat old {};
  if (::fstat(held.number(), &old) != 0 || !S_ISREG(old.st_mode)) return;
  // Whoever may not give a file away may still share it with a group.
  const bool has_group =
      ::fchown(to.number(), old.st_uid, old.st_gid) == 0 || ::fchown(to.number(), -1, old.st_gid) == 0;
  // Programs that run as their owner lose this when they are written to.
  mode_t mode = old.st_mode & 0777;
  if (!has_group) {  // another group gets what everybody has
    ::fchmod(to.number(), (mode & 0707) | ((mode & 07) << 3));
    return;
  }
  ::fchmod(to.number(), mode);
  copy_attributes(path_of(held), to);
}

}  // namespace platform

#include "platform/file_rights.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <string_view>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>
#include <vector>

#include "platform/held_folder.h"

namespace platform {

namespace {

constexpr std::string_view kAccessList = "system.posix_acl_access";

std::map<std::string, std::string> attributes_of(const std::filesystem::path& file) {
  // The system allows no longer list, and no longer value.
  std::vector<char> names(64 * 1024), value(64 * 1024);
  const ssize_t size = ::listxattr(file.c_str(), names.data(), names.size());
  std::string_view left(names.data(), size > 0 ? static_cast<std::size_t>(size) : 0);
  std::map<std::string, std::string> attributes;
  while (!left.empty()) {
    const std::string name = left.data();
    left.remove_prefix(name.size() + 1);
    if (name != kAccessList && !name.starts_with("user.")) continue;
    const ssize_t length = ::getxattr(file.c_str(), name.c_str(), value.data(), value.size());
    if (length >= 0) attributes.emplace(name, std::string(value.data(), static_cast<std::size_t>(length)));
  }
  return attributes;
}

/// Empty where there is none.
std::string_view access_list(const FileRights& rights) {
  const auto list = rights.attributes.find(std::string(kAccessList));
  return list == rights.attributes.end() ? std::string_view() : list->second;
}

/// What every account but the owner has, whatever its groups: three bits.
uint32_t rights_of_everybody(const FileRights& rights) {
  uint32_t least = (rights.mode >> 3) & rights.mode & 07;
  std::string_view left = access_list(rights);
  left.remove_prefix(std::min(left.size(), sizeof(posix_acl_xattr_header)));
  for (posix_acl_xattr_entry entry{}; left.size() >= sizeof entry; left.remove_prefix(sizeof entry)) {
    std::memcpy(&entry, left.data(), sizeof entry);
    if (entry.e_tag != ACL_USER_OBJ) least &= entry.e_perm;
  }
  return least;
}

/// Permission bits for a file without an access list. Beside one, the group's bits are not the group's
/// rights.
uint32_t mode_without_list(const FileRights& rights) {
  if (access_list(rights).empty()) return rights.mode;
  return (rights.mode & 0700) | rights_of_everybody(rights) * 011;
}

}  // namespace

Result<FileRights> rights_of(const OpenFile& file) {
  struct stat found {};
  if (::fstat(file.number(), &found) != 0) return error::io(errno);
  return FileRights{.owner = found.st_uid,
                    .group = found.st_gid,
                    .mode = found.st_mode & 0777,
                    .attributes = attributes_of(path_of(file))};  // only a path can ask every handle for them
}

Result<> may_replace(const std::filesystem::path& file) {
  const std::filesystem::path folder = file.parent_path();
  if (::faccessat(AT_FDCWD, folder.c_str(), W_OK | X_OK, AT_EACCESS) != 0) return error::io(errno);
  struct stat there {};
  struct stat old {};
  if (::stat(folder.c_str(), &there) != 0 || ::lstat(file.c_str(), &old) != 0) return error::io(errno);
  // Where everybody may write, people still replace only what is theirs.
  const uid_t own = ::geteuid();
  const bool is_free = (there.st_mode & S_ISVTX) == 0;
  return is_free || own == 0 || own == there.st_uid || own == old.st_uid ? Result<>() : error::io(EPERM);
}

FileRights rights_of_restored(const FileRights& before, const OpenFile& target) {
  const auto made = files::facts(target);
  FileRights rights = before;
  rights.owner.reset();
  if (made.ok() && before.owner == made->owner) return rights;
  rights.mode = mode_without_list(before) & 0755;
  rights.attributes.clear();
  return rights;
}

FileRights limited_for_others(const FileRights& rights, const FileRights& limit) {
  FileRights limited = rights;
  if (rights.group == limit.group && access_list(rights) == access_list(limit)) {
    limited.mode &= limit.mode | 0700;
    return limited;
  }
  // They speak of different accounts.
  limited.mode = (rights.mode & 0700) | (rights_of_everybody(rights) & rights_of_everybody(limit)) * 011;
  limited.attributes.erase(std::string(kAccessList));
  return limited;
}

void give_rights(const FileRights& rights, const OpenFile& file) {
  const auto give_attribute = [&](std::string_view name, std::string_view value) {
    ::fsetxattr(file.number(), name.data(), value.data(), value.size(), 0);
  };
  // Marks first: a file that nobody may write to takes none.
  for (const auto& [name, value] : rights.attributes) {
    if (name != kAccessList) give_attribute(name, value);
  }
  // A shared folder gives its files its own group and access list, for whom the old permissions never were.
  ::fremovexattr(file.number(), kAccessList.data());
  // Whoever may not give a file away may still share it with a group.
  const uid_t same = -1;
  const gid_t group = rights.group.value_or(::getegid());
  const bool has_group = ::fchown(file.number(), rights.owner.value_or(same), group) == 0 ||
                         ::fchown(file.number(), same, group) == 0;
  // Programs that run as their owner lose this when they are written to.
  const mode_t mode = mode_without_list(rights) & 0777;
  if (!has_group) {  // another group gets what everybody has
    ::fchmod(file.number(), (mode & 0707) | ((mode & 07) << 3));
    return;
  }
  ::fchmod(file.number(), mode);
  if (const std::string_view list = access_list(rights); !list.empty()) give_attribute(kAccessList, list);
}

}  // namespace platform

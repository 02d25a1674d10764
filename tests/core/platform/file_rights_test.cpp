/*
 * Checks how rights are carried over to another file and how they are cut down to what two files
 * have in common. The first test restores a private file's rights in a folder that shares its new
 * files; the second compares pairs of modes, groups and access lists. Both use lists built by hand
 * in the form that the kernel keeps in extended attributes.
 */
#include "platform/file_rights.h"

#include <cstdint>
#include <gtest/gtest.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include "private_folder.h"

namespace {

constexpr uint32_t kAnother = 4321;

/// An access list with the rights of another account, the group, the mask and everybody else.
std::string access_list(uint16_t another, uint16_t group, uint16_t mask, uint16_t others) {
  // Only ACL_USER names an account; the others carry ~0u, the undefined ID. The kernel wants the
  // entries in this order, and a mask as soon as an account is named.
  const posix_acl_xattr_entry entries[] = {{ACL_USER_OBJ, 7, ~0u},
                                           {ACL_USER, another, kAnother},
                                           {ACL_GROUP_OBJ, group, ~0u},
                                           {ACL_MASK, mask, ~0u},
                                           {ACL_OTHER, others, ~0u}};
  const posix_acl_xattr_header header{POSIX_ACL_XATTR_VERSION};
  return std::string(reinterpret_cast<const char*>(&header), sizeof header) +
         std::string(reinterpret_cast<const char*>(entries), sizeof entries);
}

/// Lets another account do everything with each new file of the folder.
bool share(const std::filesystem::path& folder) {
  const std::string list = access_list(7, 7, 7, 5);
  return ::setxattr(folder.c_str(), "system.posix_acl_default", list.data(), list.size(), 0) == 0;
}

TEST(FileRights, LetInNobodyWhomASharedFolderWouldLetIn) {
  const PrivateFolder folder;
  const auto file = put_file(folder.path() / "private", "");
  ASSERT_EQ(::chmod(file.c_str(), 0640), 0);
  const auto rights = platform::rights_of(files::open_regular(file).value()).value();

  const auto shared = folder.path() / "shared";
  std::filesystem::create_directory(shared);
  // With the set-group-ID bit, new files take the folder's group instead of the process's, so both
  // group and access list of the restored file start out wrong.
  const bool has_group = ::chown(shared.c_str(), -1, kAnother) == 0 && ::chmod(shared.c_str(), 02777) == 0;
  if (!share(shared) || !has_group) GTEST_SKIP() << "this system shares no folders so";
  const OpenFile restored = files::create_new(shared / "restored").value();
  platform::give_rights(rights, restored);

  struct stat found {};
  ASSERT_EQ(::fstat(restored.number(), &found), 0);
  EXPECT_EQ(found.st_mode & 07777, 0640u);
  EXPECT_EQ(found.st_gid, rights.group);
  // No list may be left: its entry for the other account would let that account in whatever the
  // mode says about everybody else.
  EXPECT_EQ(::fgetxattr(restored.number(), "system.posix_acl_access", nullptr, 0), -1);
}

TEST(FileRights, AreLimitedToWhatBothGiveOthers) {
  struct Rights {
    uint32_t mode, group = 1;
    std::string list;
  };
  const auto rights_of = [](const Rights& rights) {
    platform::FileRights all{.owner = 1, .group = rights.group, .mode = rights.mode, .attributes = {}};
    if (!rights.list.empty()) all.attributes = {{"system.posix_acl_access", rights.list}};
    return all;
  };
  // Beside an access list, the group bits of the mode show the mask. So 0660 with lets_in gives
  // the group itself nothing, although the other account may read and write.
  const std::string lets_in = access_list(6, 0, 6, 0), shows = access_list(4, 4, 4, 4);
  const std::string keeps_out = access_list(0, 4, 4, 4);
  struct Case {
    Rights rights, limit;
    uint32_t mode;
    bool has_list = false;
  };
  // The owner's bits stay: 0755 limited by 0640 keeps 7, then 5 & 4 = 4 and 5 & 0 = 0. A list
  // survives if both sides have the same. In the last row the list shuts one account out; a plain
  // mode cannot say so, and nobody but the owner keeps any rights.
  const Case cases[] = {
      {{0755}, {0640}, 0740},
      {{0640}, {0664, 2}, 0600},  // nobody knows who is in both groups
      {{0664}, {0644, 2}, 0644},
      {{0660, 1, lets_in}, {0660, 1, lets_in}, 0660, true},
      {{0660, 1, lets_in}, {0660}, 0600},
      {{0660}, {0660, 1, lets_in}, 0600},
      {{0644, 1, shows}, {0644}, 0644},
      {{0644}, {0644, 1, keeps_out}, 0600},
  };
  for (const auto& [rights, limit, mode, has_list] : cases) {
    const auto limited = platform::limited_for_others(rights_of(rights), rights_of(limit));
    SCOPED_TRACE(testing::Message() << std::oct << rights.mode << " " << limit.mode);
    EXPECT_EQ(limited.mode, mode);
    EXPECT_EQ(!limited.attributes.empty(), has_list);
  }
}

}  // namespace

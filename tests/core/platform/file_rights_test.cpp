#include "platform/file_rights.h"

#include <cstdint>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include "private_folder.h"

namespace {

constexpr uint32_t kAnother = 4321;

/// Lets another account do everything with each new file of the folder.
bool share(const std::filesystem::path& folder) {
  struct Entry {
    uint16_t who, rights;
    uint32_t account;
  };
  const struct {
    uint32_t version = 2;
    Entry entries[5] = {{1, 7, ~0u}, {2, 7, kAnother}, {4, 7, ~0u}, {16, 7, ~0u}, {32, 5, ~0u}};
  } list;
  return ::setxattr(folder.c_str(), "system.posix_acl_default", &list, sizeof list, 0) == 0;
}

TEST(FileRights, LetInNobodyWhomASharedFolderWouldLetIn) {
  const PrivateFolder folder;
  const auto file = put_file(folder.path() / "private", "");
  ASSERT_EQ(::chmod(file.c_str(), 0640), 0);
  const auto rights = platform::rights_of(files::open_regular(file).value()).value();

  const auto shared = folder.path() / "shared";
  std::filesystem::create_directory(shared);
  const bool has_group = ::chown(shared.c_str(), -1, kAnother) == 0 && ::chmod(shared.c_str(), 02777) == 0;
  if (!share(shared) || !has_group) GTEST_SKIP() << "this system shares no folders so";
  const OpenFile restored = files::create_new(shared / "restored").value();
  platform::give_rights(rights, restored);

  struct stat found {};
  ASSERT_EQ(::fstat(restored.number(), &found), 0);
  EXPECT_EQ(found.st_mode & 07777, 0640u);
  EXPECT_EQ(found.st_gid, rights.group);
  EXPECT_EQ(::fgetxattr(restored.number(), "system.posix_acl_access", nullptr, 0), -1);
}

}  // namespace

/*
 * Checks how WatchedFolders keeps the folder of each watch number through renames. A rename
 * carries along everything below the folder and drops what stood at the new name.
 */
#include "platform/linux/watched_folders.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using testing::ElementsAre, testing::IsEmpty, testing::UnorderedElementsAre;

TEST(WatchedFolders, KeepTheirWatchesUnderANewName) {
  platform::WatchedFolders folders;
  // "/top/ab" begins like "/top/a" but isn't in it, so the first rename must leave it alone.
  for (const auto& [watch, folder] : {std::pair(1, "/top"), {2, "/top/a"}, {3, "/top/a/b"}, {4, "/top/ab"}})
    EXPECT_TRUE(folders.add(watch, folder, watch == 3));
  EXPECT_FALSE(folders.add(3, "/top/a/b", true));
  EXPECT_EQ(folders.count_of_others(), 1u);

  folders.rename("/top/a", "/top/new/deeper");
  EXPECT_EQ(folders.folder_of(3), "/top/new/deeper/b");
  // No watch was added for "/top/new" itself, yet the two below it are found.
  EXPECT_FALSE(folders.has("/top/new"));
  EXPECT_THAT(folders.within("/top/new"), UnorderedElementsAre(2, 3));
  EXPECT_THAT(folders.within("/top/a"), IsEmpty());

  folders.rename("/top/new/deeper", "/top/ab");  // what stood there is gone
  EXPECT_EQ(folders.folder_of(4), std::nullopt);
  EXPECT_EQ(folders.folder_of(3), "/top/ab/b");
  EXPECT_THAT(folders.within(""), UnorderedElementsAre(1, 2, 3));

  folders.rename("/top/ab/b", "/top/ab");  // as after events that were missed
  EXPECT_THAT(folders.within("/top"), UnorderedElementsAre(1, 3));
  EXPECT_EQ(folders.folder_of(3), "/top/ab");

  folders.add(1, "/top/ab", false);  // the system gives a number again
  EXPECT_THAT(folders.within(""), ElementsAre(1));
  folders.forget(1);
  EXPECT_EQ(folders.count() + folders.count_of_others(), 0u);
}

TEST(WatchedFolders, HoldFoldersThatWereMovedIntoEachOtherWithoutEnd) {
  platform::WatchedFolders folders;
  // Each round puts the whole chain one level deeper, so watch 0 ends 99,999 levels below
  // "/top/inner". Changing the path of each moved folder at every rename would take some
  // 10,000,000,000 steps.
  for (int watch = 0; watch < 100'000; ++watch) {
    folders.add(watch, "/top/outer", true);
    if (watch > 0) folders.rename("/top/inner", "/top/outer/inner");
    folders.rename("/top/outer", "/top/inner");
  }
  EXPECT_EQ(folders.within("/top").size(), 100'000u);
}

}  // namespace

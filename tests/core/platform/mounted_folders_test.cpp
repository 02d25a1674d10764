/*
 * Checks that FolderTrees tells of files that a mount brings, hides or uncovers, and that it never
 * waits for a mounted computer that does not answer. The bodies run through apart() and return a
 * number that names the failed step. 2 means that mounting was refused, which skips the test.
 */
#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/mount.h>
#include <unistd.h>

#include "apart.h"
#include "platform/folder_trees_fixture.h"
#include "silent_computer.h"

namespace {

using namespace std::chrono_literals;
using platform::FileEvent;
using platform::FolderTrees;

TEST_F(FolderTreesTest, LooksThroughWhatIsMountedOverAFolderAndWhatItHid) {
  const int failed = apart([&] {
    // A mount over a folder below the top comes first, then one over the top itself, which hides
    // the whole watched tree.
    for (const auto& folder : {top_ / "old", top_}) {
      if (::mount("none", folder.c_str(), "tmpfs", 0, nullptr) != 0) return 2;
      write(folder / "mounted");
      if (!tells(folder / "mounted")) return 3;
      write(folder / "later");
      if (!tells(folder / "later")) return 4;
      if (::umount(folder.c_str()) != 0) return 5;
      // Nobody wrote to this file. It is news because the end of the mount uncovered it.
      if (!tells(top_ / "old/file")) return 6;
    }
    return 0;
  });
  if (failed == 2) GTEST_SKIP() << "no mounts here";
  EXPECT_EQ(failed, 0);
}

TEST_F(FolderTreesTest, FindsWhatIsMountedRightBeforeTheFirstLook) {
  const int failed = apart([&] {
    // The mount falls between opening and watching, so no event can tell of it and the first look
    // has to find the file.
    trees_ = FolderTrees::open(top_).value();
    if (::mount("none", (top_ / "old").c_str(), "tmpfs", 0, nullptr) != 0) return 2;
    write(top_ / "old/mounted");
    clock_ahead = 3600;
    trees_.watch();
    news();
    return tells(top_ / "old/mounted") ? 0 : 3;
  });
  if (failed == 2) GTEST_SKIP() << "no mounts here";
  EXPECT_EQ(failed, 0);
}

TEST_F(FolderTreesTest, TheNextWatchFindsWhatAMountHidUntilItEnded) {
  const int failed = apart([&] {
    if (::mount("none", (top_ / "old").c_str(), "tmpfs", 0, nullptr) != 0) return 2;
    clock_ahead = 3600;
    trees_.follow_mounts();
    news();
    trees_.read_queue();  // only now is all of it told
    // The mark is taken while old/file is hidden. The mount ends after it, and the new trees have
    // only this mark to learn that the file is to be told.
    const platform::ToldUntil since = trees_.told_until();
    if (::umount((top_ / "old").c_str()) != 0) return 3;
    trees_ = FolderTrees::open(top_).value();
    trees_.watch(since);
    return tells(top_ / "old/file") ? 0 : 4;
  });
  if (failed == 2) GTEST_SKIP() << "no mounts here";
  EXPECT_EQ(failed, 0);
}

TEST_F(FolderTreesTest, NobodyAsksAnotherComputerWhereverItsFolderIsMounted) {
  const int failed = apart([&] {
    const auto remote = top_ / "remote", link = elsewhere_ / "link", later = elsewhere_ / "later";
    std::filesystem::create_directory(remote);
    std::filesystem::create_directory(later);
    std::filesystem::create_directory_symlink(remote, link);
    // A question to this mount may never be answered. The alarm below ends the process after 20 s,
    // so a hanging look fails the test instead of stopping it.
    const int silent = mount_silent_computer(remote, "fuse.davfs");
    if (silent < 0) return 2;
    ::alarm(20);
    // The top is the remote folder itself, once by its own path and once through a link from a
    // local folder.
    for (const auto& top : {remote, link}) {
      trees_ = FolderTrees::open(top).value();
      trees_.watch();
      if (!news().empty() || !trees_.lies_elsewhere()) return 3;
    }
    trees_ = FolderTrees::open(top_).value();
    // Starting an hour back makes the trees look for what changed since, and that search has to
    // pass by "remote". One remote folder below the top does not make the whole tree lie
    // elsewhere.
    trees_.watch(platform::ToldUntil{times::now() - 1h, {}});
    if (!tells(top_ / "old/file") || trees_.lies_elsewhere()) return 4;
    write(top_ / "file");
    if (!tells(top_ / "file") || trees_.unwatched()) return 5;

    trees_ = FolderTrees::open(later).value();
    trees_.watch();
    news();
    // It covers a folder that is watched, and what has just happened there.
    write(later / "covered");
    if (::mount(remote.c_str(), later.c_str(), nullptr, MS_BIND, nullptr) != 0) return 6;
    if (tells(later / "covered") || trees_.unwatched()) return 7;
    ::umount2(later.c_str(), MNT_DETACH);
    ::close(silent);
    // Once the silent mount is detached, the file it covered has to be told after all.
    return tells(later / "covered") ? 0 : 8;
  });
  if (failed == 2) GTEST_SKIP() << "no such mounts here";
  EXPECT_EQ(failed, 0);
}

}  // namespace

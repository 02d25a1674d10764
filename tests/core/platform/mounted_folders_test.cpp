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
    const auto tells = [&](const std::filesystem::path& file) {
      trees_.retry();
      const auto told = news();
      return std::ranges::find(told, file, &FileEvent::path) != told.end();
    };
    for (const auto& folder : {top_ / "old", top_}) {
      if (::mount("none", folder.c_str(), "tmpfs", 0, nullptr) != 0) return 2;
      write(folder / "mounted");
      if (!tells(folder / "mounted")) return 3;
      write(folder / "later");
      if (!tells(folder / "later")) return 4;
      if (::umount(folder.c_str()) != 0) return 5;
      if (!tells(top_ / "old/file")) return 6;
    }
    return 0;
  });
  if (failed == 2) GTEST_SKIP() << "no mounts here";
  EXPECT_EQ(failed, 0);
}

TEST_F(FolderTreesTest, FindsWhatIsMountedRightBeforeTheFirstLook) {
  const int failed = apart([&] {
    trees_ = FolderTrees::open({}).value();
    if (::mount("none", (top_ / "old").c_str(), "tmpfs", 0, nullptr) != 0) return 2;
    write(top_ / "old/mounted");
    clock_ahead = 3600;
    trees_.set_tops({{top_, {}}});
    news();
    trees_.retry();
    const auto told = news();
    return std::ranges::find(told, top_ / "old/mounted", &FileEvent::path) != told.end() ? 0 : 3;
  });
  if (failed == 2) GTEST_SKIP() << "no mounts here";
  EXPECT_EQ(failed, 0);
}

TEST_F(FolderTreesTest, TheNextWatchFindsWhatAMountHidUntilItEnded) {
  const int failed = apart([&] {
    if (::mount("none", (top_ / "old").c_str(), "tmpfs", 0, nullptr) != 0) return 2;
    clock_ahead = 3600;
    trees_.retry();
    news();
    trees_.read_queue();  // only now is all of it told
    const platform::ToldUntil since = trees_.told_until();
    if (::umount((top_ / "old").c_str()) != 0) return 3;
    trees_ = FolderTrees::open({}).value();
    trees_.set_tops({{top_, since}});
    const auto told = news();
    return std::ranges::find(told, top_ / "old/file", &FileEvent::path) != told.end() ? 0 : 4;
  });
  if (failed == 2) GTEST_SKIP() << "no mounts here";
  EXPECT_EQ(failed, 0);
}

TEST_F(FolderTreesTest, AnotherComputersFolderThatAnswersNoMoreHoldsNothingUp) {
  const int failed = apart([&] {
    const auto remote = top_ / "remote", link = elsewhere_ / "link", later = elsewhere_ / "later";
    std::filesystem::create_directory(remote);
    std::filesystem::create_directory(later);
    std::filesystem::create_directory_symlink(remote, link);
    const int silent = mount_silent_computer(remote);
    if (silent < 0) return 2;
    ::alarm(20);
    auto trees = FolderTrees::open({}).value();
    const auto look = [&] {
      trees.retry();
      while (trees.is_looking()) trees.look_on(1s);
    };
    trees.set_tops({{top_, {}}, {remote, {}}, {link, {}}, {later, {}}});
    look();
    if (trees.unwatched().size() != 2) return 3;
    if (::mount(remote.c_str(), later.c_str(), nullptr, MS_BIND, nullptr) != 0) return 4;
    look();
    if (trees.unwatched().size() != 3) return 5;
    write(top_ / "file");
    trees.read_queue();
    if (trees.take_events().empty()) return 6;
    // Once there is another folder in its place, that one is watched.
    ::umount2(later.c_str(), MNT_DETACH);
    ::close(silent);
    look();
    write(later / "file");
    trees.read_queue();
    return trees.take_events().empty() ? 7 : 0;
  });
  if (failed == 2) GTEST_SKIP() << "no such mounts here";
  EXPECT_EQ(failed, 0);
}

TEST_F(FolderTreesTest, OnlyASilentMountIsNotWatchedUntilItAnswers) {
  const int failed = apart([&] {
    const auto silent = top_ / "old", beside = top_ / "beside";
    std::filesystem::create_directory(beside);
    if (mount_silent_computer(silent, "fuse.davfs") < 0) return 2;
    ::alarm(20);
    const auto tells = [&](const std::filesystem::path& file) {
      const auto told = news();
      return std::ranges::find(told, file, &FileEvent::path) != told.end();
    };
    // It falls silent while it is watched, or was so before.
    for (const bool is_first : {false, true}) {
      if (is_first) {
        trees_ = FolderTrees::open({}).value();
        trees_.set_tops({{top_, platform::ToldUntil{times::now() - 1h, {}}}});
        news();
      }
      trees_.retry();
      const auto unwatched = trees_.unwatched();
      if (unwatched.size() != 1 || unwatched[0].folder != silent) return 3;
      write(beside / "file");
      if (!tells(beside / "file")) return 4;
    }
    if (::umount2(silent.c_str(), MNT_DETACH) != 0) return 5;
    if (::mount("none", silent.c_str(), "tmpfs", 0, nullptr) != 0) return 6;
    write(silent / "came");
    trees_.retry();
    if (!tells(silent / "came")) return 7;
    return trees_.unwatched().empty() ? 0 : 8;
  });
  if (failed == 2) GTEST_SKIP() << "no such mounts here";
  EXPECT_EQ(failed, 0);
}

}  // namespace

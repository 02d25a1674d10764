/*
 * Checks how FolderTrees shares out a small number of inotify watches, what it tells of folders
 * without one, and how it looks through folders in steps. Tests that need a limit write it to
 * /proc/sys/user inside apart() and open their trees only afterwards. There they return 0 for
 * success, 2 if the limit can't be set, which skips the test, and other numbers for a step that
 * failed. News needs a fixed order of calls: read_queue, look_on until is_looking is false, then
 * take_events.
 */
#include <fcntl.h>
#include <fstream>
#include <gmock/gmock.h>
#include <ranges>
#include <set>
#include <sys/inotify.h>
#include <unistd.h>

#include "apart.h"
#include "platform/folder_trees_fixture.h"

namespace {

using namespace std::chrono_literals;
using platform::FileEvent;
using platform::FileEventKind;
using platform::FolderTrees;
using testing::ElementsAre;
using testing::IsEmpty;

/// Whether these trees tell a file that is written now.
bool tells_new(FolderTrees& trees, const std::filesystem::path& file) {
  std::ofstream(file) << "content";
  // The queue is read at least once, since the event of this very write may be what starts the
  // looking. News of other files is taken along with it and dropped.
  do {
    trees.read_queue();
    trees.look_on(1s);
  } while (trees.is_looking());
  const auto told = trees.take_events();
  return std::ranges::find(told, file, &FileEvent::path) != told.end();
}

TEST_F(FolderTreesTest, WatchesTheUpperFoldersLeavesRoomForOthersAndTellsWhatItMisses) {
  const int failed = apart([&] {
    std::ofstream limit("/proc/sys/user/max_inotify_watches");
    if (!(limit << 8 << std::flush)) return 2;
    FolderTrees& trees = trees_ = FolderTrees::open(top_).value();
    const auto look = [&] {
      while (trees.is_looking()) trees.look_on(1s);
      trees.read_queue();
    };
    for (const char* name : {"a/1", "a/2", "b/1", "b/2", "c/1", "c/2"}) {
      std::filesystem::create_directories(top_ / name);
    }
    trees.watch();
    look();
    // A copy, so its folder can still be named after the trees have found room or been replaced.
    const auto unwatched = trees.unwatched();
    if (!unwatched || unwatched->error.system_error != ENOSPC) return 3;
    if (unwatched->folder.parent_path().parent_path() != top_) return 4;
    // The limit counts all inotify instances of the user together, so these two watches succeed
    // only if the trees hold at most six of the eight. They also use up the room that the next
    // retry would need.
    const int others = ::inotify_init1(0);
    for (const char* name : {"a", "b"}) {
      if (::inotify_add_watch(others, (top_ / name).c_str(), IN_CREATE) < 0) return 5;
    }
    write(unwatched->folder / "missed");
    trees.retry();
    look();
    if (!trees.unwatched() || !trees.take_events().empty()) return 6;
    clock_ahead = 3600;
    trees.read_queue();
    // Noted while the folder is still unwatched. The trees opened at the end start from here and
    // must tell the missed file again, so this must not count it as told.
    const platform::ToldUntil until = trees.told_until();
    limit.seekp(0);
    limit << 100 << std::flush;
    const auto tells_what_it_missed = [&] {
      look();
      const auto told = trees.take_events();
      return std::ranges::find(told, unwatched->folder / "missed", &FileEvent::path) != told.end();
    };
    trees.retry();
    // The search comes first because it looks until nothing is left; only then must no folder be
    // without a watch.
    if (!tells_what_it_missed() || trees.unwatched()) return 7;
    trees = FolderTrees::open(top_).value();
    trees.watch(until);
    return tells_what_it_missed() ? 0 : 8;
  });
  if (failed == 2) GTEST_SKIP() << "no user namespaces here";
  EXPECT_EQ(failed, 0);
}

/// Folders of another account, "0" and so on. False where the system refuses: only a true root can.
bool make_others(const std::filesystem::path& parent, int count) {
  constexpr uid_t kOther = 4711;
  for (int i = 0; i < count; ++i) {
    const auto folder = parent / std::to_string(i);
    std::filesystem::create_directory(folder);
    std::filesystem::permissions(folder, std::filesystem::perms::all);
    if (::chown(folder.c_str(), kOther, kOther) != 0) return false;
  }
  return true;
}

TEST_F(FolderTreesTest, OthersFoldersLeaveThePersonsTheirWatches) {
  if (!make_others(top_, 20)) GTEST_SKIP() << "only root can make another account's folder";
  const int failed = apart([&] {
    if (!(std::ofstream("/proc/sys/user/max_inotify_watches") << 16 << std::flush)) return 2;
    FolderTrees& trees = trees_ = FolderTrees::open(top_).value();
    trees.watch();
    if (!tells_new(trees, top_ / "file")) return 3;
    const auto is_watched = [&](int other) {
      return tells_new(trees, top_ / std::to_string(other) / "file");
    };
    const auto all_others = std::views::iota(0, 20);
    if (std::ranges::count_if(all_others, is_watched) != 3) return 4;
    const int another_programs = ::inotify_init1(0);
    // Takes 5 of the 16. The top, the old folder in it and the eight from a to h need 10 more, so
    // one is left for the others, as the count below expects.
    for (const char* folder : {"/", "/etc", "/proc", "/sys", "/usr"}) {
      if (::inotify_add_watch(another_programs, folder, IN_CREATE) < 0) return 8;
    }
    const std::filesystem::path own = top_ / "a/b/c/d/e/f/g/h";
    std::filesystem::create_directories(own);
    // The first file may be found just by looking through the new folders; the second is written
    // when that is done and needs the watch.
    if (!tells_new(trees, own / "first") || !tells_new(trees, own / "second")) return 5;
    // Others' folders without a watch are not reported: unwatched() must be empty though 19 of the
    // 20 have none.
    if (std::ranges::count_if(all_others, is_watched) != 1 || trees.unwatched()) return 6;

    // There is room for the others' by and by, and then they are found.
    std::filesystem::remove_all(top_ / "a");
    for (int i = 0; i < 18; ++i) std::filesystem::remove_all(top_ / std::to_string(i));
    tells_new(trees, top_ / "file");
    trees.retry();
    return is_watched(18) && is_watched(19) ? 0 : 7;
  });
  if (failed == 2) GTEST_SKIP() << "no user namespaces here";
  EXPECT_EQ(failed, 0);
}

TEST_F(FolderTreesTest, OthersFoldersLeaveTheirWatchesToThePersonsInAnotherTree) {
  if (!make_others(elsewhere_, 20)) GTEST_SKIP() << "only root can make another account's folder";
  const int failed = apart([&] {
    if (!(std::ofstream("/proc/sys/user/max_inotify_watches") << 16 << std::flush)) return 2;
    trees_ = FolderTrees::open(top_).value();
    FolderTrees shared = FolderTrees::open(elsewhere_).value();
    const auto others_watched = [&] {
      return std::ranges::count_if(std::views::iota(0, 20), [&](int other) {
        return tells_new(shared, elsewhere_ / std::to_string(other) / "file");
      });
    };
    shared.watch();
    trees_.watch();
    if (!tells_new(shared, elsewhere_ / "file") || others_watched() != 3) return 3;
    const std::filesystem::path own = top_ / "a/b/c/d/e/f/g/h";
    std::filesystem::create_directories(own);
    if (!tells_new(trees_, own / "first") || !tells_new(trees_, own / "second") || trees_.unwatched())
      return 4;
    // Three before, one now: this tree has given up watches for folders that lie in the other one,
    // without a call of its own retry().
    if (others_watched() != 1) return 5;

    std::filesystem::remove_all(top_ / "a");
    tells_new(trees_, top_ / "file");
    shared.retry();
    tells_new(shared, elsewhere_ / "file");
    return others_watched() > 1 ? 0 : 6;
  });
  if (failed == 2) GTEST_SKIP() << "no user namespaces here";
  EXPECT_EQ(failed, 0);
}

TEST_F(FolderTreesTest, OthersWhoMakeAndDeleteFoldersUseUpNoMoreWatches) {
  if (!make_others(top_, 40) || !make_others(elsewhere_, 30))
    GTEST_SKIP() << "only root can make another account's folder";
  const int failed = apart([&] {
    if (!(std::ofstream("/proc/sys/user/max_inotify_watches") << 16 << std::flush)) return 2;
    FolderTrees& trees = trees_ = FolderTrees::open(top_).value();
    const auto look = [&] {
      do {
        trees.read_queue();
        trees.look_on(1s);
      } while (trees.is_looking());
    };
    trees.watch();
    look();
    // Each round moves one folder in and deletes an old one, so 40 of the others' remain after it.
    // Watches kept for deleted folders, or added for each newcomer, would pile up over the 30
    // rounds.
    for (int i = 0; i < 30; ++i) {
      std::filesystem::rename(elsewhere_ / std::to_string(i), top_ / ("new" + std::to_string(i)));
      look();
      std::filesystem::remove(top_ / std::to_string(39 - i));
      look();
      trees.retry();
      look();
    }
    // The top, the old folder in it and three of the others' are watched.
    const int another_programs = ::inotify_init1(0);
    // If the trees hold 5 of the 16, exactly 11 remain. Each goes to a different folder, as an
    // instance that asks for the same folder twice gets the same watch.
    for (int i = 0; i < 16 - 5; ++i) {
      const auto folder = top_ / ("new" + std::to_string(i));
      if (::inotify_add_watch(another_programs, folder.c_str(), IN_CREATE) < 0) return 3;
    }
    return 0;
  });
  if (failed == 2) GTEST_SKIP() << "no user namespaces here";
  EXPECT_EQ(failed, 0);
}

TEST_F(FolderTreesTest, ThePersonsFoldersAreLookedThroughBeforeOthers) {
  if (!make_others(top_, 10)) GTEST_SKIP() << "only root can make another account's folder";
  // Others' folders are made before and after this one, so the order of making can't be what puts
  // it first. The look without any time then has to choose it and leave the others' for later.
  std::filesystem::create_directory(top_ / "mine");
  write(top_ / "mine/file");
  make_others(top_ / "old", 10);
  trees_.read_queue();
  trees_.look_on(0s);
  EXPECT_THAT(trees_.take_events(), ElementsAre(FileEvent{FileEventKind::Created, top_ / "mine/file"}));
  EXPECT_TRUE(trees_.is_looking());
}

TEST_F(FolderTreesTest, ALinkInTheWayLeadsNowhere) {
  std::filesystem::create_directories(elsewhere_ / "other/b");
  write(elsewhere_ / "other/b/private");
  move_old_tree_in();
  trees_.look_on(0s);  // "a", so "a/b" is next
  // "a/b" is waiting to be looked at while "a" becomes a link, so following the whole path would
  // end in a folder outside the tree.
  std::filesystem::rename(top_ / "tree/a", elsewhere_ / "a");
  std::filesystem::create_directory_symlink(elsewhere_ / "other", top_ / "tree/a");
  EXPECT_THAT(news(),
              testing::Not(testing::Contains(testing::Field(&FileEvent::path, top_ / "tree/a/b/private"))));
  // No news of this second write means that no watch was put on the folder behind the link either.
  write(elsewhere_ / "other/b/private");
  EXPECT_THAT(news(), IsEmpty());
}

TEST_F(FolderTreesTest, AFolderWithVeryManyFilesTakesTurnsAndMayBeRenamedMeanwhile) {
  constexpr std::size_t kFiles = 2500;
  std::filesystem::create_directory(elsewhere_ / "large");
  for (std::size_t i = 0; i < kFiles; ++i) write(elsewhere_ / "large" / std::to_string(i));
  clock_ahead = 3600;
  news();
  std::filesystem::rename(elsewhere_ / "large", top_ / "large");
  trees_.read_queue();
  trees_.look_on(0s);
  std::set<std::filesystem::path> told;
  for (const FileEvent& event : trees_.take_events()) told.insert(event.path.filename());
  EXPECT_LT(told.size(), kFiles);
  std::filesystem::rename(top_ / "large", top_ / "renamed");
  for (const FileEvent& event : news()) {
    // What the first turn left out must come under the new name; an event that still says "large"
    // doesn't count.
    if (event.path.parent_path() == top_ / "renamed") told.insert(event.path.filename());
  }
  EXPECT_EQ(told.size(), kFiles);
}

TEST_F(FolderTreesTest, FoldersThatWentUnnoticedLeaveTheirRoomToNewOnes) {
  const int failed = apart([&] {
    if (!(std::ofstream("/proc/sys/user/max_inotify_watches") << 12 << std::flush)) return 2;
    FolderTrees& trees = trees_ = FolderTrees::open(top_).value();
    const auto look = [&] {
      while (!trees.read_queue()) continue;
      while (trees.is_looking()) trees.look_on(1s);
    };
    for (const char* name : {"a", "b", "c", "d", "e"}) std::filesystem::create_directory(top_ / name);
    trees.watch();
    look();
    overflow();
    // If the trees went on counting a to e, these five, the five new ones and the top would come
    // to 11 of the 12 watches, though the kernel drops the watch of a deleted folder by itself.
    for (const char* name : {"a", "b", "c", "d", "e"}) {
      std::filesystem::remove(top_ / name);
      std::filesystem::create_directory(top_ / ("new-" + std::string(name)));
    }
    look();
    trees.retry();
    look();
    return !trees.unwatched() ? 0 : 3;
  });
  if (failed == 2) GTEST_SKIP() << "no user namespaces here";
  EXPECT_EQ(failed, 0);
}

TEST_F(FolderTreesTest, AnotherTopIsWatchedThoughAnotherTreeHasTakenItsRoom) {
  const int failed = apart([&] {
    if (!(std::ofstream("/proc/sys/user/max_inotify_watches") << 16 << std::flush)) return 2;
    for (int i = 0; i < 20; ++i) std::filesystem::create_directory(elsewhere_ / std::to_string(i));
    trees_ = FolderTrees::open(top_).value();
    trees_.watch();
    // Would need 21 watches for its top and 20 folders, more than the 16 there are, so it stays
    // short to the end.
    FolderTrees large = FolderTrees::open(elsewhere_).value();
    large.watch();
    if (!tells_new(trees_, top_ / "file") || !tells_new(large, elsewhere_ / "file")) return 3;
    // The larger tree is offered the freed room before the new top exists, so the new top has to
    // get its watch although others were waiting for it.
    std::filesystem::rename(top_, folder_.path() / "before");
    trees_.retry();
    large.retry();
    tells_new(large, elsewhere_ / "file");
    std::filesystem::create_directory(top_);
    trees_.retry();
    return tells_new(trees_, top_ / "file") && !trees_.unwatched() && large.unwatched() ? 0 : 4;
  });
  if (failed == 2) GTEST_SKIP() << "no user namespaces here";
  EXPECT_EQ(failed, 0);
}

TEST_F(FolderTreesTest, NoticesAnotherTopThoughAFolderInItHasNoWatch) {
  const int failed = apart([&] {
    if (!(std::ofstream("/proc/sys/user/max_inotify_watches") << 4 << std::flush)) return 2;
    FolderTrees& trees = trees_ = FolderTrees::open(top_).value();
    std::filesystem::create_directories(top_ / "a/b/c");
    // The same folders as in the top, so after the exchange the one without a watch is found again
    // by its path, and that alone doesn't show that the top is another.
    std::filesystem::create_directories(elsewhere_ / "other/a/b/c");
    write(elsewhere_ / "other/file");
    clock_ahead = 3600;
    trees.watch();
    while (trees.is_looking()) trees.look_on(1s);
    if (!trees.unwatched()) return 3;
    std::filesystem::rename(top_, elsewhere_ / "top");
    std::filesystem::rename(elsewhere_ / "other", top_);
    trees.retry();
    while (trees.is_looking()) trees.look_on(1s);
    const auto told = trees.take_events();
    return std::ranges::find(told, top_ / "file", &FileEvent::path) != told.end() ? 0 : 4;
  });
  if (failed == 2) GTEST_SKIP() << "no user namespaces here";
  EXPECT_EQ(failed, 0);
}

}  // namespace

#include "platform/linux/folder_trees.h"

#include <atomic>
#include <fcntl.h>
#include <fmt/format.h>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <set>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

#include "apart.h"
#include "private_folder.h"
#include "silent_computer.h"
#include "without_privileges.h"

namespace {

/// By how many seconds the program's clock is ahead of the disk's: everything is old once it is written.
std::atomic<time_t> ahead = 0;

}  // namespace

/// Stands in for the system library's own function in the whole test program.
extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept {
  const long result = ::syscall(SYS_clock_gettime, clock, time);
  if (clock == CLOCK_REALTIME) time->tv_sec += ahead;
  return static_cast<int>(result);
}

namespace {

using namespace std::chrono_literals;
using platform::FileEvent;
using platform::FileEventKind;
using platform::FolderTrees;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

/// Without a thread: what happens between two calls of news() is in the system's queue until the second.
class FolderTreesTest : public testing::Test {
 protected:
  void SetUp() override {
    std::filesystem::create_directories(top_ / "old");
    std::filesystem::create_directories(elsewhere_);
    write(top_ / "old/file");
    std::this_thread::sleep_for(150ms);  // older than the slack that clocks are given
    trees_.set_tops({{top_, {}}});
    EXPECT_THAT(news(), IsEmpty());
  }
  void TearDown() override { ahead = 0; }

  /// Puts a folder with an old file, in "a/b", into the top.
  void move_old_tree_in() {
    std::filesystem::create_directories(elsewhere_ / "tree/a/b");
    write(elsewhere_ / "tree/a/b/file");
    ahead = 3600;
    news();
    std::filesystem::rename(elsewhere_ / "tree", top_ / "tree");
    trees_.read_queue();
    trees_.look_on(0s);  // "tree" alone: the rest has to wait
  }

  static void write(const std::filesystem::path& path) { std::ofstream(path) << "content"; }

  void overflow() {
    std::ifstream limit("/proc/sys/fs/inotify/max_queued_events");
    std::size_t most_events = 0;
    limit >> most_events;
    for (std::size_t i = 0; i < most_events; i += 4) {
      std::filesystem::rename(top_ / "old/file", top_ / "file");
      std::filesystem::rename(top_ / "file", top_ / "old/file");
    }
  }

  std::vector<FileEvent> news() {
    bool is_all = false;
    while (!is_all || trees_.is_looking()) {
      is_all = trees_.read_queue();
      trees_.look_on(1s);
    }
    return trees_.take_events();
  }

  PrivateFolder folder_;
  const std::filesystem::path top_ = folder_.path() / "top";
  const std::filesystem::path elsewhere_ = folder_.path() / "elsewhere";
  FolderTrees trees_ = FolderTrees::open({folder_.path() / "top/own"}).value();
};

TEST_F(FolderTreesTest, TellsWhatHappensToFiles) {
  const auto file = top_ / "old/new";
  write(file);
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Created, file}));
  write(file);
  std::filesystem::rename(file, top_ / "renamed");
  std::filesystem::rename(top_ / "renamed", elsewhere_ / "away");
  std::filesystem::rename(elsewhere_ / "away", top_ / "back");
  std::filesystem::remove(top_ / "back");
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Written, file},
                                  FileEvent{FileEventKind::RenamedFrom, file},
                                  FileEvent{FileEventKind::RenamedTo, top_ / "renamed"},
                                  FileEvent{FileEventKind::RenamedFrom, top_ / "renamed"},
                                  FileEvent{FileEventKind::MovedIn, top_ / "back"},
                                  FileEvent{FileEventKind::Removed, top_ / "back"}));
}

TEST_F(FolderTreesTest, TellsWhetherANewNameHadAFile) {
  const auto had_file = [&](const std::filesystem::path& name) {
    write(elsewhere_ / "file");
    news();
    std::filesystem::rename(elsewhere_ / "file", name);
    return std::ranges::any_of(news(), &FileEvent::had_file);
  };
  EXPECT_TRUE(had_file(top_ / "old/file"));
  EXPECT_FALSE(had_file(top_ / "old/new"));
  EXPECT_TRUE(had_file(top_ / "old/new"));
  EXPECT_FALSE(had_file(top_ / "new"));
  std::filesystem::rename(top_ / "old", top_ / "renamed");
  EXPECT_TRUE(had_file(top_ / "renamed/file"));
  std::filesystem::remove(top_ / "renamed/file");
  write(top_ / "renamed/file");
  EXPECT_TRUE(news().back().had_file);

  // What is found may be told by an event that was not read yet.
  std::filesystem::create_directory(top_ / "made");
  trees_.read_queue();
  write(top_ / "made/before");
  trees_.look_on(1s);
  std::filesystem::rename(top_ / "made/before", top_ / "made/after");
  for (const FileEvent& event : news()) EXPECT_FALSE(event.had_file) << event.path;
}

TEST_F(FolderTreesTest, TellsAFileOnceItIsClosedOrLinkedOrOpenForLong) {
  const times::Time before = times::now();
  std::ofstream open(top_ / "download");
  open << "half" << std::flush;
  ahead = 3600;
  ::mkfifo((top_ / "pipe").c_str(), 0600);
  std::filesystem::create_symlink(top_ / "old/file", top_ / "link");
  EXPECT_THAT(news(), IsEmpty());
  std::filesystem::create_hard_link(top_ / "old/file", top_ / "second-name");
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Created, top_ / "second-name"}));
  EXPECT_LT(trees_.told_until().moment, before);  // or the next watch would never tell of the download
  trees_.retry();
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Created, top_ / "download"}));
  EXPECT_GE(trees_.told_until().moment, before);
  open.close();
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Written, top_ / "download"}));
}

TEST_F(FolderTreesTest, TellsWhatMayBeReadOnlyLater) {
  using std::filesystem::perms;
  const WithoutPrivileges as_anybody;
  const auto folder = top_ / "closed";
  std::filesystem::create_directory(folder);
  for (const auto& file : {folder / "inside", top_ / "file"}) write(file);
  std::filesystem::permissions(folder, perms::owner_write | perms::owner_exec);
  std::filesystem::permissions(top_ / "file", perms::owner_write);
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Created, top_ / "file"}));
  trees_.retry();
  EXPECT_THAT(news(), IsEmpty());

  for (const auto& path : {folder, top_ / "file"}) std::filesystem::permissions(path, perms::owner_all);
  trees_.retry();
  EXPECT_THAT(news(), UnorderedElementsAre(FileEvent{FileEventKind::Created, folder / "inside"},
                                           FileEvent{FileEventKind::Created, top_ / "file"}));
  write(folder / "later");
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Created, folder / "later"}));
  trees_.retry();
  EXPECT_THAT(news(), IsEmpty());
}

TEST_F(FolderTreesTest, TellsWhatMayBeRunOnlyLater) {
  using std::filesystem::perms;
  const WithoutPrivileges as_anybody;
  const auto program = top_ / "program";
  write(program);
  std::filesystem::permissions(program, perms::none);
  const auto is_told = ElementsAre(FileEvent{FileEventKind::Created, program});
  EXPECT_THAT(news(), is_told);
  std::filesystem::permissions(program, perms::owner_exec);
  trees_.retry();
  EXPECT_THAT(news(), is_told) << "though nobody may read it";
  trees_.retry();
  EXPECT_THAT(news(), IsEmpty());
}

TEST_F(FolderTreesTest, TellsWhatLiesInNewFolders) {
  std::filesystem::create_directories(top_ / "a/b/c");
  write(top_ / "a/b/c/made");
  std::filesystem::create_directories(elsewhere_ / "x/y");
  write(elsewhere_ / "x/y/moved");
  std::filesystem::rename(elsewhere_ / "x", top_ / "x");
  EXPECT_THAT(news(), UnorderedElementsAre(FileEvent{FileEventKind::Created, top_ / "a/b/c/made"},
                                           FileEvent{FileEventKind::Created, top_ / "x/y/moved"}));
}

TEST_F(FolderTreesTest, PathsStayRightWhenFoldersMove) {
  std::filesystem::create_directories(top_ / "a/b");
  news();
  std::filesystem::rename(top_ / "a", top_ / "renamed");
  write(top_ / "renamed/b/file");
  std::filesystem::create_directories(top_ / "renamed/b/c");
  std::filesystem::rename(top_ / "renamed/b", top_ / "b");  // "c" is looked for under a name that is gone
  write(top_ / "b/c/deep");
  const auto told = news();
  EXPECT_THAT(told, testing::Contains(FileEvent{FileEventKind::Created, top_ / "renamed/b/file"}));
  EXPECT_THAT(told, testing::Contains(FileEvent{FileEventKind::Created, top_ / "b/c/deep"}));

  std::filesystem::rename(top_ / "b", top_ / "d");  // whoever was told of "b/c/deep" may not have looked yet
  EXPECT_THAT(news(), testing::Contains(FileEvent{FileEventKind::Written, top_ / "d/c/deep"}));

  std::filesystem::rename(top_ / "d", elsewhere_ / "b");
  news();
  write(elsewhere_ / "b/c/private");
  EXPECT_THAT(news(), IsEmpty());
}

TEST_F(FolderTreesTest, LeavesOutTheProgramsOwnFolderUnderAnyName) {
  std::filesystem::create_directories(top_ / "own/deeper");
  std::filesystem::create_directory_symlink(top_, folder_.path() / "link");
  trees_.set_tops({{folder_.path() / "link", {}}});
  news();
  write(top_ / "own/note");
  write(top_ / "own/deeper/note");
  write(top_ / "told");
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Created, top_ / "told"}));
}

TEST_F(FolderTreesTest, WatchesATopThatComesBack) {
  std::filesystem::rename(top_, elsewhere_ / "top");
  news();
  write(elsewhere_ / "top/unseen");
  EXPECT_THAT(news(), IsEmpty());
  std::filesystem::create_directories(top_);
  write(top_ / "seen");
  trees_.retry();
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Created, top_ / "seen"}));
  trees_.retry();
  EXPECT_THAT(news(), IsEmpty());
}

TEST_F(FolderTreesTest, WatchesTheFolderThatStandsInATopsPlace) {
  const auto upper = folder_.path() / "upper";
  for (const char* place : {"upper/top", "first", "second"}) {
    std::filesystem::create_directories(folder_.path() / place);
    write(folder_.path() / place / "file");
  }
  std::filesystem::create_directory_symlink("first", folder_.path() / "link");
  trees_.set_tops({{upper / "top", {}}, {folder_.path() / "link", {}}});
  news();
  std::filesystem::rename(upper, folder_.path() / "away");
  std::filesystem::create_directories(upper / "top/deeper");
  write(upper / "top/deeper/new");
  std::filesystem::remove(folder_.path() / "link");
  std::filesystem::create_directory_symlink("second", folder_.path() / "link");
  EXPECT_THAT(news(), IsEmpty());
  trees_.retry();
  EXPECT_THAT(news(),
              UnorderedElementsAre(FileEvent{FileEventKind::Created, upper / "top/deeper/new"},
                                   FileEvent{FileEventKind::Created, folder_.path() / "second/file"}));
  write(folder_.path() / "away/top/file");
  write(folder_.path() / "first/file");
  write(upper / "top/deeper/new");
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Written, upper / "top/deeper/new"}));
}

TEST_F(FolderTreesTest, OldFilesAreFoundThoughTheirFolderIsRenamedBeforeAnybodyLooked) {
  move_old_tree_in();
  std::filesystem::rename(top_ / "tree/a", top_ / "tree/c");
  trees_.look_on(0s);  // "a" is gone, and nobody has heard of it
  std::filesystem::rename(top_ / "tree", top_ / "renamed");
  EXPECT_THAT(news(), testing::Contains(FileEvent{FileEventKind::Found, top_ / "renamed/c/b/file"}));
}

TEST_F(FolderTreesTest, OldFilesAreFoundThoughTheQueueOverflowed) {
  move_old_tree_in();
  overflow();
  EXPECT_THAT(news(), testing::Contains(FileEvent{FileEventKind::Found, top_ / "tree/a/b/file"}));
}

TEST_F(FolderTreesTest, LooksThroughFoldersWhenTheQueueOverflowed) {
  overflow();
  std::filesystem::create_directories(top_ / "late/folder");
  write(top_ / "late/folder/file");
  write(top_ / "old/file");
  std::filesystem::create_directories(elsewhere_ / "x");
  write(elsewhere_ / "x/moved");
  std::filesystem::rename(elsewhere_ / "x", top_ / "x");
  std::set<std::filesystem::path> told;
  for (const FileEvent& event : news()) told.insert(event.path);
  EXPECT_THAT(told, UnorderedElementsAre(top_ / "file", top_ / "old/file", top_ / "late/folder/file",
                                         top_ / "x/moved"));
}

TEST_F(FolderTreesTest, AnotherTopBringsItsOldFilesThoughTheQueueOverflowed) {
  std::filesystem::create_directories(elsewhere_ / "other/a");
  write(elsewhere_ / "other/a/file");
  ahead = 3600;
  news();
  overflow();
  std::filesystem::rename(top_, elsewhere_ / "top");
  std::filesystem::rename(elsewhere_ / "other", top_);
  EXPECT_THAT(news(), testing::Contains(FileEvent{FileEventKind::Found, top_ / "a/file"}));
}

TEST_F(FolderTreesTest, WhoeverWakesUpLateStillLooksForWhatTheQueueDropped) {
  const OpenFile nobody = files::opened(::eventfd(0, 0)).value();
  std::thread meanwhile([&] {
    std::this_thread::sleep_for(50ms);
    ahead = 3600;  // the program stands still while all this happens
    overflow();
    write(top_ / "late");
  });
  trees_.wait(nobody, 10s);
  meanwhile.join();
  EXPECT_THAT(news(), testing::Contains(FileEvent{FileEventKind::Found, top_ / "late"}));
}

TEST_F(FolderTreesTest, TellsWhatChangedBetweenTheQuestionAndTheFirstLook) {
  const times::Time asked_at = times::now();
  write(top_ / "new");
  ahead = 3600;
  trees_ = FolderTrees::open({}).value();
  trees_.set_tops({{top_, {}}}, asked_at);
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Found, top_ / "new"}));
}

TEST_F(FolderTreesTest, TheNextWatchFindsAChangeOfWhichTheSystemWasLateToTell) {
  ahead = 5;
  write(top_ / "old/file");
  trees_ = FolderTrees::open({}).value();  // as if the program had died before the event
  trees_.set_tops({{top_, {}}});
  news();
  const platform::ToldUntil since = trees_.told_until();
  trees_ = FolderTrees::open({}).value();
  trees_.set_tops({{top_, since}});
  EXPECT_THAT(news(), ElementsAre(testing::Field(&FileEvent::path, top_ / "old/file")));
}

TEST_F(FolderTreesTest, AnotherFolderSinceAnEarlierWatchBringsItsOldFiles) {
  ahead = 3600;
  news();
  const platform::ToldUntil since = trees_.told_until();
  EXPECT_EQ(since.folders.size(), 1u);
  const auto told_by_next_watch = [&] {
    trees_ = FolderTrees::open({}).value();
    trees_.set_tops({{top_, since}});
    return news();
  };
  EXPECT_THAT(told_by_next_watch(), IsEmpty());
  std::filesystem::rename(top_, elsewhere_ / "top");
  std::filesystem::create_directories(elsewhere_ / "other/a");
  write(elsewhere_ / "other/a/file");
  std::filesystem::rename(elsewhere_ / "other", top_);
  EXPECT_THAT(told_by_next_watch(), ElementsAre(FileEvent{FileEventKind::Found, top_ / "a/file"}));
}

TEST_F(FolderTreesTest, WatchesTheUpperFoldersLeavesRoomForOthersAndTellsWhatItMisses) {
  const int failed = apart([&] {
    std::ofstream limit("/proc/sys/user/max_inotify_watches");
    if (!(limit << 8 << std::flush)) return 2;
    FolderTrees trees = FolderTrees::open({}).value();
    const auto look = [&] {
      while (trees.is_looking()) trees.look_on(1s);
      trees.read_queue();
    };
    for (const char* name : {"a/1", "a/2", "b/1", "b/2", "c/1", "c/2"}) {
      std::filesystem::create_directories(top_ / name);
    }
    trees.set_tops({{top_, {}}});
    look();
    const auto unwatched = trees.unwatched();
    if (unwatched.size() != 1 || unwatched[0].error.system_error != ENOSPC) return 3;
    if (unwatched[0].folder.parent_path().parent_path() != top_) return 4;
    const int others = ::inotify_init1(0);
    for (const char* name : {"a", "b"}) {
      if (::inotify_add_watch(others, (top_ / name).c_str(), IN_CREATE) < 0) return 5;
    }
    write(unwatched[0].folder / "missed");
    trees.retry();
    look();
    if (trees.unwatched().size() != 1 || !trees.take_events().empty()) return 6;
    ahead = 3600;
    trees.read_queue();
    const platform::ToldUntil until = trees.told_until();
    limit.seekp(0);
    limit << 100 << std::flush;
    const auto tells_what_it_missed = [&] {
      look();
      const auto told = trees.take_events();
      return std::ranges::find(told, unwatched[0].folder / "missed", &FileEvent::path) != told.end();
    };
    trees.retry();
    if (!tells_what_it_missed() || !trees.unwatched().empty()) return 7;
    trees = FolderTrees::open({}).value();
    trees.set_tops({{top_, until}});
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
    FolderTrees trees = FolderTrees::open({}).value();
    const auto tells = [&](const std::filesystem::path& file) {
      write(file);
      do {
        trees.read_queue();
        trees.look_on(1s);
      } while (trees.is_looking());
      const auto told = trees.take_events();
      return std::ranges::find(told, file, &FileEvent::path) != told.end();
    };
    trees.set_tops({{top_, {}}});
    if (!tells(top_ / "file")) return 3;
    const auto unwatched = trees.unwatched();
    if (unwatched.size() != 1 || unwatched[0].folder.parent_path() != top_) return 4;
    std::filesystem::create_directories(top_ / "own/a/b/c");
    if (!tells(top_ / "own/a/b/c/first") || !tells(top_ / "own/a/b/c/second")) return 5;

    // There is room for the others' by and by, and then they are found.
    for (int i = 0; i < 18; ++i) std::filesystem::remove(top_ / std::to_string(i));
    tells(top_ / "file");
    trees.retry();
    if (!tells(top_ / "18/file") || !tells(top_ / "19/file") || !trees.unwatched().empty()) return 6;
    return 0;
  });
  if (failed == 2) GTEST_SKIP() << "no user namespaces here";
  EXPECT_EQ(failed, 0);
}

TEST_F(FolderTreesTest, ThePersonsFoldersAreLookedThroughBeforeOthers) {
  if (!make_others(top_, 10)) GTEST_SKIP() << "only root can make another account's folder";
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
  std::filesystem::rename(top_ / "tree/a", elsewhere_ / "a");
  std::filesystem::create_directory_symlink(elsewhere_ / "other", top_ / "tree/a");
  EXPECT_THAT(news(),
              testing::Not(testing::Contains(testing::Field(&FileEvent::path, top_ / "tree/a/b/private"))));
  write(elsewhere_ / "other/b/private");
  EXPECT_THAT(news(), IsEmpty());
}

TEST_F(FolderTreesTest, AFolderWithVeryManyFilesTakesTurnsAndMayBeRenamedMeanwhile) {
  constexpr std::size_t kFiles = 2500;
  std::filesystem::create_directory(elsewhere_ / "large");
  for (std::size_t i = 0; i < kFiles; ++i) write(elsewhere_ / "large" / std::to_string(i));
  ahead = 3600;
  news();
  std::filesystem::rename(elsewhere_ / "large", top_ / "large");
  trees_.read_queue();
  trees_.look_on(0s);
  std::set<std::filesystem::path> told;
  for (const FileEvent& event : trees_.take_events()) told.insert(event.path.filename());
  EXPECT_LT(told.size(), kFiles);
  std::filesystem::rename(top_ / "large", top_ / "renamed");
  for (const FileEvent& event : news()) {
    if (event.path.parent_path() == top_ / "renamed") told.insert(event.path.filename());
  }
  EXPECT_EQ(told.size(), kFiles);
}

TEST_F(FolderTreesTest, FoldersThatWentUnnoticedLeaveTheirRoomToNewOnes) {
  const int failed = apart([&] {
    if (!(std::ofstream("/proc/sys/user/max_inotify_watches") << 12 << std::flush)) return 2;
    FolderTrees trees = FolderTrees::open({}).value();
    const auto look = [&] {
      while (!trees.read_queue()) continue;
      while (trees.is_looking()) trees.look_on(1s);
    };
    for (const char* name : {"a", "b", "c", "d", "e"}) std::filesystem::create_directory(top_ / name);
    trees.set_tops({{top_, {}}});
    look();
    overflow();
    for (const char* name : {"a", "b", "c", "d", "e"}) {
      std::filesystem::remove(top_ / name);
      std::filesystem::create_directory(top_ / ("new-" + std::string(name)));
    }
    look();
    trees.retry();
    look();
    return trees.unwatched().empty() ? 0 : 3;
  });
  if (failed == 2) GTEST_SKIP() << "no user namespaces here";
  EXPECT_EQ(failed, 0);
}

TEST_F(FolderTreesTest, NoticesAnotherTopThoughAFolderInItHasNoWatch) {
  const int failed = apart([&] {
    if (!(std::ofstream("/proc/sys/user/max_inotify_watches") << 4 << std::flush)) return 2;
    FolderTrees trees = FolderTrees::open({}).value();
    std::filesystem::create_directories(top_ / "a/b/c");
    std::filesystem::create_directories(elsewhere_ / "other/a/b/c");
    write(elsewhere_ / "other/file");
    ahead = 3600;
    trees.set_tops({{top_, {}}});
    while (trees.is_looking()) trees.look_on(1s);
    if (trees.unwatched().size() != 1) return 3;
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
    ahead = 3600;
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
    ahead = 3600;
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

}  // namespace

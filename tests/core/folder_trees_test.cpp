/*
 * Changes files and folders below a watched folder on the real file system and compares the events
 * that FolderTrees gives for them. The fixture lets a small tree settle before a test begins, so a
 * test sees what it did itself. Nothing runs in the background: news() reads the queue, goes
 * through pending folders and takes the events, all on the calling thread. It does not call
 * retry(), so tests that depend on one call it themselves. The last test works in a forked child
 * that reports by its exit status.
 */
#include "platform/linux/folder_trees.h"

#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <set>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

#include "private_folder.h"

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
    trees_.set_tops({top_});
    // "old/file" was there before set_tops(), so it is no news. This call also finishes the first
    // look, which would otherwise mix with a test's own changes.
    EXPECT_THAT(news(), IsEmpty());
  }

  static void write(const std::filesystem::path& path) { std::ofstream(path) << "content"; }

  // Looking may take several rounds, and the queue is read again before each of them. Events are
  // handed over once: the next call returns what came after.
  std::vector<FileEvent> news() {
    do {
      trees_.read_queue();
      trees_.look_on(1s);
    } while (trees_.is_looking());
    return trees_.take_events();
  }

  // Must stay the first member: the paths below and the argument of open() are built from it.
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
  // "elsewhere" is not watched, so this move shows just its first half. The way back has no known
  // source and is told as MovedIn, not as RenamedTo.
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

TEST_F(FolderTreesTest, TellsAFileOnceItIsClosedOrLinkedOrOpenForLong) {
  std::ofstream open(top_ / "download");
  open << "half" << std::flush;
  ::mkfifo((top_ / "pipe").c_str(), 0600);
  // The pipe and this link are not told at all, while "download" is held back because it is still
  // open for writing.
  std::filesystem::create_symlink(top_ / "old/file", top_ / "link");
  EXPECT_THAT(news(), IsEmpty());
  // A hard link gives a finished file a further name. Nobody is going to close it, so it is told
  // at once.
  std::filesystem::create_hard_link(top_ / "old/file", top_ / "second-name");
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Created, top_ / "second-name"}));
  // Ends the waiting for a file that stays open. As it is told as Created here, its closing is
  // told as Written.
  trees_.retry();
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Created, top_ / "download"}));
  open.close();
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Written, top_ / "download"}));
}

TEST_F(FolderTreesTest, TellsWhatLiesInNewFolders) {
  std::filesystem::create_directories(top_ / "a/b/c");
  // Written before news() could put a watch on "a/b/c", so it has to be found by looking through
  // the new folders. The same goes for "moved", which is told as Created although its folder came
  // by a rename.
  write(top_ / "a/b/c/made");
  std::filesystem::create_directories(elsewhere_ / "x/y");
  write(elsewhere_ / "x/y/moved");
  std::filesystem::rename(elsewhere_ / "x", top_ / "x");
  EXPECT_THAT(news(), UnorderedElementsAre(FileEvent{FileEventKind::Created, top_ / "a/b/c/made"},
                                           FileEvent{FileEventKind::Created, top_ / "x/y/moved"}));
}

TEST_F(FolderTreesTest, PathsStayRightWhenFoldersMove) {
  std::filesystem::create_directories(top_ / "a/b");
  // Gives "a" and "a/b" their watches, so that the renames below hit folders already known by
  // their old paths.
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

  // An inotify watch stays with its folder wherever that moves. Unless the watches on "d" and the
  // folders in it are given up, the write below would still be told.
  std::filesystem::rename(top_ / "d", elsewhere_ / "b");
  news();
  write(elsewhere_ / "b/c/private");
  EXPECT_THAT(news(), IsEmpty());
}

TEST_F(FolderTreesTest, LeavesOutTheProgramsOwnFolderUnderAnyName) {
  std::filesystem::create_directories(top_ / "own/deeper");
  std::filesystem::create_directory_symlink(top_, folder_.path() / "link");
  // The top is now reached through a link, yet events are expected with paths below top_, and
  // "own" stays left out.
  trees_.set_tops({folder_.path() / "link"});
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
  EXPECT_TRUE(trees_.wants_retry());
  std::filesystem::create_directories(top_);
  write(top_ / "seen");
  trees_.retry();
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Created, top_ / "seen"}));
  EXPECT_FALSE(trees_.wants_retry());
}

TEST_F(FolderTreesTest, LooksThroughFoldersWhenTheQueueOverflowed) {
  std::ifstream limit("/proc/sys/fs/inotify/max_queued_events");
  std::size_t most_events = 0;
  limit >> most_events;
  // A round is two renames, and a rename between two watched folders queues two events, so it adds
  // four: a limit of 16384 takes 4096 rounds. The changes after the loop then meet a full queue
  // and have to be found by looking.
  for (std::size_t i = 0; i < most_events; i += 4) {
    std::filesystem::rename(top_ / "old/file", top_ / "file");
    std::filesystem::rename(top_ / "file", top_ / "old/file");
  }
  std::filesystem::create_directories(top_ / "late/folder");
  write(top_ / "late/folder/file");
  write(top_ / "old/file");
  std::filesystem::create_directories(elsewhere_ / "x");
  write(elsewhere_ / "x/moved");
  std::filesystem::rename(elsewhere_ / "x", top_ / "x");
  // A set, because one path may be told many times. "file" belongs in it for its renames, though
  // it is gone by the end.
  std::set<std::filesystem::path> told;
  for (const FileEvent& event : news()) told.insert(event.path);
  EXPECT_THAT(told, UnorderedElementsAre(top_ / "file", top_ / "old/file", top_ / "late/folder/file",
                                         top_ / "x/moved"));
}

/// In a process of its own with room for few watches.
TEST_F(FolderTreesTest, TellsThatTheTableOfWatchesIsFullAndGoesOnWhenItIsNot) {
  const pid_t child = ::fork();
  if (child == 0) {
    if (::unshare(CLONE_NEWUSER) != 0) ::_exit(2);
    std::ofstream limit("/proc/sys/user/max_inotify_watches");
    if (!(limit << 3 << std::flush)) ::_exit(2);
    FolderTrees trees = FolderTrees::open({}).value();
    const auto look = [&] {
      while (trees.is_looking()) trees.look_on(1s);
      trees.read_queue();
    };
    // The top, "old" and these three need five watches where three fit. A single entry in
    // unwatched() is expected all the same.
    for (const char* name : {"a", "b", "c"}) std::filesystem::create_directory(top_ / name);
    trees.set_tops({top_});
    look();
    const auto unwatched = trees.unwatched();
    if (unwatched.size() != 1 || unwatched[0].error.system_error != ENOSPC) ::_exit(3);
    write(unwatched[0].folder / "missed");
    trees.retry();
    look();
    // With the table still full, a retry must neither add a second entry nor tell of "missed".
    // That file is told after the limit is raised.
    if (trees.unwatched().size() != 1 || !trees.take_events().empty()) ::_exit(4);
    limit.seekp(0);
    limit << 100 << std::flush;
    trees.retry();
    look();
    ::_exit(trees.unwatched().empty() && trees.take_events().size() == 1 ? 0 : 5);
  }
  int status = 0;
  ::waitpid(child, &status, 0);
  // 2 means that the namespace or its limit could not be set up; 3 to 5 name the step that failed.
  // Comparing the whole status also catches a child that was killed.
  if (WEXITSTATUS(status) == 2) GTEST_SKIP() << "no user namespaces here";
  EXPECT_EQ(status, 0) << WEXITSTATUS(status);
}

}  // namespace

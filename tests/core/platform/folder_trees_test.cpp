/*
 * Checks which events FolderTrees tells about files below a folder. Tests change the disk, then
 * news() reads the system's queue and looks through folders until nothing is left to do, so what
 * happened between two calls is judged together. Recent files turn up as Created or Written, old
 * ones that are new to the watch as Found; setting clock_ahead makes files just written look old.
 * Some changes come to light only after retry(), and some tests replace trees_ by a new watch that
 * goes on from what the last one had told.
 */
#include <climits>
#include <fcntl.h>
#include <fstream>
#include <gmock/gmock.h>
#include <set>
#include <sys/eventfd.h>
#include <sys/stat.h>
#include <thread>

#include "platform/folder_trees_fixture.h"
#include "without_privileges.h"

namespace {

using namespace std::chrono_literals;
using platform::FileEvent;
using platform::FileEventKind;
using platform::FolderTrees;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

TEST_F(FolderTreesTest, TellsWhatHappensToFiles) {
  const auto file = top_ / "old/new";
  write(file);
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Created, file}));
  write(file);
  std::filesystem::rename(file, top_ / "renamed");
  std::filesystem::rename(top_ / "renamed", elsewhere_ / "away");
  // A file that comes from outside the top is MovedIn, not RenamedTo, since nothing ties it to the
  // earlier departure.
  std::filesystem::rename(elsewhere_ / "away", top_ / "back");
  std::filesystem::remove(top_ / "back");
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Written, file},
                                  FileEvent{FileEventKind::RenamedFrom, file},
                                  FileEvent{FileEventKind::RenamedTo, top_ / "renamed"},
                                  FileEvent{FileEventKind::RenamedFrom, top_ / "renamed"},
                                  FileEvent{FileEventKind::MovedIn, top_ / "back"},
                                  FileEvent{FileEventKind::Removed, top_ / "back"}));
}

// The names known in a folder decide this, so they have to be kept up to date through moves, and
// must follow when the folder itself is renamed.
TEST_F(FolderTreesTest, TellsWhetherANewNameHadAFile) {
  const auto had_file = [&](const std::filesystem::path& name) {
    write(elsewhere_ / "file");
    news();
    std::filesystem::rename(elsewhere_ / "file", name);
    return std::ranges::any_of(news(), &FileEvent::had_file);
  };
  EXPECT_TRUE(had_file(top_ / "old/file"));
  EXPECT_FALSE(had_file(top_ / "old/new"));
  // The call before put a file under this name, so the same question now has the other answer.
  EXPECT_TRUE(had_file(top_ / "old/new"));
  EXPECT_FALSE(had_file(top_ / "new"));
  std::filesystem::rename(top_ / "old", top_ / "renamed");
  EXPECT_TRUE(had_file(top_ / "renamed/file"));
  std::filesystem::remove(top_ / "renamed/file");
  write(top_ / "renamed/file");
  // Removal and new file are read in one go, and the name still counts as one that had a file.
  EXPECT_TRUE(news().back().had_file);

  // What is found may be told by an event that was not read yet.
  std::filesystem::create_directory(top_ / "made");
  // Reads that "made" exists but does not look into it yet. look_on() then finds "before" while
  // the event of its creation is still in the queue; that late event must not take the find for an
  // earlier file.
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
  // The download now looks an hour old, but that alone does not bring it: retry() has to be
  // called.
  clock_ahead = 3600;
  ::mkfifo((top_ / "pipe").c_str(), 0600);
  std::filesystem::create_symlink(top_ / "old/file", top_ / "link");
  EXPECT_THAT(news(), IsEmpty());
  // A second name is never written to and closed, so waiting for a close would mean never telling
  // of it.
  std::filesystem::create_hard_link(top_ / "old/file", top_ / "second-name");
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Created, top_ / "second-name"}));
  EXPECT_LT(trees_.told_until().moment, before);  // or the next watch would never tell of the download
  trees_.retry();
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Created, top_ / "download"}));
  EXPECT_GE(trees_.told_until().moment, before);
  open.close();
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Written, top_ / "download"}));
}

// mknod() makes files without opening them, so no close will ever be heard. Of 1500 such files
// 1000 are held back and the other 500 told at once.
TEST_F(FolderTreesTest, AnotherAccountsFilesWaitToBeClosedOnlyWhileFewDo) {
  constexpr uid_t kAnother = 4321;
  for (int i = 0; i < 1500; ++i) {
    const std::string file = top_ / std::to_string(i);
    if (::mknod(file.c_str(), S_IFREG | 0644, 0) != 0 || ::chown(file.c_str(), kAnother, -1) != 0)
      GTEST_SKIP() << "only root can make another account's files";
  }
  EXPECT_THAT(news(), testing::SizeIs(500));
}

TEST_F(FolderTreesTest, TellsWhatMayBeReadOnlyLater) {
  using std::filesystem::perms;
  // Root may read everything, which would make the rights set below meaningless.
  const WithoutPrivileges as_anybody;
  const auto folder = top_ / "closed";
  std::filesystem::create_directory(folder);
  for (const auto& file : {folder / "inside", top_ / "file"}) write(file);
  // Without the right to read, the folder's names cannot be listed, though files in it can be
  // reached by name.
  std::filesystem::permissions(folder, perms::owner_write | perms::owner_exec);
  std::filesystem::permissions(top_ / "file", perms::owner_write);
  // The unreadable file is told once now, and again when it can be read; "inside" has to wait
  // until its folder can be listed.
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Created, top_ / "file"}));
  trees_.retry();
  EXPECT_THAT(news(), IsEmpty());

  for (const auto& path : {folder, top_ / "file"}) std::filesystem::permissions(path, perms::owner_all);
  trees_.retry();
  EXPECT_THAT(news(), UnorderedElementsAre(FileEvent{FileEventKind::Created, folder / "inside"},
                                           FileEvent{FileEventKind::Created, top_ / "file"}));
  // The folder was not just looked through by retry(): it is watched from then on.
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
  // Gaining the right to run is enough for the file to be told a second time, and the last retry()
  // shows that it is not told a third.
  std::filesystem::permissions(program, perms::owner_exec);
  trees_.retry();
  EXPECT_THAT(news(), is_told) << "though nobody may read it";
  trees_.retry();
  EXPECT_THAT(news(), IsEmpty());
}

// The inner folders are filled before anybody can watch them, so their files are found by looking.
// Both trees are fresh, hence Created even for the one that was moved in.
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
  // Looking and reading events overlap here, so other events may come too; what matters is that
  // each file is told under a path that was right.
  const auto told = news();
  EXPECT_THAT(told, testing::Contains(FileEvent{FileEventKind::Created, top_ / "renamed/b/file"}));
  EXPECT_THAT(told, testing::Contains(FileEvent{FileEventKind::Created, top_ / "b/c/deep"}));

  std::filesystem::rename(top_ / "b", top_ / "d");  // whoever was told of "b/c/deep" may not have looked yet
  EXPECT_THAT(news(), testing::Contains(FileEvent{FileEventKind::Written, top_ / "d/c/deep"}));

  // A folder that has left the top must no longer be watched, although its files can still change.
  std::filesystem::rename(top_ / "d", elsewhere_ / "b");
  news();
  write(elsewhere_ / "b/c/private");
  EXPECT_THAT(news(), IsEmpty());
}

// Each level adds 201 bytes. The loop stops where the folder's own path still fits into PATH_MAX
// but that of a file in it does not.
TEST_F(FolderTreesTest, WhatNobodyCouldOpenIsNewsOnceItsPathIsShorter) {
  const std::string name(200, 'd');
  std::filesystem::path folder = top_ / name;
  while ((folder / name).native().size() < PATH_MAX) folder /= name;
  std::filesystem::create_directories(folder);
  news();
  const OpenFile held(::open(folder.c_str(), O_PATH | O_CLOEXEC));
  // The way through the open descriptor is short, so the file can be written although its full
  // path is too long to open.
  write(std::filesystem::path("/proc/self/fd") / std::to_string(held.number()) / name);
  clock_ahead = 3600;
  EXPECT_THAT(news(), IsEmpty());
  // Replacing 200 letters by 5 shortens every path below by 195 bytes.
  std::filesystem::rename(top_ / name, top_ / "short");
  EXPECT_TRUE(tells(top_ / "short" / folder.lexically_relative(top_ / name) / name));
}

TEST_F(FolderTreesTest, LeavesOutTheProgramsOwnFolderUnderAnyName) {
  std::filesystem::create_directories(top_ / "own/deeper");
  std::filesystem::create_directory_symlink(top_, folder_.path() / "link");
  // The top is opened through a link while the folder to leave out is given by its real path. Both
  // must be resolved to match, and the events show the real path.
  trees_ = FolderTrees::open(folder_.path() / "link", {top_ / "own"}).value();
  trees_.watch();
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
  // Nothing watches the place where the top used to be, so a new folder there is noticed at the
  // next retry().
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
  // Each change happens outside the folder that is watched, so news() stays empty until retry()
  // compares what now stands at the path.
  const auto told_after = [&](const std::filesystem::path& top, const auto& change) {
    trees_ = FolderTrees::open(top).value();
    trees_.watch();
    news();
    change();
    EXPECT_THAT(news(), IsEmpty());
    trees_.retry();
    return news();
  };
  const auto deeper = upper / "top/deeper/new";
  EXPECT_THAT(told_after(upper / "top",
                         [&] {
                           std::filesystem::rename(upper, folder_.path() / "away");
                           std::filesystem::create_directories(deeper.parent_path());
                           write(deeper);
                         }),
              ElementsAre(FileEvent{FileEventKind::Created, deeper}));
  // The first top lives on under "away", but its place was taken: writing there must be silent,
  // while the new folder is heard.
  write(folder_.path() / "away/top/file");
  write(deeper);
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Written, deeper}));

  EXPECT_THAT(told_after(folder_.path() / "link",
                         [&] {
                           std::filesystem::remove(folder_.path() / "link");
                           // Now the link leads to "second", and its file is told under the
                           // folder's real path, not the link's.
                           std::filesystem::create_directory_symlink("second", folder_.path() / "link");
                         }),
              ElementsAre(FileEvent{FileEventKind::Created, folder_.path() / "second/file"}));
  write(folder_.path() / "first/file");
  EXPECT_THAT(news(), IsEmpty());
}

TEST_F(FolderTreesTest, OldFilesAreFoundThoughTheirFolderIsRenamedBeforeAnybodyLooked) {
  move_old_tree_in();
  std::filesystem::rename(top_ / "tree/a", top_ / "tree/c");
  // Looks for "a" under the name that was read, while its renaming to "c" still waits in the
  // queue. The missing folder must not be crossed off as done, or its old file would never be
  // told.
  trees_.look_on(0s);  // "a" is gone, and nobody has heard of it
  std::filesystem::rename(top_ / "tree", top_ / "renamed");
  EXPECT_THAT(news(), testing::Contains(FileEvent{FileEventKind::Found, top_ / "renamed/c/b/file"}));
}

TEST_F(FolderTreesTest, OldFilesAreFoundThoughTheQueueOverflowed) {
  move_old_tree_in();
  // Nobody reads during the renames, so the queue fills up and later events are lost. The folders
  // still to be looked through must survive that.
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
  // A set, because the same file may be told both by an event and by looking. "file" is among them
  // since the renames in overflow() used that name.
  std::set<std::filesystem::path> told;
  for (const FileEvent& event : news()) told.insert(event.path);
  EXPECT_THAT(told, UnorderedElementsAre(top_ / "file", top_ / "old/file", top_ / "late/folder/file",
                                         top_ / "x/moved"));
}

TEST_F(FolderTreesTest, AnotherTopBringsItsOldFilesThoughTheQueueOverflowed) {
  std::filesystem::create_directories(elsewhere_ / "other/a");
  write(elsewhere_ / "other/a/file");
  clock_ahead = 3600;
  news();
  overflow();
  // The queue is full already, so no event tells of the exchange. That the top is another folder
  // has to be noticed without one, or its files would pass for old and known.
  std::filesystem::rename(top_, elsewhere_ / "top");
  std::filesystem::rename(elsewhere_ / "other", top_);
  EXPECT_THAT(news(), testing::Contains(FileEvent{FileEventKind::Found, top_ / "a/file"}));
}

TEST_F(FolderTreesTest, WhoeverWakesUpLateStillLooksForWhatTheQueueDropped) {
  // Nobody ever writes to it, so wait() can end only by news from the folders or after ten
  // seconds.
  const OpenFile nobody = files::opened(::eventfd(0, 0)).value();
  std::thread meanwhile([&] {
    std::this_thread::sleep_for(50ms);
    clock_ahead = 3600;  // the program stands still while all this happens
    overflow();
    write(top_ / "late");
  });
  trees_.wait(nobody, 10s);
  // Joined first, so that the overflow is complete and "late" is written before the queue is read.
  meanwhile.join();
  EXPECT_THAT(news(), testing::Contains(FileEvent{FileEventKind::Found, top_ / "late"}));
}

TEST_F(FolderTreesTest, TellsWhatChangedBetweenTheQuestionAndTheFirstLook) {
  const times::Time asked_at = times::now();
  write(top_ / "new");
  clock_ahead = 3600;
  trees_ = FolderTrees::open(top_).value();
  // The file looks an hour old at the first look, but it is newer than asked_at and must be told.
  trees_.watch({}, asked_at);
  EXPECT_THAT(news(), ElementsAre(FileEvent{FileEventKind::Found, top_ / "new"}));
}

TEST_F(FolderTreesTest, TheNextWatchFindsAChangeOfWhichTheSystemWasLateToTell) {
  clock_ahead = 5;
  write(top_ / "old/file");
  // Replacing trees_ throws away the unread event. The write also looks five seconds old, so
  // told_until() has to leave room for it, or the next watch would take it as told.
  trees_ = FolderTrees::open(top_).value();  // as if the program had died before the event
  trees_.watch();
  news();
  const platform::ToldUntil since = trees_.told_until();
  trees_ = FolderTrees::open(top_).value();
  trees_.watch(since);
  EXPECT_THAT(news(), ElementsAre(testing::Field(&FileEvent::path, top_ / "old/file")));
}

TEST_F(FolderTreesTest, AnotherFolderSinceAnEarlierWatchBringsItsOldFiles) {
  clock_ahead = 3600;
  news();
  const platform::ToldUntil since = trees_.told_until();
  // Remembers which folder was the top, not just the time: that is how the next watch can tell
  // another folder at the same path.
  EXPECT_EQ(since.folders.size(), 1u);
  const auto told_by_next_watch = [&] {
    trees_ = FolderTrees::open(top_).value();
    trees_.watch(since);
    return news();
  };
  EXPECT_THAT(told_by_next_watch(), IsEmpty());
  std::filesystem::rename(top_, elsewhere_ / "top");
  std::filesystem::create_directories(elsewhere_ / "other/a");
  write(elsewhere_ / "other/a/file");
  std::filesystem::rename(elsewhere_ / "other", top_);
  // The file is older than the time in "since", yet it is told, because its folder is not the one
  // watched then.
  EXPECT_THAT(told_by_next_watch(), ElementsAre(FileEvent{FileEventKind::Found, top_ / "a/file"}));
}

}  // namespace

/*
 * Checks which temporary files delete_old_file removes and which it leaves, and that the outcome
 * and the freed size are told correctly. The last argument is the time before which a file counts
 * as old, so passing tomorrow() takes age out of the question and leaves only the other reasons to
 * refuse. The end covers temporary_folder, which accepts a folder from an environment variable.
 */
#include "platform/temporary_files.h"

#include <fcntl.h>
#include <glib.h>
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include "anothers_link.h"
#include "base/files.h"
#include "private_folder.h"

namespace {

using namespace std::chrono_literals;
using platform::delete_old_file;
using platform::Deletion;
using std::filesystem::exists;

/// By this clock, everything that a test makes is old.
times::Time tomorrow() { return times::now() + 24h; }

class TemporaryFiles : public testing::Test {
 protected:
  // The content is five bytes long, which is the size that the deletions have to tell.
  std::filesystem::path make(const std::filesystem::path& name) { return put_file(top_ / name, "12345"); }

  // Has to stand before top_, which is initialised from it.
  PrivateFolder folder_;
  const std::filesystem::path top_ = folder_.path() / "tmp";
};

TEST_F(TemporaryFiles, AnOldOneIsDeleted) {
  make("old");
  make("below/old");
  // The person's own link to the folder is followed, unlike another account's in a later test.
  std::filesystem::create_symlink(top_, folder_.path() / "link");
  for (const char* name : {"old", "below/old"}) {
    const Deletion deletion = delete_old_file(folder_.path() / "link", name, tomorrow());
    EXPECT_EQ(deletion.outcome, Deletion::Deleted) << name;
    EXPECT_EQ(deletion.size, 5u);
  }
  EXPECT_TRUE(std::filesystem::is_empty(top_ / "below"));
  // Only "below" is left: the files are gone, but a folder that became empty stays.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(top_), {}), 1);
}

TEST_F(TemporaryFiles, OneThatCameAMomentAgoWithAnOldDateStays) {
  const auto path = make("unpacked");
  // Only the date of modification can be set back. The system notes the change itself with the
  // present time, which is how a file just unpacked from an archive is known to be new.
  files::set_modified(*files::open_regular(path), times::now() - 10000h).value();
  EXPECT_EQ(delete_old_file(top_, "unpacked", times::now() - 1h).outcome, Deletion::TooRecent);
  EXPECT_TRUE(exists(path));
}

TEST_F(TemporaryFiles, OneInUseStaysUntilNobodyHasIt) {
  const auto path = make("used");
  {
    const OpenFile reader = files::open_regular(path).value();
    EXPECT_EQ(delete_old_file(top_, "used", tomorrow()).outcome, Deletion::InUse);
  }
  // The file is closed when the lambda returns, so the mapping alone keeps it in use. A check of
  // open descriptors would not notice that.
  void* const mapped = [&] {
    const OpenFile file = files::open_regular(path).value();
    return ::mmap(nullptr, 5, PROT_READ, MAP_PRIVATE, file.number(), 0);
  }();
  const Deletion refused = delete_old_file(top_, "used", tomorrow());
  EXPECT_EQ(refused.outcome, Deletion::InUse);
  // A refusal tells the size as well, and the content must be untouched.
  EXPECT_EQ(refused.size, 5u);
  EXPECT_EQ(files::read(path, 100).value(), "12345");
  ::munmap(mapped, 5);
  EXPECT_EQ(delete_old_file(top_, "used", tomorrow()).outcome, Deletion::Deleted);
}

TEST_F(TemporaryFiles, WhatIsNoneOfOursStays) {
  const auto treasure = folder_.path() / "treasure/file";
  std::filesystem::create_directories(treasure.parent_path());
  files::replace(treasure, "mine").value();
  make("file");
  make(".X0-lock");
  make(".hidden/file");
  std::filesystem::create_symlink(treasure, top_ / "link");
  std::filesystem::create_symlink(treasure.parent_path(), top_ / "folder-link");
  // Opening a pipe to read it normally waits for a writer, so a look that opens it carelessly
  // would hang here.
  ASSERT_EQ(::mkfifo((top_ / "pipe").c_str(), 0600), 0);
  // These are links and ways through them, a pipe, hidden names, a way out through "..", a missing
  // file and a file used as a folder. The last is absolute, and joining it to top_ with "/" would
  // drop top_ altogether.
  std::vector<std::filesystem::path> names = {
      "link", "folder-link/file", "pipe",    ".X0-lock", ".hidden/file", "../treasure/file",
      "",     "missing",          "file/in", treasure};
  // Only a true root can give a file away.
  if (::chown(make("anothers").c_str(), 1, 1) == 0) names.emplace_back("anothers");
  else std::filesystem::remove(top_ / "anothers");
  // The iterator does not go through links, so the treasure outside is checked on its own below.
  const auto count = [&] { return std::distance(std::filesystem::recursive_directory_iterator(top_), {}); };
  const auto before = count();
  for (const auto& name : names) {
    EXPECT_EQ(delete_old_file(top_, name, tomorrow()).outcome, Deletion::NotOurs) << name;
  }
  EXPECT_EQ(count(), before);
  EXPECT_TRUE(exists(treasure));
}

/// As where "/tmp" lost the person's own folder in a restart.
TEST_F(TemporaryFiles, AnothersLinkInPlaceOfTheirFolderIsNotFollowed) {
  make("letter");
  // The link leads to the very folder whose letter could be deleted directly, so only the owner of
  // the link can be the reason to refuse.
  if (!put_anothers_link(top_, folder_.path() / "link"))
    GTEST_SKIP() << "only root can make another account's link";
  EXPECT_FALSE(platform::find_temporary_file(folder_.path() / "link", "letter"));
  EXPECT_EQ(delete_old_file(folder_.path() / "link", "letter", tomorrow()).outcome, Deletion::NotOurs);
}

TEST_F(TemporaryFiles, TheKeyToTheScreenStays) {
  ::setenv("XAUTHORITY_OF_A_TEST", make("xauth_1").c_str(), 1);
  // The file is kept because a variable of the environment holds its path. After the variable is
  // gone, the same call deletes it.
  EXPECT_EQ(delete_old_file(top_, "xauth_1", tomorrow()).outcome, Deletion::NotOurs);
  EXPECT_FALSE(platform::find_temporary_file(top_, "xauth_1"));
  ::unsetenv("XAUTHORITY_OF_A_TEST");
  EXPECT_EQ(delete_old_file(top_, "xauth_1", tomorrow()).outcome, Deletion::Deleted);
}

TEST_F(TemporaryFiles, OneWithAnotherNameFreesNothing) {
  const auto other = folder_.path() / "other";
  // Deleting one of two names leaves the content in place under the other, so the freed size is 0
  // and not 5.
  std::filesystem::create_hard_link(make("linked"), other);
  const Deletion deletion = delete_old_file(top_, "linked", tomorrow());
  EXPECT_EQ(deletion.outcome, Deletion::Deleted);
  EXPECT_EQ(deletion.size, 0u);
  EXPECT_EQ(files::read(other, 100).value(), "12345");
}

TEST(TemporaryFolder, OfTheEnvironmentCountsUnlessItHoldsTheHome) {
  const PrivateFolder folder;
  const std::filesystem::path home = g_get_home_dir();
  std::filesystem::create_symlink(home, folder.path() / "home");
  // "/" and the parent hold the home, and the home itself is refused in each spelling, even behind
  // a link. A relative or missing folder does not count either.
  const struct {
    std::string value;
    bool counts;
  } kCases[] = {{folder.path(), true},
                {folder.path() / "missing", false},
                {"", false},
                {".", false},
                {"/", false},
                {home.parent_path(), false},
                {home, false},
                {home / "", false},
                {folder.path() / "home", false}};
  for (const auto& [value, counts] : kCases) {
    ::setenv("FOLDER_OF_A_TEST", value.c_str(), 1);
    EXPECT_EQ(platform::temporary_folder("FOLDER_OF_A_TEST"),
              counts ? std::optional<std::filesystem::path>(value) : std::nullopt)
        << value;
  }
  ::unsetenv("FOLDER_OF_A_TEST");
  // A variable that is not set gives nothing, like one with a refused value.
  EXPECT_FALSE(platform::temporary_folder("FOLDER_OF_A_TEST"));
}

}  // namespace

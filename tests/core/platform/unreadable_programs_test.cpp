/*
 * Tries platform::open_unreadable_program on files whose mode forbids reading, and checks both
 * what it opens and the mode it leaves behind. The first test expects the owner's right to read to
 * be added and nothing else; the second expects that a file of another account, or one reached
 * through such an account's link, is refused and keeps its mode.
 */
#include "platform/unreadable_programs.h"

#include <cerrno>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "private_folder.h"
#include "without_privileges.h"

namespace {

constexpr uid_t kAnother = 4321;

uint32_t mode_of(const std::filesystem::path& file) { return files::facts(file)->mode; }

TEST(UnreadableProgram, GetsNothingButItsOwnersRightToRead) {
  const PrivateFolder folder;
  const WithoutPrivileges as_anybody;
  // For example 0111 becomes 0511: just 0400 is added, and only where the owner's 0100 is set.
  // Equal values mark the cases that must fail with EACCES.
  const struct {
    uint32_t before, after;
  } cases[] = {
      {0111, 0511},   {0100, 0500},   {0311, 0711},  // in any case
      {04111, 04511}, {02111, 02511},                // whoever runs it acts as somebody else, as before
      {0000, 0000},   {0200, 0200},   {0011, 0011},  // its owner can't run it
  };
  for (const auto& [before, after] : cases) {
    const auto file = put_file(folder.path() / std::to_string(before), "content");
    ASSERT_EQ(::chmod(file.c_str(), before), 0);
    const auto opened = platform::open_unreadable_program(file);
    EXPECT_EQ(mode_of(file), after);
    if (before == after) EXPECT_EQ(opened.error().system_error, EACCES) << before;
    else EXPECT_EQ(files::facts(opened.value())->identity, files::facts(file)->identity) << before;
  }
  const auto pipe = folder.path() / "pipe";
  ASSERT_EQ(::mkfifo(pipe.c_str(), 0100), 0);
  EXPECT_FALSE(platform::open_unreadable_program(pipe).ok());
  EXPECT_EQ(mode_of(pipe), 0100u);
}

TEST(UnreadableProgram, OfAnotherAccountOrBehindItsLinkStaysAsItIs) {
  const PrivateFolder folder;
  const auto own = put_file(folder.path() / "private/own", "");
  const auto theirs = put_file(folder.path() / "theirs", "");
  const auto link = folder.path() / "link";
  std::filesystem::create_directory_symlink("private", link);
  // Giving files away needs privileges, so it comes before WithoutPrivileges. lchown changes the
  // link itself and leaves "private/own" with the test's account.
  for (const auto& file : {link, theirs}) {
    if (::lchown(file.c_str(), kAnother, kAnother) != 0) GTEST_SKIP() << "this account can't give files away";
  }
  for (const auto& file : {own, theirs}) ASSERT_EQ(::chmod(file.c_str(), 0111), 0);

  const WithoutPrivileges as_anybody;
  for (const auto& file : {link / "own", theirs}) {
    EXPECT_FALSE(platform::open_unreadable_program(file).ok()) << file;
    EXPECT_EQ(mode_of(file), 0111u) << file;
  }
}

}  // namespace

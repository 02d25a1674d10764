/*
 * Checks in which order changed files are handed out for scanning, and which are held back. Events
 * go in through hear(), and files().next() gives one file at a time or nothing.
 */
#include "protection/monitors/changed_files.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "private_folder.h"

namespace {

using platform::FileEventKind;

// Only the two finished names come out, in the order of their arrival; a leading dot alone does
// not make a name a download's.
TEST(ChangedFiles, DownloadsWaitForTheirLastNames) {
  const PrivateFolder folder;
  monitors::ChangedFiles changed;
  for (const char* name : {"Unconfirmed 465697.crdownload", ".org.chromium.Chromium.FVzX6J",
                           "UY566oyt.com.part", "test.com", ".hidden"})
    changed.hear({{FileEventKind::Created, put_file(folder.path() / name, "")}});
  const auto next = [&] { return changed.files().next({}, monitors::Moment::clock::now()); };
  EXPECT_EQ(next(), folder.path() / "test.com");
  EXPECT_EQ(next(), folder.path() / ".hidden");
  EXPECT_EQ(next(), std::nullopt);
}

TEST(ChangedFiles, AnotherAccountsWaitBehindThePersons) {
  const PrivateFolder folder;
  const auto theirs = put_file(folder.path() / "program.sh", "echo"),
             own = put_file(folder.path() / "text", "");
  if (::chown(theirs.c_str(), 4711, 4711) != 0) GTEST_SKIP() << "only root can make another account's file";
  monitors::ChangedFiles changed;
  // The other account's file is heard of first and still comes out last.
  changed.hear({{FileEventKind::Created, theirs}, {FileEventKind::Created, own}});
  EXPECT_EQ(changed.files().next({}, std::nullopt), own);
  EXPECT_EQ(changed.files().next({}, std::nullopt), theirs);
}

}  // namespace

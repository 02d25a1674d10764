/*
 * Feeds paths as a person or page might write them to the checks that stand before showing or
 * recycling a file. Most cases are tables of accepted and refused spellings; the listing test
 * instead relies on order, because `remember` changes state that the later calls read.
 */
#include <gtest/gtest.h>

#include "shell/recycle.h"
#include "shell/reveal.h"

namespace {

using recycle::Protected;

TEST(LocalPaths, AreWholePathsOnADrive) {
  for (const char* local : {"C:\\Users\\a.txt", "z:/x", "C:\\", "C:\\a\\..\\b"}) {
    EXPECT_TRUE(reveal::is_local(local)) << local;
  }
  // A ".." is refused with forward slashes, though the list above accepts it with backslashes.
  for (const char* other : {"/home/a", "C:", "C:a", "1:\\a", "C:\\a|b", "C:\\a:b", "C:/a/../b", "C:\\a\x7f",
                            "C:\\a\xc2\x85", "", "\\\\server\\a"}) {
    EXPECT_FALSE(reveal::is_local(other)) << other;
  }
}

TEST(LocalPaths, ProtectedLocationsHoldThemselvesAndWhatIsBelow) {
  // Blanks around an entry don't count. "C:", "/" and the empty entry protect nothing, or "C:\x"
  // below would be held.
  const Protected kept({" C:/Windows/ ", "C:", "/", ""});
  for (const char* held : {"C:\\Windows", "c:/windows/", "C:\\WINDOWS\\System32\\x.dll",
                           "D:\\x\\Quelvane.Desktop\\y", "D:/QUELVANE"}) {
    EXPECT_TRUE(kept.holds(held)) << held;
  }
  // Names are compared whole: "WindowsApps" only begins like "Windows", and ".old" makes another
  // folder of it.
  for (const char* free : {"C:\\WindowsApps\\x", "C:\\x", "D:\\quelvane.desktop.old\\y", ""}) {
    EXPECT_FALSE(kept.holds(free)) << free;
  }
}

TEST(LocalPaths, OnlyWhatWasListedLastIsShown) {
  reveal::remember("large_files", {{"1", "/a"}});
  // Replaces the first list under this name, so "1" is gone and "2" is known, but not under
  // "disk".
  reveal::remember("large_files", {{"2", "/b"}});
  EXPECT_EQ(reveal::listed("large_files", "1"), std::nullopt);
  EXPECT_EQ(reveal::listed("large_files", "2"), "/b");
  EXPECT_EQ(reveal::listed("disk", "2"), std::nullopt);
  EXPECT_EQ(reveal::open(" \"/home\" ").error().message, "That is not a folder on this computer.");
  EXPECT_EQ(reveal::open("C:\\no\\where").error().message, "Its folder is no longer there.");
}

TEST(LocalPaths, NamesOfVariablesGiveWayToTheirValues) {
  ::setenv("QUELVANE_TEST_FOLDER", "/Users/a", 1);
  // In the second case the first "%" has no name behind it and stays, and the next one opens the
  // variable: "%" and "/Users/a".
  const std::pair<const char*, const char*> kCases[] = {
      {"%QUELVANE_TEST_FOLDER%/x", "/Users/a/x"},
      {"%%QUELVANE_TEST_FOLDER%", "%/Users/a"},
      {"%NOBODY_SET_THIS%/x", "%NOBODY_SET_THIS%/x"},
      {"a%b", "a%b"},
      {"%%", "%%"},
      {"$QUELVANE_TEST_FOLDER/x", "$QUELVANE_TEST_FOLDER/x"}};
  for (const auto& [path, expanded] : kCases) EXPECT_EQ(reveal::expand_variables(path), expanded);
  ::unsetenv("QUELVANE_TEST_FOLDER");
}

}  // namespace

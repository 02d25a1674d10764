/*
 * Pins down the decisions made from a path, in places with a file's first bytes: which folders a
 * walk enters, what a quick scan wants, what belongs to the system, what is an archive and which
 * roots are the same. The tables pair each rule with near misses, so a loosened comparison shows
 * up at once.
 */
#include "engine/path_rules.h"

#include <fstream>
#include <gtest/gtest.h>

#include "private_folder.h"

using namespace engine;
using namespace std::string_view_literals;

TEST(PathRules, FoldersLeftOutOfAWalk) {
  struct Case {
    std::string_view folder, root;
    FolderRule expected;
  };
  // System folders are matched as whole names from the top: "/proc" is left out, "/process" and
  // "/home/ann/proc" are not. A mount left out below "/" is entered when it is the root itself.
  // Names such as node_modules count at any depth and in any case, while "debug" needs "target" as
  // its parent.
  for (const auto& [folder, root, expected] :
       std::initializer_list<Case>{{"/home", "/", FolderRule::Enter},
                                   {"/proc", "/", FolderRule::LeaveOut},
                                   {"/process", "/", FolderRule::Enter},
                                   {"/home/ann/proc", "/", FolderRule::Enter},
                                   {"/media/stick", "/", FolderRule::LeaveOut},
                                   {"/media/stick/photos", "/media/stick", FolderRule::Enter},
                                   {"/media/stick/$RECYCLE.BIN", "/media/stick", FolderRule::LeaveOut},
                                   {"/home/ann/Node_Modules", "/", FolderRule::LeaveOutAndCount},
                                   {"/home/ann/node_modules2", "/", FolderRule::Enter},
                                   {"/home/ann/.git", "/home/ann", FolderRule::LeaveOutAndCount},
                                   {"/src/Target/debug", "/", FolderRule::LeaveOutAndCount},
                                   {"/src/build/debug", "/", FolderRule::Enter},
                                   {"/debug", "/", FolderRule::Enter}}) {
    EXPECT_EQ(folder_rule(folder, root), expected) << folder << " below " << root;
  }
}

TEST(PathRules, WhatAQuickScanWants) {
  struct Case {
    std::string_view name, first_bytes;
    bool expected;
  };
  // A telling extension is enough by itself, and another one such as ".txt" rules the file out
  // whatever it holds. Without an extension the first bytes decide, and two of them are too few. A
  // number as in "libx.so.1" and the leading dot of ".profile" do not count as extensions. The E
  // of ELF is written \x45 because a plain E would be read as part of \x7F.
  for (const auto& [name, first_bytes, expected] :
       std::initializer_list<Case>{{"Setup.EXE", "", true},
                                   {"notes.txt", "#!/b", false},
                                   {"tool", "#!/b", true},
                                   {"tool", "#!", false},
                                   {"tool", "", false},
                                   {"dir.exe/tool", "text", false},
                                   {"libx.so.1", "\x7F\x45LF", true},
                                   {"page.1", ".TH ", false},
                                   {".profile", "#!/b", true},
                                   {"Editor.AppImage", "", true},
                                   {"tool.\xFF", "\xCF\xFA\xED\xFE", true}}) {
    EXPECT_EQ(quick_scan_wants(name, first_bytes), expected) << name;
  }

  const PrivateFolder folder;
  // Here the function has to read the first bytes itself; a file that can't be read is not wanted.
  std::ofstream(folder.path() / "script") << "#!/bin/sh\n";
  EXPECT_TRUE(quick_scan_wants(folder.path() / "script"));
  EXPECT_FALSE(quick_scan_wants(folder.path() / "missing"));
}

TEST(PathRules, WhatBelongsToTheSystem) {
  for (const auto path : {"/usr/bin/ls", "/var/lib/x", "/dev/null"})
    EXPECT_TRUE(is_operating_system_path(path));
  // Places below system folders that users fill are excepted, "/usr" itself is not below "/usr",
  // and case matters.
  for (const auto path : {"/usr/local/bin/tool", "/dev/shm/x", "/usr", "/USR/bin/ls", "/home/ann/usr/x"}) {
    EXPECT_FALSE(is_operating_system_path(path)) << path;
  }
}

TEST(PathRules, Archives) {
  for (const auto path : {"a.TGZ", "/x/a.tar.gz"}) EXPECT_TRUE(is_archive(path)) << path;
  // The extension must end the last part of the path and have a name before it, so ".zip" is a
  // hidden file and no archive.
  for (const auto path : {"a.zipx", "zip", ".zip", "a.zip/b"}) EXPECT_FALSE(is_archive(path)) << path;
}

TEST(PathRules, RootsAreWalkedOnce) {
  // A slash at the end makes no other root but a different case does, and "/" must survive the
  // removal of slashes. The first spelling and the order are kept.
  const std::vector<std::filesystem::path> roots = {"/a/Files", "/a/Files/", "/a/files", "/", "/"};
  EXPECT_EQ(unique_roots(roots), (std::vector<std::filesystem::path>{"/a/Files", "/a/files", "/"}));
}

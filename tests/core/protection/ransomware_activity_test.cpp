/*
 * Tests the tracker that recognises ransomware by many files changing in one folder, and the rules
 * for file and folder names it rests on. hear collects changes and returns a SuspiciousFolder once
 * there are enough; someone then reads those files, marks which are scrambled and passes the
 * folder to looked, which decides on an alert. hear_of_gone notes files that vanish, since
 * scrambled files alone are no attack unless older ones are lost. Folders that may not be looked
 * at again yet come back through to_look_at_again. Time is passed in with every call, so no test
 * has to wait.
 */
#include "protection/monitors/ransomware_activity.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "protection/monitors/ransomware_names.h"

namespace {

using namespace std::chrono_literals;
using monitors::ActivityTracker;
using monitors::Moment;
using platform::FileEventKind;
using testing::SizeIs;

// Lies below a folder called "build" on purpose: names that tools use count only below the
// protected folder, not above it.
const std::filesystem::path kDocuments = "/home/a/build/Documents";

/// Feeds a tracker with files whose names count up.
class Activity : public testing::Test {
 protected:
  /// After how many different files the folder became suspicious; 0 when it did not.
  int suspicious_after(FileEventKind kind, const std::string& folder, const std::string& ending, int files,
                       std::chrono::milliseconds apart = 1ms) {
    // The names start at 1 in every call, so a second call with the same folder and ending touches
    // the same files again.
    for (int i = 1; i <= files; ++i) {
      now_ += apart;
      auto found = hear({kind, kDocuments / folder / (std::to_string(i) + ending)});
      if (!found) continue;
      // Kept for looked, which needs the folder and its files later.
      found_ = std::move(found);
      return i;
    }
    return 0;
  }
  // Files that vanish go to hear_of_gone, which never makes a folder suspicious itself, so nothing
  // is returned for them.
  std::optional<monitors::SuspiciousFolder> hear(const platform::FileEvent& event) {
    const bool is_gone = event.kind == FileEventKind::Removed || event.kind == FileEventKind::RenamedFrom;
    if (!is_gone) return tracker_.hear(event, now_);
    tracker_.hear_of_gone(event, now_);
    return std::nullopt;
  }
  /// What came of a look at the files.
  bool looked(monitors::SuspiciousFolder suspicious, bool are_scrambled) {
    for (monitors::SuspiciousFile& file : suspicious.files) file.is_scrambled = are_scrambled;
    return tracker_.looked(suspicious, now_);
  }
  void remove(const std::string& file) { hear({FileEventKind::Removed, kDocuments / file}); }

  // Starts at the real time but is moved by hand from then on.
  Moment now_ = Moment::clock::now();
  ActivityTracker tracker_{{kDocuments}};
  // The number that joins both halves of a move, leaving one folder and coming into another; it
  // goes up so that no two moves share one.
  uint32_t move_ = 1;
  /// The last one.
  std::optional<monitors::SuspiciousFolder> found_;
};

TEST_F(Activity, ManyDifferentFilesOfOneFolderAreSuspicious) {
  using enum FileEventKind;
  const struct {
    FileEventKind kind;
    const char *folder, *ending;
    std::chrono::milliseconds apart;
    // Changes count within 10 s: 20 files 500 ms apart span 19 × 500 ms = 9.5 s and are enough,
    // while 527 ms apart they span 10.013 s and are not. Three ransom names 5 s apart span exactly
    // 10 s, which is too long already. Files renamed or moved in need only 10, and a ransom ending
    // needs 3 when it is new but 20 when the file is merely written.
    int after;
  } cases[] = {
      {Written, "a", ".x", 1ms, 20},
      {Created, "b", ".x", 1ms, 20},
      {RenamedTo, "c", ".x", 1ms, 10},
      {MovedIn, "d", ".x", 1ms, 10},
      {RenamedTo, "e", ".LOCKED", 1ms, 3},
      {Created, "f", ".wncry", 1ms, 3},
      {Written, "g", ".locked", 1ms, 20},
      {RenamedFrom, "h", ".x", 1ms, 0},
      {Written, "i", ".x", 500ms, 20},
      {Written, "j", ".x", 527ms, 0},  // never 20 within 10 s
      {RenamedTo, "k", ".locked", 5s, 0},
      {Written, "project/node_modules/l", ".js", 1ms, 0},
      {Written, "project/node_modules/m", ".pdf", 1ms, 20},
  };
  for (const auto& [kind, folder, ending, apart, after] : cases) {
    EXPECT_EQ(suspicious_after(kind, folder, ending, 40, apart), after) << folder;
    now_ += 1min;
    // found_ would still hold the folder of an earlier case.
    if (after == 0) continue;
    EXPECT_EQ(found_->folder, kDocuments / folder);
    EXPECT_THAT(found_->files, SizeIs(std::min(after, 12))) << folder;
    EXPECT_EQ(found_->is_by_name, after == 3) << folder;
  }
}

TEST_F(Activity, OneFileOrManyFoldersAreNot) {
  // Time stands still, so nothing drops out of the 10 s: 1000 writes to one file count as one, and
  // 1000 folders have one file each.
  for (int i = 0; i < 1000; ++i) {
    EXPECT_FALSE(tracker_.hear({FileEventKind::Written, kDocuments / "a"}, now_));
    EXPECT_FALSE(tracker_.hear({FileEventKind::Written, kDocuments / std::to_string(i) / "a"}, now_));
  }
}

TEST_F(Activity, FilesThatVanishElsewhereMakeToolsFoldersCount) {
  // Files in a tool's folder and a browser's journal vanish all the time, so their loss must not
  // make build folders count. The loss of a document elsewhere does.
  remove("project/build/a");
  EXPECT_EQ(suspicious_after(FileEventKind::Created, "project/build", ".o", 40), 0);
  remove("browser/cookies.sqlite-journal");
  EXPECT_EQ(suspicious_after(FileEventKind::Created, "project/build", ".o", 40), 0);
  remove("letter.docx");
  EXPECT_EQ(suspicious_after(FileEventKind::Created, "project/build", ".o", 40), 20);
  looked(*found_, false);
  // Longer than a folder's quiet after a look, so the 0 below shows that the lost letter no longer
  // counts after a minute.
  now_ += 1min;
  EXPECT_EQ(suspicious_after(FileEventKind::Created, "project/build", ".o", 40), 0);
  // Only the copy hears of the loss, yet the first tracker acts on it: copies share the record of
  // what has vanished.
  ActivityTracker of_another_folder = tracker_;
  of_another_folder.hear_of_gone({FileEventKind::Removed, kDocuments / "letter.docx"}, now_);
  EXPECT_EQ(suspicious_after(FileEventKind::Created, "project/build", ".o", 40), 20);
}

TEST_F(Activity, AFolderIsLookedAtOnceAndThenHasItsQuiet) {
  const auto again = [&] { return suspicious_after(FileEventKind::Written, "a", ".txt", 20); };
  EXPECT_EQ(again(), 20);
  // The latest change comes first.
  EXPECT_EQ(found_->files.front().path, kDocuments / "a/20.txt");
  EXPECT_EQ(again(), 0);  // its files are being looked at
  // A look that finds nothing scrambled gives the folder 30 s of quiet; at 29 s its changes are
  // still held back.
  EXPECT_FALSE(looked(*found_, false));
  now_ += 29s;
  EXPECT_EQ(again(), 0);
  now_ += 1s;
  EXPECT_EQ(again(), 20);
  EXPECT_TRUE(looked(*found_, true));
  now_ += 24h;
  EXPECT_EQ(again(), 0);  // it has raised its alert
}

TEST_F(Activity, WhatChangesWhileAFolderIsLeftAloneIsLookedAtAfterwards) {
  const auto change = [&](int files) { return suspicious_after(FileEventKind::Written, "a", "", files); };
  EXPECT_EQ(change(20), 20);
  EXPECT_EQ(change(5), 0);  // during the look
  looked(*found_, false);
  // These fall into the quiet and are not reported at once, but they are enough to wait for its
  // end.
  EXPECT_EQ(change(20), 0);
  EXPECT_THAT(tracker_.to_look_at_again(now_ + 29s), SizeIs(0));
  now_ += 30s;
  const auto again = tracker_.to_look_at_again(now_);
  ASSERT_THAT(again, SizeIs(1));
  // Of the 20 changed files the latest 12 are handed over.
  EXPECT_THAT(again[0].files, SizeIs(12));
  EXPECT_EQ(again[0].files.front().path, kDocuments / "a/20");

  looked(*found_, false);
  // One short of 20, so the folder is not kept for another look and nothing waits any more.
  EXPECT_EQ(change(19), 0);
  now_ += 1min;
  EXPECT_THAT(tracker_.to_look_at_again(now_), SizeIs(0));
  EXPECT_FALSE(tracker_.any_waits());

  EXPECT_EQ(change(20), 20);
  looked(*found_, false);
  EXPECT_EQ(suspicious_after(FileEventKind::RenamedTo, "a", ".locked", 3), 3) << "no quiet for these";
  // A copy, as the next success of suspicious_after overwrites found_.
  const monitors::SuspiciousFolder named = *found_;
  EXPECT_EQ(suspicious_after(FileEventKind::RenamedTo, "a", ".enc", 9), 0) << "they are being looked at";
  EXPECT_FALSE(looked(named, false));
  // The look is over and the ransom names from before still lie within the 10 s, so a single
  // further one is enough.
  EXPECT_EQ(suspicious_after(FileEventKind::RenamedTo, "a", ".enc", 1), 1);
  EXPECT_TRUE(looked(named, true));
  EXPECT_FALSE(looked(named, true)) << "it has raised its alert";
}

TEST_F(Activity, FilesThatGotTheirNamesFirstAreLookedAtAgainOnceTheyAreWritten) {
  EXPECT_EQ(suspicious_after(FileEventKind::RenamedTo, "a", ".locked", 3), 3);
  EXPECT_FALSE(looked(*found_, false));
  now_ += 1min;
  // Writing to files with ransom endings takes 20 of them otherwise; here 3 are enough, as these
  // files got such names before.
  EXPECT_EQ(suspicious_after(FileEventKind::Written, "a", ".locked", 3), 3);
  EXPECT_TRUE(found_->is_by_name);
}

TEST_F(Activity, AnAlertNeedsOlderFilesThatAreLost) {
  using enum FileEventKind;
  const struct {
    const char* what;
    struct Step {
      FileEventKind kind;
      const char* ending;
      int files;
      // A file was in the place that this one was renamed to, so its old content is lost.
      bool had_file = false;
    };
    std::vector<Step> steps;
    bool is_attack;
  } cases[] = {
      {"documents overwritten", {{Written, ".docx", 20}}, true},
      {"source code replaced", {{RenamedTo, ".cpp", 20, true}}, true},
      {"data overwritten", {{Written, ".mat", 20}}, false},
      {"data replaced", {{RenamedTo, ".vtk", 20, true}}, false},
      {"new documents", {{Created, ".docx", 20}}, false},
      {"copies, half as many deleted", {{Created, ".x", 40}, {Removed, ".docx", 20}}, true},
      {"copies, fewer deleted", {{Created, ".x", 40}, {Removed, ".docx", 19}}, false},
      {"copies, data moved away", {{Created, ".x", 20}, {RenamedFrom, ".dat", 20}}, true},
      {"documents written and moved away",
       {{Created, ".docx", 19}, {Created, ".x", 20}, {Removed, ".docx", 19}},
       true},
      {"deleted before", {{Removed, ".docx", 20}, {Created, ".x", 20}}, false},
      {"backups, older ones deleted", {{Created, ".2.gpg", 20}, {Removed, ".1.gpg", 20}}, false},
      {"many old backups deleted", {{Created, ".3.gpg", 20}, {Removed, ".1.gpg", 60}}, false},
      {"documents under other names", {{Created, "x.docx", 20}, {Removed, ".docx", 20}}, true},
      {"data under other names", {{RenamedFrom, ".dat", 20}, {RenamedTo, ".bin", 20}}, false},
      {"parts get their numbers",
       {{Created, ".tmp", 30}, {RenamedFrom, ".tmp", 30}, {RenamedTo, ".7z.001", 30}},
       false},
  };
  for (const auto& [what, steps, is_attack] : cases) {
    std::optional<monitors::SuspiciousFolder> suspicious;
    for (const auto& [kind, ending, files, had_file] : steps) {
      // Time stands still, so all steps of a case count together; only their order matters, as
      // files deleted before the new ones came are not counted.
      for (int i = 0; i < files; ++i) {
        const auto file = kDocuments / what / (std::to_string(i) + ending);
        auto found = hear({.kind = kind, .path = file, .had_file = had_file});
        if (found) suspicious = std::move(found);
      }
    }
    ASSERT_TRUE(suspicious) << what;
    // All files are said to be scrambled, so the answer depends on what was lost. Half as many
    // lost as new ones is enough: 20 for 40 copies, but not 19. Files of the same kind as the new
    // ones are taken for a rotation, as with .gpg backups.
    EXPECT_EQ(looked(*suspicious, true), is_attack) << what;
  }
}

TEST_F(Activity, WhatIsOnlyMovedIsNotLost) {
  using enum FileEventKind;
  for (const bool was_written : {false, true}) {
    const std::string folder = was_written ? "b" : "a";
    EXPECT_EQ(suspicious_after(Created, folder, ".x", 20), 20);
    const monitors::SuspiciousFolder scrambled = *found_;
    for (int i = 0; i < 20; ++i) {
      const std::string name = std::to_string(i) + ".docx";
      // Overwriting a document loses its old content, so moving it away afterwards doesn't undo
      // that.
      if (was_written) hear({Written, kDocuments / folder / name});
      hear({RenamedFrom, kDocuments / folder / name});
      hear({RenamedTo, kDocuments / folder / "old" / name});
    }
    EXPECT_EQ(looked(scrambled, true), was_written);
  }
}

TEST_F(Activity, WhatIsMovedToAnotherProtectedFolderIsNotLost) {
  using enum FileEventKind;
  const std::filesystem::path desktop = "/home/a/Desktop";
  for (const bool is_told_first : {false, true}) {
    for (const char* ending : {".docx", ".docx.x"}) {
      ActivityTracker there({kDocuments, desktop});
      // A fresh tracker for each round, as a folder that has raised its alert would stay silent.
      tracker_ = ActivityTracker({kDocuments, desktop});
      EXPECT_EQ(suspicious_after(Created, "a", ".x", 20), 20);
      const auto leave = [&](int i) {
        hear({.kind = RenamedFrom,
              .path = kDocuments / "a" / (std::to_string(i) + ".docx"),
              .move = move_ + i});
      };
      const auto come = [&](int i) {
        there.hear({.kind = MovedIn, .path = desktop / (std::to_string(i) + ending), .move = move_ + i},
                   now_);
      };
      // Both halves of a move carry the same number, and since two trackers hear them, either half
      // may be told first.
      for (int i = 0; i < 20; ++i) is_told_first ? come(i) : leave(i);
      for (int i = 0; i < 20; ++i) is_told_first ? leave(i) : come(i);
      move_ += 20;
      // A document that arrives under its own name is still there. With another ending added it
      // counts as lost, so the folder raises its alert.
      EXPECT_EQ(looked(*found_, true), ending != std::string(".docx")) << "it may be encrypted afterwards";
    }
  }
}

TEST_F(Activity, DocumentsMayBeEncryptedAfterTheyWereCopiedToAnotherProtectedFolder) {
  const struct {
    const char* what;
    FileEventKind kind;
    const char *original, *copy;
    std::chrono::hours age;
    bool is_attack;
  } cases[] = {
      {"encrypted copies", FileEventKind::Removed, ".docx", ".docx", 0h, true},
      {"moved to another disk", FileEventKind::Removed, ".docx", ".docx", 1h, false},
      {"moved on the same disk", FileEventKind::RenamedFrom, ".docx", ".docx", 0h, false},
      {"copies of others", FileEventKind::Removed, "b.docx", ".docx", 0h, false},
      {"data", FileEventKind::Removed, ".mat", ".mat", 0h, false},
  };
  const std::vector<std::filesystem::path> folders = {kDocuments, "/home/a/Desktop"};
  for (const auto& [what, kind, original, copy, age, is_attack] : cases) {
    // Shared by both trackers, so that the one for Documents learns what vanished from the
    // Desktop.
    const auto vanished = std::make_shared<monitors::VanishedDocuments>();
    ActivityTracker there(folders, vanished);
    tracker_ = ActivityTracker(folders, vanished);
    // Counts from 1 like suspicious_after, so that 1.docx vanishes there and 1.docx appears here.
    // With "b.docx" the names are 1b.docx and 1.docx, which don't match.
    for (int i = 1; i <= 20; ++i)
      there.hear_of_gone({kind, "/home/a/Desktop/" + std::to_string(i) + original}, now_);
    EXPECT_EQ(suspicious_after(FileEventKind::Created, "a", copy, 20), 20) << what;
    // Moving to another disk copies a file and usually keeps its old time, while an encrypted copy
    // has just been written.
    for (monitors::SuspiciousFile& file : found_->files) file.written = now_ - age;
    EXPECT_EQ(looked(*found_, true), is_attack) << what;
  }
}

TEST_F(Activity, TheyMayBeLostWithinAnHour) {
  const auto lost = [&](int files) {
    suspicious_after(FileEventKind::Removed, "a", ".docx", files);
    return tracker_.to_look_at_again(now_);
  };
  for (const bool is_in_time : {false, true}) {
    EXPECT_EQ(suspicious_after(FileEventKind::Created, "a", ".x", 20), 20);
    // The files are scrambled, but nothing is lost yet, so the folder is only remembered.
    EXPECT_FALSE(looked(*found_, true));
    now_ += is_in_time ? 59min : 61min;
    // Nine losses are too few against 20 new files; the tenth makes half of them and brings the
    // folder back, unless more than an hour has passed.
    EXPECT_THAT(lost(9), SizeIs(0));
    EXPECT_THAT(lost(1), SizeIs(is_in_time ? 1 : 0));
  }
  EXPECT_TRUE(looked(*found_, true));
}

TEST_F(Activity, TwoThirdsOfAtLeastFourMustBeScrambled) {
  // No event was heard for these folders, so looked decides by the answers alone. An empty answer
  // is a file that nobody could judge and is left out: three scrambled ones beside it are fewer
  // than four. Four of six are two thirds, three of five are not.
  const auto is_alert = [&](const std::string& folder, const std::vector<std::optional<bool>>& answers) {
    monitors::SuspiciousFolder suspicious{kDocuments / folder};
    for (const auto answer : answers)
      suspicious.files.push_back({kDocuments / folder / "file", true, answer});
    return tracker_.looked(suspicious, now_);
  };
  EXPECT_FALSE(is_alert("a", {{}, true, true, true}));
  EXPECT_TRUE(is_alert("b", {{}, true, true, true, true}));
  EXPECT_TRUE(is_alert("c", {true, true, true, true, false, false}));
  EXPECT_FALSE(is_alert("d", {true, true, true, false, false}));
}

TEST(RansomwareNames, FoldersThatProgramsKeep) {
  // Names are compared whole and without regard to case, so "Build" is kept and "builds" is not.
  // Profile-1 counts only below Adobe, so the order of the folders matters.
  const struct {
    const char* folder;
    bool is_kept;
  } cases[] = {
      {"/home/a/build/Documents", false},
      {"/home/a/build/Documents/letters", false},
      {"/home/a/build/Documents/x/Build", true},
      {"/home/a/build/Documents/x/builds", false},
      {"/home/a/build/Documents/WebCache/x", true},
      {"/home/a/build/Documents/browser/cache2/entries", true},
      {"/home/a/build/Documents/Adobe/x/Profile-1", true},
      {"/home/a/build/Documents/Profile-1/Adobe", false},
      {"/home/a/build/Documents2", true},  // lies in no protected folder, but in "build"
  };
  for (const auto& [folder, is_kept] : cases)
    EXPECT_EQ(monitors::is_kept_by_a_program(folder, {"/home/b", kDocuments}), is_kept) << folder;
}

TEST(RansomwareNames, FilesThatPeopleWorkOnAndThatAreHeldToRansom) {
  // A document ending may be followed by others, but a ransom ending must be the last one and
  // needs a name before it. Case does not matter, endings of folders don't count, and a byte that
  // is not valid UTF-8 makes a different ending.
  const struct {
    const char* file;
    bool is_document, is_ransom;
  } cases[] = {
      {"/a/report.docx", true, false},      {"/a/Scan.Final.PDF", true, false},
      {"/a/report.docx.tmp", true, false},  {"/a/docx", false, false},
      {"/a.docx/main.cpp", false, false},   {"/a/report.docx.Encrypted", true, true},
      {"/a/x.wncry", false, true},          {"/a/.locked", false, false},
      {"/a/x.encrypted.bak", false, false}, {"/a/x.\xFFlocked", false, false},
  };
  for (const auto& [file, is_document, is_ransom] : cases) {
    EXPECT_EQ(monitors::is_named_like_a_document(file), is_document) << file;
    EXPECT_EQ(monitors::has_ransom_extension(file), is_ransom) << file;
  }
}

TEST(RansomwareNames, KindsOfFiles) {
  using monitors::kind_of;
  EXPECT_EQ(kind_of("/a.b/Scan.Final.PDF"), "pdf");
  EXPECT_EQ(kind_of("/a/song.mp3"), "mp3");
  // Parts of a split archive are one kind whatever their number, so that their renaming doesn't
  // look like one kind replacing another.
  EXPECT_EQ(kind_of("/a/film.z01"), kind_of("/a/film.z34"));
  EXPECT_EQ(kind_of("/a/film.7z.001"), kind_of("/a/film.7z.1002"));
  for (const char* none : {"/a.b/c", "/a/.bashrc"}) EXPECT_EQ(kind_of(none), "") << none;
  for (const char* no_text : {"/a/clip.h264", "/a/film.r01"})
    EXPECT_FALSE(monitors::is_document_or_text(kind_of(no_text))) << no_text;
}

}  // namespace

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

const std::filesystem::path kDocuments = "/home/a/build/Documents";

/// Feeds a tracker with files whose names count up.
class Activity : public testing::Test {
 protected:
  /// After how many different files the folder became suspicious; 0 when it did not.
  int suspicious_after(FileEventKind kind, const std::string& folder, const std::string& ending, int files,
                       std::chrono::milliseconds apart = 1ms) {
    for (int i = 1; i <= files; ++i) {
      now_ += apart;
      found_ = tracker_.hear({kind, kDocuments / folder / (std::to_string(i) + ending)}, now_);
      if (found_) return i;
    }
    return 0;
  }
  void remove(const std::string& file) { tracker_.hear({FileEventKind::Removed, kDocuments / file}, now_); }

  Moment now_ = Moment::clock::now();
  ActivityTracker tracker_{{kDocuments}};
  std::optional<monitors::SuspiciousFolder> found_;
};

TEST_F(Activity, ManyDifferentFilesOfOneFolderAreSuspicious) {
  using enum FileEventKind;
  const struct {
    FileEventKind kind;
    const char *folder, *ending;
    std::chrono::milliseconds apart;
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
    if (after == 0) continue;
    EXPECT_EQ(found_->folder, kDocuments / folder);
    EXPECT_THAT(found_->files, SizeIs(std::min(after, 12))) << folder;
    EXPECT_EQ(found_->is_by_name, after == 3) << folder;
  }
}

TEST_F(Activity, OneFileOrManyFoldersAreNot) {
  for (int i = 0; i < 1000; ++i) {
    EXPECT_FALSE(tracker_.hear({FileEventKind::Written, kDocuments / "a"}, now_));
    EXPECT_FALSE(tracker_.hear({FileEventKind::Written, kDocuments / std::to_string(i) / "a"}, now_));
  }
}

TEST_F(Activity, FilesThatVanishElsewhereMakeToolsFoldersCount) {
  remove("project/build/a");
  EXPECT_EQ(suspicious_after(FileEventKind::Created, "project/build", ".o", 40), 0);
  remove("browser/cookies.sqlite-journal");
  EXPECT_EQ(suspicious_after(FileEventKind::Created, "project/build", ".o", 40), 0);
  remove("letter.docx");
  EXPECT_EQ(suspicious_after(FileEventKind::Created, "project/build", ".o", 40), 20);
  tracker_.looked(*found_, false, now_);
  now_ += 1min;
  EXPECT_EQ(suspicious_after(FileEventKind::Created, "project/build", ".o", 40), 0);
}

TEST_F(Activity, AFolderIsLookedAtOnceAndThenHasItsQuiet) {
  const auto again = [&] { return suspicious_after(FileEventKind::Written, "a", "", 20); };
  EXPECT_EQ(again(), 20);
  EXPECT_EQ(found_->files.front(), kDocuments / "a/20");
  EXPECT_EQ(again(), 0);  // its files are being looked at
  tracker_.looked({kDocuments / "a"}, false, now_);
  now_ += 29s;
  EXPECT_EQ(again(), 0);
  now_ += 1s;
  EXPECT_EQ(again(), 20);
  tracker_.looked({kDocuments / "a"}, true, now_);
  now_ += 24h;
  EXPECT_EQ(again(), 0);  // it has raised its alert
}

TEST_F(Activity, WhatChangesWhileAFolderIsLeftAloneIsLookedAtAfterwards) {
  const auto change = [&](int files) { return suspicious_after(FileEventKind::Written, "a", "", files); };
  EXPECT_EQ(change(20), 20);
  EXPECT_EQ(change(5), 0);  // during the look
  tracker_.looked({kDocuments / "a"}, false, now_);
  EXPECT_EQ(change(20), 0);
  EXPECT_THAT(tracker_.after_quiet(now_ + 29s), SizeIs(0));
  now_ += 30s;
  const auto again = tracker_.after_quiet(now_);
  ASSERT_THAT(again, SizeIs(1));
  EXPECT_THAT(again[0].files, SizeIs(12));
  EXPECT_EQ(again[0].files.front(), kDocuments / "a/20");

  tracker_.looked({kDocuments / "a"}, false, now_);
  EXPECT_EQ(change(19), 0);
  now_ += 1min;
  EXPECT_THAT(tracker_.after_quiet(now_), SizeIs(0));
  EXPECT_FALSE(tracker_.any_quiet());

  EXPECT_EQ(change(20), 20);
  tracker_.looked({kDocuments / "a"}, false, now_);
  EXPECT_EQ(suspicious_after(FileEventKind::RenamedTo, "a", ".locked", 3), 3) << "no quiet for these";
  const monitors::SuspiciousFolder named = *found_;
  EXPECT_EQ(suspicious_after(FileEventKind::RenamedTo, "a", ".enc", 9), 0) << "they are being looked at";
  EXPECT_FALSE(tracker_.looked(named, false, now_));
  EXPECT_EQ(suspicious_after(FileEventKind::RenamedTo, "a", ".enc", 1), 1);
  EXPECT_TRUE(tracker_.looked(named, true, now_));
  EXPECT_FALSE(tracker_.looked({kDocuments / "a"}, true, now_)) << "it has raised its alert";
}

TEST_F(Activity, FilesThatGotTheirNamesFirstAreLookedAtAgainOnceTheyAreWritten) {
  EXPECT_EQ(suspicious_after(FileEventKind::RenamedTo, "a", ".locked", 3), 3);
  EXPECT_FALSE(tracker_.looked(*found_, false, now_));
  now_ += 1min;
  EXPECT_EQ(suspicious_after(FileEventKind::Written, "a", ".locked", 3), 3);
  EXPECT_TRUE(found_->is_by_name);
}

TEST(RansomwareNames, FoldersThatProgramsKeep) {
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

}  // namespace

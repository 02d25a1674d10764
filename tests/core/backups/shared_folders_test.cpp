/*
 * Checks that backing up and restoring stay within bounds when other accounts can interfere with
 * the folder of the file. The fixture keeps two versions of shared/plan.txt and prepares links of
 * another account that lead to a private file in "own". Tests swap those links into place, once or
 * continuously from a second thread, and then look whether "own" has changed. Others compare owner
 * and mode after a restore, or take away the rights needed to replace a file. Making the links
 * needs root, and without it the tests are skipped.
 */
#include <fcntl.h>
#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

#include "anothers_link.h"
#include "backups_fixture.h"
#include "base/files.h"
#include "without_privileges.h"

namespace {

namespace fs = std::filesystem;
using backups::BackupManager;
using testing::ElementsAre;
using testing::HasSubstr;

/// Other accounts can write to the folder "shared", but not to "own".
class BackupsInSharedFolders : public LocalBackups {
 protected:
  // The versions are kept before the links exist, so version 1 holds "1", version 2 holds "2", and
  // plan_ is left with "2".
  void SetUp() override {
    manager_.backup_keeping(put_file(plan_, "1")).value();
    manager_.backup_keeping(put_file(plan_, "2")).value();
    if (!put_anothers_link(own_, folder_link_) || !put_anothers_link(own_ / "plan.txt", file_link_))
      GTEST_SKIP() << "only root can make another account's link";
  }
  void expect_own_is_untouched() {
    EXPECT_THAT(names_in(own_), ElementsAre("plan.txt"));
    EXPECT_EQ(files::read(own_ / "plan.txt", 100).value(), "secret");
  }
  /// At once, as nobody could tell afterwards.
  static void exchange(const fs::path& a, const fs::path& b) {
    ::renameat2(AT_FDCWD, a.c_str(), AT_FDCWD, b.c_str(), RENAME_EXCHANGE);
  }

  // Both folders hold a file of the same name on purpose: once shared_ is exchanged for the folder
  // link, the path plan_ leads to own/plan.txt.
  const fs::path shared_ = folder_.path() / "shared", plan_ = shared_ / "plan.txt";
  const fs::path own_ = put_file(folder_.path() / "own/plan.txt", "secret").parent_path();
  const fs::path folder_link_ = folder_.path() / "folder link", file_link_ = folder_.path() / "file link";
};

TEST_F(BackupsInSharedFolders, AnothersLinkIsNeitherReadNorWrittenThrough) {
  // Exchanging the same two names twice puts them back, so the next call starts from the real file
  // and folder again.
  const auto refuses = [&](const fs::path& place, const fs::path& link) {
    exchange(place, link);
    constexpr const char* kWhy = "a link of another account is in the way";
    EXPECT_THAT(manager_.restore(plan_, 1, true).error().message, HasSubstr(kWhy));
    EXPECT_THAT(manager_.backup_keeping(plan_).error().message, HasSubstr(kWhy));
    expect_own_is_untouched();
    EXPECT_EQ(versions_in(manager_), "1 2");
    exchange(place, link);
  };
  refuses(plan_, file_link_);
  refuses(shared_, folder_link_);
  EXPECT_FALSE(manager_.backup_directory(folder_link_, {}).ok());
  // Still the latest content, so no refused restore of version 1 got through.
  EXPECT_EQ(files::read(plan_, 100).value(), "2");
}

/// Another account may have made either file, or given this name to another of the person's.
TEST_F(BackupsInSharedFolders, WhatComesBackIsNoMoreOpenToOthersThanItWas) {
  struct File {
    uint32_t mode;
    bool is_anothers = false;
  };
  const auto make = [&](const File& file, std::string_view content) {
    // Removing the old file first gives the new one an identity of its own, instead of the owner
    // and mode of the last case. The mode is set after chown, because changing the owner can clear
    // the set-user-ID bit that one case needs.
    fs::remove(plan_);
    put_file(plan_, content);
    ASSERT_EQ(::chown(plan_.c_str(), file.is_anothers ? 4321 : ::geteuid(), -1), 0);
    fs::permissions(plan_, fs::perms(file.mode));
  };
  struct Case {
    File kept;
    std::optional<File> in_place;
    uint32_t after;
  };
  constexpr bool kAnothers = true;
  // Columns are the file kept, the file in place at the restore, and the mode expected. A private
  // version stays private: 0600 over 0644 gives 0600. A private file in place also wins: 0664 over
  // 0700 gives 0700. What another account made loses write access for group and others, and the
  // set-user-ID bit: 04777 becomes 0755, whereas the person's own 0666 comes back whole.
  const Case cases[] = {{{0600}, File{0666, kAnothers}, 0600},
                        {{0600}, File{0644}, 0600},
                        {{0664}, File{0700}, 0700},
                        {{0666}, {}, 0666},
                        {{0777, kAnothers}, {}, 0755},
                        {{04777, kAnothers}, File{0777, kAnothers}, 0755},
                        {{0777, kAnothers}, File{0777}, 0755}};
  for (const auto& [kept, in_place, after] : cases) {
    for (const bool loses_list : {false, true}) {
      SCOPED_TRACE(fmt::format("{:o}, {:o}, {}", kept.mode, in_place ? in_place->mode : 0, loses_list));
      make(kept, "kept");
      const uint32_t version = manager_.backup_keeping(plan_)->entry.version;
      if (in_place) make(*in_place, "theirs");
      else fs::remove(plan_);
      // Without the list, the new manager must reach the same mode from what else is on disk. It
      // has to be a new one, since the old still has the list in memory.
      if (loses_list) fs::remove(copies_ / "backup_index.json");
      manager_ = BackupManager(data_);
      manager_.restore(plan_, version, true).value();
      const files::Facts restored = files::facts(plan_).value();
      EXPECT_EQ(files::read(plan_, 100).value(), "kept");
      EXPECT_EQ(restored.owner, ::geteuid());
      EXPECT_EQ(restored.mode, after);
    }
  }
}

/// They may have it open already.
TEST_F(BackupsInSharedFolders, AFileThatOthersCanReadIsNotWrittenOverWithWhatWasPrivate) {
  fs::permissions(plan_, fs::perms(0600));
  const uint32_t version = manager_.backup_keeping(plan_)->entry.version;
  // Written elsewhere and renamed over plan_, so the readable file is a different one from the
  // private file that was kept.
  write("readable");
  fs::rename(file_, plan_);
  fs::permissions(plan_, fs::perms(0644));
  const auto restore = [&](uid_t owner_of_folder) {
    ASSERT_EQ(::chown(shared_.c_str(), owner_of_folder, -1), 0);
    // Nobody can add or rename files in a folder with mode 0555 without special rights, so a
    // restore cannot simply put a new file in place. Root would pass over these bits, hence the
    // dropped privileges; chown comes earlier because it needs them.
    fs::permissions(shared_, fs::perms(0555));
    const WithoutPrivileges plain;
    const auto restored = manager_.restore(plan_, version, true);
    EXPECT_EQ(restored.ok(), owner_of_folder == ::geteuid());
  };
  restore(4321);
  EXPECT_EQ(files::read(plan_, 100).value(), "readable");
  restore(::geteuid());  // there it is the person who has opened it to others
  EXPECT_EQ(files::read(plan_, 100).value(), "2");
}

TEST_F(BackupsInSharedFolders, NobodyLeadsARestoreElsewhereByExchangingFoldersAndFiles) {
  std::jthread attacker([&](const std::stop_token& stop) {
    while (!stop.stop_requested()) {
      // Each exchange is followed by its reverse, so a restore may meet the real file, a link, or
      // a change between two of its own steps.
      for (const auto& [place, link] : {std::pair(plan_, file_link_), {shared_, folder_link_}}) {
        exchange(place, link);
        exchange(place, link);
      }
      if (fs::is_symlink(file_link_)) continue;  // a restored file may have taken its place
      fs::remove(file_link_);
      put_anothers_link(own_ / "plan.txt", file_link_);
    }
  });
  int restored = 0, refused = 0;
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
  // Runs at least 500 rounds, and longer until both outcomes have been seen, but stops after 20
  // seconds so that it cannot hang. Versions 1 and 2 take turns, so successive restores differ in
  // content.
  for (int round = 0; round < 500 || restored == 0 || refused == 0; ++round) {
    if (std::chrono::steady_clock::now() > end) break;
    ++(manager_.restore(plan_, 1 + round % 2, true).ok() ? restored : refused);
  }
  // The other thread must have ended before the checks, so that they look at folders nobody is
  // changing.
  attacker.request_stop();
  attacker.join();
  EXPECT_GT(restored, 0);
  EXPECT_GT(refused, 0);
  expect_own_is_untouched();
  // Where a look at the file fails in between, what it holds may be kept once more.
  EXPECT_THAT(versions_in(manager_), testing::MatchesRegex("[12 ]+"));
}

}  // namespace

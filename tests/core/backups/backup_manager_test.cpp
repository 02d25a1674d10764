/*
 * Checks backing up, restoring and deleting versions of files, above all when something comes
 * between the steps. LocalBackups gives a test file, a data folder and a manager; keep(n) makes
 * versions with the contents "1" to "n". Many tests run one piece of work again and again, with
 * file_steps calling a hook, killing the work or losing an answer one step later each time, until
 * a round runs through undisturbed. They then compare the file, the manager's list and the list
 * that a new manager reads from disk. A hook stays set until interrupt(-1, nullptr) takes it away.
 */
#include "backups/backup_manager.h"

#include <fmt/format.h>
#include <fstream>
#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/mount.h>
#include <sys/xattr.h>

#include "apart.h"
#include "backups_fixture.h"
#include "base/files.h"
#include "file_steps.h"
#include "private_folder.h"
#include "without_privileges.h"

namespace {

namespace fs = std::filesystem;
using backups::BackupManager;
using testing::HasSubstr;

TEST_F(LocalBackups, TheSixthVersionDropsTheFirstAndARestoreCanBeUndone) {
  EXPECT_FALSE(fs::exists(copies_));
  keep(5);
  write("6");
  EXPECT_EQ(manager_.backup_keeping(file_).value().removed, 1);
  EXPECT_EQ(versions_in(manager_), "2 3 4 5 6");

  write("now");
  // "now" is kept as version 7 before the file is replaced, so one of six has to go. Version 2 is
  // the oldest but is the one being restored, so 3 is dropped.
  const auto outcome = manager_.restore(file_, 2, true).value();
  EXPECT_EQ(record::write(outcome),
            R"({"version":2,"kept_as":7,"kept_new":true,"removed":3,"unchanged":false,)"
            R"("could_not_keep":null,"not_kept":false})");
  EXPECT_EQ(content(), "2");
  EXPECT_EQ(versions_in(manager_), "2 4 5 6 now");
  EXPECT_EQ(versions_in(BackupManager(data_)), "2 4 5 6 now");

  // The file holds "2", which version 2 has already. It is named as the place where the old
  // content is kept, and no new copy is made.
  const auto undone = manager_.restore(file_, 7, true).value();
  EXPECT_EQ(undone.kept_as, 2);
  EXPECT_FALSE(undone.kept_new);
  EXPECT_EQ(content(), "now");
  // Without a number the newest version is meant. That is 7, which the file already equals.
  EXPECT_TRUE(manager_.restore(file_, {}, true)->unchanged);

  write("lost");
  // With false the present content isn't kept first: "lost" is gone, and the outcome says so.
  EXPECT_TRUE(manager_.restore(file_, 4, false)->not_kept);
  EXPECT_EQ(content(), "4");
}

TEST_F(LocalBackups, AFileThatWasGoneComesBackWithItsFolderAndItsPermissions) {
  const fs::path path = folder_.path() / "a/b/tool";
  fs::create_directories(path.parent_path());
  std::ofstream(path) << "run";
  fs::permissions(path, fs::perms(0750));
  const auto kept = manager_.backup_keeping(path).value();
  // Adds the set-user-ID bit to the copy. The restored file gets 0750, so such a bit doesn't come
  // back with it.
  fs::permissions(kept.entry.backup_path, fs::perms(04750));
  fs::remove_all(folder_.path() / "a");
  // There was no file to keep, so no version is named.
  EXPECT_EQ(manager_.restore(path, {}, true)->kept_as, std::nullopt);
  EXPECT_EQ(files::facts(path)->mode, 0750u);
  EXPECT_EQ(files::read(path, 10).value(), "run");
}

TEST_F(LocalBackups, NothingComesBackToWhereItsDriveWouldHideIt) {
  const int failed = apart([&] {
    const fs::path secret = folder_.path() / "secret", path = secret / "letter.txt";
    fs::create_directory(secret);
    std::ofstream(path) << "Dear diary";
    manager_.backup_keeping(path).value();
    fs::remove(path);
    // The same path now leads into another file system. Version 1 was kept from the bare folder,
    // version 2 is kept from the mounted one.
    if (::mount("none", secret.c_str(), "tmpfs", 0, nullptr) != 0) return 2;
    std::ofstream(path) << "Dear Anna";
    manager_.backup_keeping(path).value();
    ::umount(secret.c_str());
    BackupManager next(data_);
    // Gives the message of a refused restore, or an empty text if it went through.
    const auto failure = [&](uint32_t version = 2) {
      const auto restored = next.restore(path, version, true);
      return restored.ok() ? "" : restored.error().message;
    };
    // After unmounting, the empty folder is what a drive would be mounted on again, and a file put
    // there would then be hidden. With the folder deleted, as the message asks, the restore goes
    // through.
    EXPECT_THAT(failure(), HasSubstr("delete the empty folder " + secret.string()));
    EXPECT_NE(failure(1), "") << "it was kept before the folder was encrypted";
    EXPECT_TRUE(fs::is_empty(secret));
    fs::remove(secret);
    EXPECT_EQ(failure(), "") << "the drive is lost";
    EXPECT_EQ(files::read(path, 10).value_or(""), "Dear Anna");

    fs::remove_all(secret);
    fs::create_directory_symlink(folder_.path(), secret);
    EXPECT_EQ(failure(), "") << "the path leads elsewhere now";

    fs::remove(secret);
    fs::create_directory(secret);
    // Turns the key "mount", seven characters with its quotes, into an empty one, so that the
    // entries look as if no drive had been noted. The new text doesn't contain the old, so the
    // loop ends.
    std::string list = files::read(copies_ / "backup_index.json", 1 << 20).value_or("");
    while (list.find("\"mount\"") != std::string::npos) list.replace(list.find("\"mount\""), 7, "\"\"");
    files::replace(copies_ / "backup_index.json", list).ignore();
    EXPECT_TRUE(BackupManager(data_).restore(path, {}, true).ok()) << "older versions don't know their drive";
    // The caller sees just this number: 2 for no mounts, 1 for a failed expectation.
    return HasFailure() ? 1 : 0;
  });
  if (failed == 2) GTEST_SKIP() << "no mounts here";
  EXPECT_EQ(failed, 0);
}

TEST_F(LocalBackups, ARestoredFileKeepsItsPermissionsAndMarksAndTheLinkToIt) {
  keep(1);
  const fs::path link = folder_.path() / "link";
  fs::create_symlink("my file.txt", link);
  manager_.backup_keeping(link).value();
  write("now");
  fs::permissions(file_, fs::perms(04640));
  // Not every file system takes such attributes. Where this one doesn't, the check below expects
  // none afterwards.
  const bool has_marks = ::setxattr(file_.c_str(), "user.mark", "x", 1, 0) == 0;
  manager_.restore(link, 1, true).value();
  EXPECT_TRUE(fs::is_symlink(link));
  EXPECT_EQ(content(), "1");
  // The set-user-ID bit of 04640 is dropped, the other permissions stay.
  EXPECT_EQ(files::facts(file_)->mode, 0640u);
  char mark = ' ';
  EXPECT_EQ(::getxattr(file_.c_str(), "user.mark", &mark, 1) == 1, has_marks);

  // The link now leads nowhere. The restore has to make the file that it points to and leave the
  // link itself alone.
  fs::remove(file_);
  manager_.restore(link, 1, true).value();
  EXPECT_TRUE(fs::is_symlink(link));
  EXPECT_EQ(content(), "1");
}

TEST_F(LocalBackups, WhatCanNotBeBackedUpSaysWhy) {
  const fs::path large = folder_.path() / "large";
  std::ofstream(large) << "x";
  // One byte above the limit. Setting the size writes no content, so the test stays quick.
  fs::resize_file(large, 100 * 1024 * 1024 + 1);
  // The path with "\0.txt" is built with its length, so the zero byte stays in it. A system call
  // would stop reading there and take it for the test's own file.
  const std::pair<fs::path, const char*> cases[] = {
      {folder_.path(), "That is a folder. Back up one file at a time."},
      {folder_.path() / "none", "No file was found at that path."},
      {"", "No file was found at that path."},
      {file_.native() + std::string("\0.txt", 5), "No file was found at that path."},
      {"my file.txt", "Give the whole path, from the first \"/\" on."},
      {folder_.path() / "\xFF", "Its path is not valid text, so its versions could not be told from others."},
      {large, "File too large for backup (>100MB)"},
      // Its size reads 0, so nobody could tell whether all of it was copied.
      {"/proc/cpuinfo", "The file changed while it was being backed up. Try again."},
  };
  for (const auto& [path, why] : cases) EXPECT_EQ(manager_.backup_keeping(path).error().message, why);
  EXPECT_EQ(manager_.restore(file_, {}, true).error().message, "No backup found for this file");
  keep(1);
  EXPECT_EQ(manager_.restore(file_, 7, true).error().message, "Version 7 not found");
  EXPECT_EQ(manager_.delete_backup(file_, 7).error().message, "Version 7 not found");
  // A folder now stands where the file was, and a restore must not replace it.
  fs::remove(file_);
  fs::create_directory(file_);
  EXPECT_THAT(manager_.restore(file_, 1, true).error().message, HasSubstr("Something that is not a file"));
}

TEST_F(LocalBackups, AFullStoreRefusesMoreAndARestoreSaysSo) {
  keep(1);
  std::string list = files::read(copies_ / "backup_index.json", 1 << 20).value();
  // The text replaced has 15 characters. The list now claims 2,147,483,647 bytes, one below 2 GB,
  // so the three bytes of "now" don't fit.
  list.replace(list.find("\"size_bytes\": 1"), 15, "\"size_bytes\": 2147483647");
  files::replace(copies_ / "backup_index.json", list).value();
  BackupManager full(data_);
  write("now");
  EXPECT_EQ(full.restore(file_, 1, true)->could_not_keep,
            "Backup storage limit reached (2GB). Remove old backups.");
  // The present content could not be kept, so the file was left as it is.
  EXPECT_EQ(content(), "now");
}

TEST_F(LocalBackups, OfAFolderOnlyWhatFitsIsCopied) {
  keep(1);
  std::string list = files::read(copies_ / "backup_index.json", 1 << 20).value();
  list.replace(list.find("\"size_bytes\": 1"), 15, "\"size_bytes\": 2147483638");  // 10 bytes are left
  files::replace(copies_ / "backup_index.json", list).value();
  BackupManager nearly_full(data_);
  const fs::path folder = folder_.path() / "many";
  fs::create_directories(folder);
  for (int i = 0; i < 5; ++i) std::ofstream(folder / std::to_string(i)) << "4444";
  // Two files of 4 bytes fit into the 10 that are left; a third would need 12.
  EXPECT_EQ(nearly_full.backup_directory(folder, {})->size(), 2u);
  bool writes = false;
  // Calls the hook at the very first file step. With 2 bytes left nothing fits, and that has to be
  // known before anything is written.
  file_steps::interrupt(0, [&] { writes = true; });
  EXPECT_EQ(nearly_full.backup_directory(folder, {})->size(), 0u);
  file_steps::interrupt(-1, nullptr);
  EXPECT_FALSE(writes);
}

TEST_F(LocalBackups, AFoldersFilesAreBackedUpButNoLinkAndNoNameThatIsNoText) {
  const fs::path folder = folder_.path() / "many";
  fs::create_directories(folder / "below");
  for (int i = 0; i < 120; ++i) std::ofstream(folder / std::to_string(i)) << i;
  std::ofstream(folder / "\xFF") << "x";
  std::ofstream(folder / "below/file") << "x";
  std::ofstream(folder / std::string(255, 'x')) << "x";
  fs::create_symlink("1", folder / "link");
  EXPECT_EQ(manager_.backup_directory(folder, {})->size(), 121u);
  const BackupManager next(data_);
  EXPECT_EQ(next.get_stats().total_files, 121u);
  EXPECT_EQ(next.get_stats().total_versions, 121u);
  EXPECT_EQ(files::read(next.get_file_versions(folder / "77").at(0).backup_path, 10).value(), "77");
  EXPECT_EQ(names_in(copies_), std::vector<std::string>{"backup_index.json"});

  std::stop_source stop;
  stop.request_stop();
  // A stop that was asked for beforehand is no error: the folder gives an empty list.
  EXPECT_EQ(manager_.backup_directory(folder, stop.get_token())->size(), 0u);
  EXPECT_EQ(manager_.backup_directory(file_, {}).error().message, "Directory does not exist");
}

TEST_F(LocalBackups, ACrashAtTheFirstBackupLeavesNothing) {
  write("1");
  for (int step = 0; file_steps::killed_at(step, [&] { manager_.backup_keeping(file_).ignore(); }); ++step) {
    BackupManager next(data_);
    // The next backup has to tidy up what the kill left, so that the copies on disk and the list
    // agree again.
    next.backup_keeping(file_).value();
    const fs::path copy = next.all_versions().at(0).backup_path;
    const BackupManager after(data_);
    EXPECT_EQ(versions_on_disk(copy.parent_path()), after.all_versions().size()) << step;
    EXPECT_EQ(names_in(copies_), std::vector<std::string>{"backup_index.json"}) << step;
    fs::remove_all(data_);
  }
}

/// As where a program writes to the file all the time.
TEST_F(LocalBackups, ARefusedRestoreLeavesTheVersionsAsTheyWere) {
  keep(5);
  const fs::path five = folder_.path() / "five";
  fs::copy(data_, five, fs::copy_options::recursive);
  int refused = 0;
  // Changes the file one step later each round until four restores were refused; the 100 is there
  // so that the loop ends in any case.
  for (int step = 0; refused < 4 && step < 100; ++step) {
    write("damaged");
    file_steps::interrupt(step, [&] { write(fmt::format("damaged once more, {}", step)); });
    const auto outcome = manager_.restore(file_, 1, true);
    file_steps::interrupt(-1, nullptr);
    if (outcome.ok() && !outcome->could_not_keep) {  // it changed before the restore first looked at it
      fs::remove_all(data_);
      fs::copy(five, data_, fs::copy_options::recursive);
      manager_ = BackupManager(data_);
      continue;
    }
    // A restore that could not keep the content comes here too, without being counted. In both
    // cases the versions must be the same in memory and on disk.
    refused += !outcome.ok();
    EXPECT_EQ(versions_in(manager_), "1 2 3 4 5");
    EXPECT_EQ(versions_in(BackupManager(data_)), "1 2 3 4 5");
  }
  EXPECT_EQ(refused, 4);
}

/// Its folder fell silent at any step. Once it answers again, the person works on before the restore ends.
TEST_F(LocalBackups, ARestoreThatWasGivenUpTakesNoVersionThatIsNeeded) {
  /// Each gives what is to be kept from then on.
  using Work = std::string (*)(BackupManager&, const fs::path&);
  // The first work restores version 2; if that goes through, "now" must be among the versions.
  // Otherwise it gives an empty text, which any list contains. The second deletes version 3, which
  // the restore may just have made, and backs up the file as it then is.
  const Work works[] = {
      [](BackupManager& manager, const fs::path& file) -> std::string {
        return manager.restore(file, 2, true).ok() ? "now" : "";
      },
      [](BackupManager& manager, const fs::path& file) {
        manager.delete_backup(file, 3).ignore();
        return files::read(manager.backup_keeping(file)->entry.backup_path, 10).value_or("gone");
      }};
  for (const Work& work : works) {
    for (int step = 0;; ++step) {
      SCOPED_TRACE(fmt::format("work {}, step {}", &work - works, step));
      fs::remove_all(data_);
      manager_ = BackupManager(data_);
      keep(2);
      write("now");
      std::stop_source given_up;
      std::future<std::string> worked;
      // Gives the restore up at this step and lets the other work begin in a thread of its own.
      // Waiting without a limit could hang, because that work may need a lock that the restore
      // holds.
      file_steps::interrupt(step, [&] {
        given_up.request_stop();
        worked = std::async(std::launch::async, work, std::ref(manager_), file_);
        worked.wait_for(std::chrono::milliseconds(20));  // it may have to wait for the restore
      });
      manager_.restore(file_, 1, true, given_up.get_token()).ignore();
      file_steps::interrupt(-1, nullptr);
      // The hook wasn't called, so the step lies beyond the restore's end and all earlier ones
      // were tried.
      if (!worked.valid()) break;
      EXPECT_THAT(versions_in(manager_), HasSubstr(worked.get()));
    }
  }
}

TEST_F(LocalBackups, ARestoreThatOnlySeemsToHaveFailedCostsNothing) {
  int failed = 0;
  for (int step = 0; step < 25; ++step) {
    SCOPED_TRACE(fmt::format("step {}", step));
    fs::remove_all(data_);
    manager_ = BackupManager(data_);
    keep(2);
    write("now");
    // The step is carried out, yet the work is told that it failed.
    file_steps::lose_answer(step);
    const auto restored = manager_.restore(file_, 1, true);
    file_steps::interrupt(-1, nullptr);
    // Counts the restores that report a failure although the file has been replaced. Without at
    // least one of these the test would prove nothing, which the last line checks.
    failed += !restored.ok() && content() == "1";
    // Wherever the failure struck, the content from before has to be in the file or among its
    // versions.
    EXPECT_THAT(content() + " " + versions_in(manager_), HasSubstr("now"));
  }
  EXPECT_GT(failed, 0);
}

TEST_F(LocalBackups, AVersionComesBackWholeWhenItIsDeletedMeanwhile) {
  for (int step = 0;; ++step) {
    keep(2);
    write("now");
    std::future<Result<>> deleted;
    // Deletes the version that is being restored. The restore still has to bring it back whole,
    // whether the deletion gets in between or has to wait.
    file_steps::interrupt(step, [&] {
      deleted = std::async(std::launch::async, [&] { return manager_.delete_backup(file_, 1); });
      deleted.wait_for(std::chrono::milliseconds(20));  // it may have to wait for the list
    });
    EXPECT_TRUE(manager_.restore(file_, 1, true).ok()) << step;
    file_steps::interrupt(-1, nullptr);
    EXPECT_EQ(content(), "1");
    // Beyond the restore's last step no deletion was begun, and there is no result to ask for.
    if (!deleted.valid()) break;
    EXPECT_TRUE(deleted.get().ok());
    fs::remove_all(data_);
    manager_ = BackupManager(data_);
  }
}

TEST_F(LocalBackups, AFileWhoseFolderTakesNoOtherIsWrittenOver) {
  write("");
  fs::permissions(file_, fs::perms(0660));
  // As a server's own file that its group may write. Only root can give one away; else it is the person's.
  std::ignore = ::chown(file_.c_str(), 4321, -1);
  // The inode number. It stays the same if the file is written over, and would change if a new
  // file were put in its place.
  const uint64_t number = files::facts(file_)->identity.second;
  // Permissions don't hold root back, so without this the folder below would take new files after
  // all.
  const WithoutPrivileges plain;
  keep(2);
  write("now");
  // The program's own versions lie in a folder of their own.
  fs::permissions(folder_.path(), fs::perms(0555));
  EXPECT_EQ(manager_.restore(file_, 1, true)->kept_as, 3);
  EXPECT_EQ(content(), "1");
  EXPECT_EQ(files::facts(file_)->identity.second, number);
  // Makes the folder writable again, so that it can be cleared away.
  fs::permissions(folder_.path(), fs::perms(0755));
}

TEST_F(LocalBackups, AListNeverLeadsToOtherFiles) {
  keep(1);
  const fs::path treasure = folder_.path() / "treasure";
  std::ofstream(treasure) << "mine";
  std::string list = files::read(copies_ / "backup_index.json", 1 << 20).value();
  const std::string place = manager_.all_versions().at(0).backup_path;
  // The list now names a file that isn't a backup. Deleting the version must remove the real copy
  // and leave the named file alone.
  list.replace(list.find(place), place.size(), treasure);
  files::replace(copies_ / "backup_index.json", list).value();
  BackupManager(data_).delete_backup(file_, 1).value();
  EXPECT_TRUE(fs::exists(treasure));
  EXPECT_FALSE(fs::exists(place));
}

/// The file is saved anew right before each step of the work.
TEST_F(LocalBackups, AFileThatChangesMeanwhileIsNeitherMixedNorLost) {
  // Each text repeats one letter, so a copy made partly before and partly after the change would
  // equal neither.
  const std::string old(400'000, 'o'), saved(400'000, 's');
  write("first");
  manager_.backup_keeping(file_).value();
  for (const bool restores : {false, true}) {
    int lost = 0;
    bool has_saved = true;
    for (int step = 0; has_saved; ++step) {
      SCOPED_TRACE(fmt::format("restores: {}, step {}", restores, step));
      write(old);
      has_saved = false;
      // Tells that the step was reached. If it stays unset, the step lies beyond the work's end
      // and the loop is over.
      file_steps::interrupt(step, [&] {
        has_saved = true;
        write(saved);
      });
      const Result<> done = [&]() -> Result<> {
        if (restores) TRY(manager_.restore(file_, 1, true));
        else TRY(manager_.backup_keeping(file_, 1));
        return {};
      }();
      file_steps::interrupt(-1, nullptr);
      if (!done.ok()) {
        EXPECT_THAT(done.error().message, testing::AnyOf(HasSubstr("The file changed while"),
                                                         HasSubstr("It changed in the meantime")));
      }
      const bool is_kept = versions_in(manager_).find(saved) != std::string::npos;
      // The new text is lost if it is neither in the file nor among the versions. A refused
      // restore or backup is fine, since it leaves the text in the file.
      if (has_saved && content() != saved && !is_kept) ++lost;
      for (const auto& entry : manager_.all_versions())
        EXPECT_THAT(files::read(entry.backup_path, 1 << 20).value(), testing::AnyOf("first", old, saved));
      // Deletes the newest until one is left, so that version 1 with "first" is there for the next
      // round.
      while (manager_.all_versions().size() > 1)
        manager_.delete_backup(file_, manager_.all_versions().back().version).value();
    }
    EXPECT_EQ(lost, 0);
  }
}

TEST_F(LocalBackups, AVersionThatCanNotBeDeletedStaysListed) {
  keep(2);
  const fs::path copy = manager_.all_versions().at(0).backup_path;
  fs::remove(copy);
  // A folder in the copy's place can't be deleted as a file, so the deletion fails and the version
  // has to stay in the list.
  fs::create_directory(copy);
  EXPECT_THAT(manager_.delete_backup(file_, 1).error().message, HasSubstr("Failed to delete backup: "));
  EXPECT_EQ(manager_.get_stats().total_versions, 2u);
  fs::remove(copy);
  manager_.delete_backup(file_, 1).value();  // somebody deleted it by hand
  EXPECT_EQ(versions_in(manager_), "2");
}

/// Backs up, restores and deletes, each with five versions there, while the disk fills up or the program dies
/// at any step.
class InterruptedBackups : public LocalBackups, public testing::WithParamInterface<bool> {
 protected:
  using Work = void (*)(BackupManager&, const fs::path&);

  // Runs the work from the same five versions with the trouble one step later each round. An
  // outcome is the file's content, a colon and its versions; whatever happened, the state must be
  // one of those given. The list on disk, no leftover files and a restore that works afterwards
  // are checked in every round.
  void check(Work work, const std::vector<std::string>& outcomes) {
    keep(5);
    const fs::path five = folder_.path() / "five";
    // Moved and not copied, since every round puts a fresh copy in its place.
    fs::rename(data_, five);
    bool is_over = false;
    for (int step = 0; !is_over; ++step) {
      SCOPED_TRACE(fmt::format("step {}", step));
      fs::remove_all(data_);
      fs::copy(five, data_, fs::copy_options::recursive);
      manager_ = BackupManager(data_);
      write("now");
      if (GetParam()) {
        is_over = !file_steps::killed_at(step, [&] { work(manager_, file_); });
      } else {
        is_over = true;
        // From this step on the disk counts as full, so the later steps have to cope with it too,
        // tidying up included.
        file_steps::interrupt(step, [&] {
          is_over = false;
          file_steps::fill_disk(true);
        });
        work(manager_, file_);
        file_steps::interrupt(-1, nullptr);
        file_steps::fill_disk(false);
        // After a full disk the manager lives on, so its own list is checked as well as the one on
        // disk. After a kill there is just the latter.
        EXPECT_THAT(outcomes, testing::Contains(content() + ": " + versions_in(manager_)));
      }
      BackupManager next(data_);
      EXPECT_THAT(outcomes, testing::Contains(content() + ": " + versions_in(next)));
      EXPECT_EQ(names_in(copies_), std::vector<std::string>{"backup_index.json"});
      EXPECT_EQ(names_in(folder_.path()), std::vector<std::string>{"my file.txt"});
      const fs::path copies = fs::path(next.all_versions().at(0).backup_path).parent_path();
      EXPECT_EQ(versions_on_disk(copies), next.all_versions().size());
      write("other");
      // Version 5 is part of each outcome given, so this restore has to work after any trouble.
      next.restore(file_, 5, true).value();
      // The work must have had more than three steps, or the loop would have ended without trying
      // anything of note.
      EXPECT_TRUE(!is_over || step > 3);
    }
  }
};

TEST_P(InterruptedBackups, ABackupWithRotation) {
  // Six versions may be listed for a while: the new one is entered before the oldest is dropped,
  // so trouble in between costs nothing.
  check([](BackupManager& manager, const fs::path& file) { manager.backup_keeping(file).ignore(); },
        {"now: 1 2 3 4 5", "now: 1 2 3 4 5 now", "now: 2 3 4 5 now"});
}

TEST_P(InterruptedBackups, ARestore) {
  // "now" is among the versions in every outcome where the file reads "2", so the old content is
  // kept before it is replaced. Version 1 is dropped last.
  check([](BackupManager& manager, const fs::path& file) { manager.restore(file, 2, true).ignore(); },
        {"now: 1 2 3 4 5", "now: 1 2 3 4 5 now", "2: 1 2 3 4 5 now", "2: 2 3 4 5 now"});
}

TEST_P(InterruptedBackups, ADeletion) {
  // Nothing lies between the two: the version is either listed with its copy or gone with it.
  check([](BackupManager& manager, const fs::path& file) { manager.delete_backup(file, 2).ignore(); },
        {"now: 1 2 3 4 5", "now: 1 3 4 5"});
}

INSTANTIATE_TEST_SUITE_P(, InterruptedBackups, testing::Bool(),
                         [](const auto& suite) { return suite.param ? "ByDeath" : "ByAFullDisk"; });

}  // namespace

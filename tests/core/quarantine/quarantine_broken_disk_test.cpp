/*
 * Takes files into quarantine and restores them while single file operations fail, and checks that
 * each file ends up in exactly one place. The tests repeat the same action with the fault one step
 * later each time, so that it strikes at each stage in turn. After the fault, settle_under_way or
 * a second restore has to finish or undo what was left half done. Folder, vault and store must
 * then agree on where the file is.
 */
#include <gmock/gmock.h>
#include <sys/mount.h>

#include "apart.h"
#include "file_steps.h"
#include "quarantine_fixture.h"

namespace {

namespace fs = std::filesystem;

/// Files on a disk that breaks off, such as another computer's folder or a stick that is pulled out.
class BrokenDisk : public Quarantine {
 protected:
  // Counts whatever lies directly in the folder, under any name, so a leftover with a temporary
  // name or a second copy shows up too. The folder must exist, or the iterator throws.
  std::size_t names() { return std::distance(fs::directory_iterator(people_), {}); }
};

TEST_F(BrokenDisk, AFileWhoseRemovalGotNoAnswerIsInOnePlaceInTheEnd) {
  int taken = 0;
  for (int step = 0; step < 60; ++step) {
    SCOPED_TRACE(step);
    // The content differs at each step, because restoring makes a content trusted by its hash and
    // that must not reach into the next round.
    const types::Detection found = find("a.com", std::to_string(step), true);
    file_steps::lose_answer(step);
    quarantine::quarantine_threat(found, "realtime", *store_, vault_);
    // Takes the fault away again, so that settling and restoring run undisturbed.
    file_steps::interrupt(-1, {});
    quarantine::settle_under_way(*store_, vault_).value();
    const bool is_taken = vault_.has_file(found.threat.id);
    taken += is_taken;
    ASSERT_EQ(names(), is_taken ? 0u : 1u);
    ASSERT_EQ(action(found.threat.id) == "quarantined", is_taken);
    if (is_taken) quarantine::restore_item(found.threat.id, *store_, vault_).value();
    ASSERT_EQ(read(found.file), std::to_string(step));
    fs::remove(found.file);
  }
  // Without this the loop would also pass if nothing were ever taken.
  EXPECT_GT(taken, 30);
}

TEST_F(BrokenDisk, AFileThatWasLeavingAsItBrokeOffIsNamedAndKept) {
  const int failed = apart([&] {
    fs::create_directories(people_);
    // Binding the folder onto itself makes it a mount of its own. It can then become read-only
    // while the store and the vault beside it stay writable.
    if (::mount(people_.c_str(), people_.c_str(), nullptr, MS_BIND, nullptr) != 0) return 2;
    const auto let_write = [&](bool may) {
      const unsigned long how = MS_REMOUNT | MS_BIND | (may ? 0 : MS_RDONLY);
      return ::mount(nullptr, people_.c_str(), nullptr, how, nullptr) == 0;
    };
    int left_aside = 0;
    bool is_over = false;
    for (int step = 0; !is_over && !HasFailure(); ++step) {
      SCOPED_TRACE(step);
      const types::Detection found = find("a.com", "bad", true);
      const std::string& id = found.threat.id;
      // Stays true unless the step is reached and the folder does become read-only. The loop thus
      // ends at the first step number that the quarantine no longer gets to.
      is_over = true;
      file_steps::interrupt(step, [&] { is_over = !let_write(false); });
      const bool is_taken = quarantine::quarantine_threat(found, "realtime", *store_, vault_);
      file_steps::interrupt(-1, {});
      // The file was not taken, yet it is gone from its own name while something else lies in the
      // folder: it was moved aside and could not be moved back. Until the folder is writable again
      // it has to stay listed, and settling and restoring must report failure.
      if (!is_taken && names() > 0 && !fs::exists(found.file)) {
        ++left_aside;
        EXPECT_EQ(action(id), "reported");
        EXPECT_EQ(quarantine::items(*store_, vault_)->size(), 1u);
        EXPECT_FALSE(quarantine::settle_under_way(*store_, vault_).ok());
        EXPECT_FALSE(quarantine::restore_item(id, *store_, vault_).ok());
      }
      EXPECT_TRUE(let_write(true));
      quarantine::settle_under_way(*store_, vault_).value();
      EXPECT_EQ(fs::exists(found.file), !vault_.has_file(id));
      EXPECT_EQ(names(), vault_.has_file(id) ? 0u : 1u);
      EXPECT_EQ(action(id) == "quarantined", vault_.has_file(id));
      quarantine::delete_item(id, *store_, vault_).value();
    }
    // Proves that some step really left a file aside, or the checks above would never have run.
    EXPECT_GT(left_aside, 0);
    return HasFailure() ? 1 : 0;
  });
  if (failed == 2) GTEST_SKIP() << "no mounts here";
  EXPECT_EQ(failed, 0);
}

TEST_F(BrokenDisk, AFileIsBackOnceItsNameIsOnTheDisk) {
  const types::Detection found = find("a.com", "bad", true);
  const std::string& id = found.threat.id;
  bool breaks_off = false;
  for (int step = 0; !breaks_off; ++step) {
    // Restoring trusts the content, and each round uses the same one, so that trust is removed
    // before the file is taken in again.
    for (const auto& trusted : store_->list_exclusions().value())
      store_->remove_exclusion(trusted.id).value();
    ASSERT_TRUE(quarantine::quarantine_threat(found, "usb", *store_, vault_));
    file_steps::interrupt(step, [&] {
      // Waits for the moment when the file has its name back and the vault still holds its copy.
      // Losing the answer there leaves it open whether the name reached the disk, so the copy must
      // stay until that is certain.
      breaks_off = fs::exists(found.file) && vault_.has_file(id);
      if (breaks_off) file_steps::lose_this_answer();
    });
    const Result<> restored = quarantine::restore_item(id, *store_, vault_);
    ASSERT_EQ(failure(restored),
              breaks_off
                  ? "Failed to write restored file: Input/output error (os error 5). Quelvane will try "
                    "again by itself."
                  : "it succeeded");
  }
  EXPECT_EQ(quarantine::items(*store_, vault_)->size(), 1u);
  fs::remove(found.file);  // it never got there
  quarantine::settle_under_way(*store_, vault_).value();
  EXPECT_EQ(read(found.file), "bad");
  EXPECT_EQ(names(), 1u);
  EXPECT_TRUE(store_->is_trusted(found.sha256));
  EXPECT_FALSE(vault_.has_file(id));
}

TEST_F(BrokenDisk, WhoeverRestoresAFileAgainGetsItOnce) {
  int failed = 0;
  for (int step = 0; step < 20; ++step) {
    SCOPED_TRACE(step);
    const types::Detection found = find("a.com", std::to_string(step), true);
    ASSERT_TRUE(quarantine::quarantine_threat(found, "usb", *store_, vault_));
    file_steps::lose_answer(step);
    const Result<> restored = quarantine::restore_item(found.threat.id, *store_, vault_);
    file_steps::interrupt(-1, {});
    failed += !restored.ok();
    // The second try has to succeed wherever the first one stopped, and must not add another copy
    // beside a file that had already come back.
    if (!restored.ok()) quarantine::restore_item(found.threat.id, *store_, vault_).value();
    ASSERT_EQ(names(), 1u);
    ASSERT_EQ(read(found.file), std::to_string(step));
    ASSERT_TRUE(quarantine::items(*store_, vault_)->empty());
    fs::remove(found.file);
  }
  EXPECT_GT(failed, 3);
}

}  // namespace

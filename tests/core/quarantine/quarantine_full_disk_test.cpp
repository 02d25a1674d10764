/*
 * Makes the store refuse chosen statements or the disk refuse writes, acts on a file, and checks
 * that what the person is told stays true and that a later settling finishes the rest. refuse()
 * holds until accept(), and fill_disk(true) until fill_disk(false), so the first four tests lift
 * them before they expect settle_under_way() to succeed. The last test leaves those switches alone
 * and sets file sizes against the room that is really there.
 */
#include <fstream>
#include <gmock/gmock.h>
#include <sys/mount.h>

#include "apart.h"
#include "file_steps.h"
#include "quarantine_fixture.h"

namespace {

using testing::IsEmpty;
using testing::SizeIs;
namespace fs = std::filesystem;

TEST_F(Quarantine, AFullDiskGetsRoomByADeletion) {
  for (const bool is_full_before : {false, true}) {
    const types::Detection found = find("a", "bad");
    // Refused before the taking, the store can't note its end, yet the taking counts; refused
    // after it, only the deletion goes unnoted.
    if (is_full_before) refuse("UPDATE ON quarantine_items");
    ASSERT_TRUE(quarantine::quarantine_threat(found, "realtime", *store_, vault_));
    // Nothing can be noted as long as the file is there.
    if (!is_full_before) refuse("UPDATE ON quarantine_items");
    EXPECT_EQ(failure(quarantine::delete_item(found.threat.id, *store_, vault_)), "it succeeded");
    EXPECT_FALSE(vault_.has_file(found.threat.id));
    accept();
    quarantine::settle_under_way(*store_, vault_).value();
    EXPECT_EQ(listed(), 0u) << is_full_before;
  }
}

TEST_F(Quarantine, ADeletionThatTheStoreCantNoteIsOneAllTheSame) {
  const types::Detection found = find("a", "bad");
  ASSERT_TRUE(quarantine::quarantine_threat(found, "realtime", *store_, vault_));
  refuse("UPDATE ON quarantine_items");
  refuse("DELETE ON quarantine_items");
  EXPECT_EQ(failure(quarantine::delete_item(found.threat.id, *store_, vault_)), "it succeeded");
  // The row can be neither changed nor removed, but items() leaves it out because its vault copy
  // is gone.
  EXPECT_THAT(quarantine::items(*store_, vault_).value(), IsEmpty());
  EXPECT_FALSE(quarantine::settle_under_way(*store_, vault_).ok());
  accept();
  quarantine::settle_under_way(*store_, vault_).value();
  EXPECT_EQ(listed(), 0u);
}

TEST_F(Quarantine, ARestoreThatTheStoreCantTakeBackGoesOnLater) {
  const types::Detection kept = find("1", "bad"), deleted = find("2", "worse");
  for (const auto& found : {kept, deleted})
    ASSERT_TRUE(quarantine::quarantine_threat(found, "realtime", *store_, vault_));
  // Noting the restore still works; taking that note and the trust back does not. Together with
  // the full disk this leaves both files noted as restored while their copies are still in the
  // vault.
  refuse("UPDATE ON quarantine_items WHEN NEW.status = 'quarantined'");
  refuse("DELETE ON exclusions");
  file_steps::fill_disk(true);
  for (const auto& found : {kept, deleted}) {
    EXPECT_THAT(failure(quarantine::restore_item(found.threat.id, *store_, vault_)),
                testing::HasSubstr("Quelvane will try again by itself."));
  }
  EXPECT_FALSE(quarantine::settle_under_way(*store_, vault_).ok());
  file_steps::fill_disk(false);
  EXPECT_THAT(quarantine::items(*store_, vault_).value(), SizeIs(2));

  accept();
  // A deletion overrides the restore that is still under way, so the settling brings back just the
  // first file.
  quarantine::delete_item(deleted.threat.id, *store_, vault_).value();
  quarantine::settle_under_way(*store_, vault_).value();
  EXPECT_EQ(read(kept.file), "bad");
  EXPECT_TRUE(store_->is_trusted(kept.sha256));
  EXPECT_FALSE(fs::exists(deleted.file)) << "the person has decided anew";
  EXPECT_FALSE(store_->is_trusted(deleted.sha256));
  EXPECT_THAT(quarantine::items(*store_, vault_).value(), IsEmpty());
}

TEST_F(Quarantine, AFileThatCouldNotBeTakenIsNotListedWhateverTheStoreCanNote) {
  const types::Detection found = find("a", "bad", true);
  refuse("DELETE ON quarantine_items");
  file_steps::fill_disk(true);
  EXPECT_FALSE(quarantine::quarantine_threat(found, "realtime", *store_, vault_));
  file_steps::fill_disk(false);
  // The row written for the taking could not be removed again, so it is in the store but not among
  // the items shown.
  EXPECT_EQ(listed(), 1u);
  EXPECT_THAT(quarantine::items(*store_, vault_).value(), IsEmpty());
  EXPECT_EQ(store_->finding_summary()->needs_action, 1u);

  accept();
  quarantine::settle_under_way(*store_, vault_).value();
  EXPECT_EQ(listed(), 0u);
  EXPECT_EQ(action(found.threat.id), "reported");
  EXPECT_TRUE(quarantine::quarantine_threat(found, "realtime", *store_, vault_));
}

TEST_F(Quarantine, ByItselfLeavesHalfOfTheRoom) {
  constexpr uint64_t kGigabyte = uint64_t{1} << 30;  // others use the disk too
  const uint64_t room = fs::space(people_.parent_path()).available;
  const types::Detection large = find("large", "bad", true);
  // One gigabyte past half of the room, so that the disk use of others can't easily bring it under
  // the limit: with 100 GiB free it is 51 GiB. Growing the file this way writes no data.
  fs::resize_file(large.file, room / 2 + kGigabyte);
  EXPECT_FALSE(quarantine::quarantine_threat(large, "realtime", *store_, vault_));
  fs::resize_file(large.file, room + kGigabyte);
  EXPECT_EQ(decide(report(large)), "Failed to write vault file: No space left on device (os error 28)");

  // As if many had been taken.
  fs::create_directory(data_ / "quarantine_vault");
  std::ofstream(data_ / "quarantine_vault/others.vault").close();
  fs::resize_file(data_ / "quarantine_vault/others.vault", room + kGigabyte);
  const std::string zeros(3'000'000, '\0');
  const types::Detection whole = find("whole", zeros, true);
  types::Detection hole = find("hole", "", true);
  // Same bytes and hash as the other file, but a hole takes up next to no disk, so moving it into
  // the vault would cost room instead of giving it back.
  fs::resize_file(hole.file, zeros.size());
  hole.sha256 = whole.sha256;
  EXPECT_FALSE(quarantine::quarantine_threat(hole, "realtime", *store_, vault_));
  EXPECT_TRUE(quarantine::quarantine_threat(whole, "realtime", *store_, vault_));
  EXPECT_EQ(decide(report(hole)), "it succeeded");
  const int taken_from_another_disk = apart([&] {
    fs::create_directory(people_ / "stick");
    // 2 means that the mount was refused, which the check below lets pass; 1 is the one wrong
    // answer.
    if (::mount("none", (people_ / "stick").c_str(), "tmpfs", 0, nullptr) != 0) return 2;
    return quarantine::quarantine_threat(find("stick/a", zeros, true), "usb", *store_, vault_) ? 1 : 0;
  });
  EXPECT_NE(taken_from_another_disk, 1);
  const types::Detection small = find("small", "bad", true);
  fs::create_hard_link(small.file, people_ / "its other name");
  EXPECT_TRUE(quarantine::quarantine_threat(small, "realtime", *store_, vault_));
}

}  // namespace

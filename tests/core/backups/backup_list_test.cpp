/*
 * Checks that the list of backups can be made anew from the copies on disk and that no copy is
 * lost or forgotten on the way. The tests keep some versions, damage, age or remove the list or
 * the note of a file's path, and then make a new BackupManager on the same folder, which reads
 * everything again. versions_in gives the contents of the listed versions in order, so "1 2" means
 * two versions with these texts. Tests with a step counter repeat the work and kill it one step
 * later each time.
 */
#include <gmock/gmock.h>

#include "backups_fixture.h"
#include "file_steps.h"

namespace {

namespace fs = std::filesystem;
using backups::BackupManager;
using testing::ElementsAre;

TEST_F(LocalBackups, AListThatIsDamagedOrLostIsMadeAnewOfTheCopies) {
  keep(2);
  // An empty list, one whose entry lacks most fields, and none at all. The plus signs turn the
  // lambdas into plain function pointers, so that they share one type.
  const auto damage = {+[](const fs::path& list) { std::ofstream(list) << ""; },
                       +[](const fs::path& list) { std::ofstream(list) << R"({"/a":[{"version":1}]})"; },
                       +[](const fs::path& list) { fs::remove(list); }};
  std::string all = "1 2";
  for (const auto& damage_list : damage) {
    damage_list(copies_ / "backup_index.json");
    BackupManager next(data_);
    EXPECT_EQ(versions_in(next), all);
    EXPECT_EQ(next.all_versions().at(0).original_path, file_);
    write("next");
    next.backup_keeping(file_).value();
    all += " next";
    // Another manager reads the folder here, so the repaired list has to be on disk and not just
    // in the memory of the first.
    EXPECT_EQ(versions_in(BackupManager(data_)), all);
  }
  // Two lists were unreadable, but one is kept aside: the second takes the place of the first.
  EXPECT_THAT(names_in(copies_), ElementsAre("backup_index (unreadable).json", "backup_index.json"));
}

/// As after a home was restored from yesterday's backup, which leaves what is newer.
TEST_F(LocalBackups, AnOlderListCostsNoVersionThatIsNewer) {
  keep(5);
  const std::string yesterdays = files::read(copies_ / "backup_index.json", 1 << 20).value();
  const fs::path copies = fs::path(manager_.all_versions().at(0).backup_path).parent_path();
  const fs::path other = put_file(folder_.path() / "other", "other");
  manager_.backup_keeping(other).value();
  for (const char* content : {"6", "7"}) {
    write(content);
    manager_.backup_keeping(file_).value();
  }
  // The old list knows versions 1 to 5. The backups of "6" and "7" have dropped 1 and 2 since, and
  // the next line puts 2 back, as restoring the folder would.
  files::replace(copies_ / "backup_index.json", yesterdays).value();
  put_file(copies / "v2_my file.txt", "2");

  manager_ = BackupManager(data_);
  EXPECT_EQ(manager_.get_file_versions(other).size(), 1u);
  manager_.delete_backup(other, 1).value();
  // Six versions are more than the usual five. Reading the list and deleting another file's
  // version drop none of them; the next backup of this file does.
  EXPECT_EQ(versions_in(manager_), "2 3 4 5 6 7");
  write("8");
  manager_.backup_keeping(file_).value();
  EXPECT_EQ(versions_in(manager_), "4 5 6 7 8") << "the usual number again";
}

/// As one that is taken into quarantine, and comes back later.
TEST_F(LocalBackups, AVersionThatWasAwayIsListedAgain) {
  keep(1);
  const fs::path copy = manager_.all_versions().at(0).backup_path, away = folder_.path() / "away";
  fs::rename(copy, away);
  manager_ = BackupManager(data_);
  EXPECT_EQ(versions_in(manager_), "");
  const fs::path other = put_file(folder_.path() / "other", "other");
  // Writes the list without the version that is away, so that nothing but the returned copy can
  // bring it back.
  manager_.backup_keeping(other).value();
  fs::rename(away, copy);
  manager_ = BackupManager(data_);
  EXPECT_EQ(manager_.get_file_versions(file_).size(), 1u);
}

/// They may be all that is left of a file.
TEST_F(LocalBackups, CopiesThatDoNotTellWhoseTheyAreStayUntilTheyDo) {
  keep(2);
  const fs::path copies = fs::path(manager_.all_versions().at(0).backup_path).parent_path();
  fs::remove(copies_ / "backup_index.json");
  // With the list and this note gone, nothing tells which file the copies belong to.
  fs::remove(copies / "original path.txt");
  BackupManager(data_).backup_keeping(put_file(folder_.path() / "other", "other")).value();
  EXPECT_EQ(versions_in(BackupManager(data_)), "other");
  EXPECT_EQ(versions_on_disk(copies), 2u);
  write("3");
  // Backing up the same file leads to the same folder and names its path again. The two old copies
  // are listed with the new one: three, and four with the other file's.
  BackupManager(data_).backup_keeping(file_).value();
  const BackupManager next(data_);
  EXPECT_EQ(next.get_file_versions(file_).size(), 3u);
  EXPECT_EQ(next.get_stats().total_versions, 4u);
}

TEST_F(LocalBackups, ANoteOfAPathThatAKillCutOffIsWrittenAnew) {
  keep(2);
  const fs::path copies = fs::path(manager_.all_versions().at(0).backup_path).parent_path();
  // What a kill may leave of the note: nothing, its beginning, or its full length with zeros in
  // place of the text.
  for (const std::string& left :
       {std::string(), std::string("/"), std::string(file_.native().size(), '\0')}) {
    put_file(copies / "original path.txt", left);
    const BackupManager next(data_);
    EXPECT_EQ(files::read(copies / "original path.txt", 1000).value(), file_);
  }
  // Now the note is needed: without a list, the versions can be found again just because it was
  // repaired.
  fs::remove(copies_ / "backup_index.json");
  EXPECT_EQ(versions_in(BackupManager(data_)), "1 2");
}

/// Else what a kill leaves behind would take room for ever.
TEST_F(LocalBackups, AfterADamagedListEveryCopyIsListedWhateverAKillLeaves) {
  keep(4);
  std::ofstream(copies_ / "backup_index.json") << "";
  write("5");
  BackupManager(data_).backup_keeping(file_).value();
  const fs::path five = folder_.path() / "five";
  // Every round starts from this state: five copies and a list that was made anew after the
  // damage.
  fs::copy(data_, five, fs::copy_options::recursive);
  write("now");
  const auto backup = [&] { BackupManager(data_).backup_keeping(file_).ignore(); };
  // killed_at gives true as long as the work was killed, so the loop ends with the first step that
  // lies beyond its end.
  for (int step = 0; file_steps::killed_at(step, backup); ++step) {
    BackupManager next(data_);
    // A copy that isn't listed would not be counted or dropped later, so the numbers have to agree
    // after every kill.
    EXPECT_EQ(versions_on_disk(fs::path(next.all_versions().at(0).backup_path).parent_path()),
              next.all_versions().size())
        << step;
    next.backup_keeping(file_).value();
    EXPECT_EQ(next.all_versions().size(), 5u) << step;
    fs::remove_all(data_);
    fs::copy(five, data_, fs::copy_options::recursive);
  }
}

TEST_F(LocalBackups, NothingTellsOfAFileWhoseLastVersionIsDeleted) {
  const auto files_left = [&] {
    return std::ranges::count_if(fs::recursive_directory_iterator(copies_),
                                 [](const fs::directory_entry& entry) { return !entry.is_directory(); });
  };
  write("1");
  const auto delete_all = [&] { manager_.delete_backup(file_, 1).ignore(); };
  bool was_killed = true;
  for (int step = 0; was_killed; ++step) {
    manager_.backup_keeping(file_).value();
    was_killed = file_steps::killed_at(step, delete_all);
    // The manager in memory may differ from what the kill left on disk, so it is read anew.
    if (was_killed) manager_ = BackupManager(data_);
    // An early kill can leave the version listed, and then the deletion is done again. Either way
    // no copy and no note of the path may remain.
    if (!manager_.all_versions().empty()) delete_all();
    EXPECT_EQ(files_left(), 1) << step;  // the list
  }
}

}  // namespace

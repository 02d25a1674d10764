/*
 * Takes reported and freshly found files into the vault, restores, deletes or trusts them, and
 * compares disk, store and vault afterwards. A person's decision goes through report() and
 * decide(), which work with the id in state_; scans and the monitor use quarantine_threat(), which
 * answers with a bool. Races and crashes are tried at one file step after another: interrupt()
 * runs a callback at a numbered step, killed_at() ends the work there, and several loops go on
 * until the work no longer reaches that step. settle_last_run() stands for the next start.
 */
#include "quarantine/quarantine.h"

#include <array>
#include <fstream>
#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

#include "apart.h"
#include "base/hasher.h"
#include "base/text.h"
#include "db/findings.h"
#include "db/sqlite.h"
#include "engine/scan_file.h"
#include "file_steps.h"
#include "findings/reported_threats.h"
#include "platform/answering.h"
#include "quarantine_fixture.h"
#include "silent_computer.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
namespace fs = std::filesystem;

// The answer once an id is no longer open to a decision, be it settled already or its file
// replaced.
constexpr const char* kNotCurrent =
    "This result is no longer current. Run the scan again to act on this file.";

TEST_F(Quarantine, AReportedFileGoesInAndComesBackAsItWas) {
  // The byte 0xff makes the name invalid as UTF-8, so the path has to survive as raw bytes. The
  // mode set next is an unusual one, which a default would hardly give by chance.
  const types::Detection found = find("a/b\xff.com", "bad");
  fs::permissions(found.file, fs::perms(0741));
  const files::Facts before = *files::facts(found.file);
  const std::string id = report(found);
  const auto item = quarantine::quarantine_reported(id, state_, *store_, vault_);
  ASSERT_TRUE(item.ok()) << item.error().message;
  EXPECT_EQ(item->size, 3u);
  EXPECT_FALSE(fs::exists(found.file));
  EXPECT_EQ(action(id), "quarantined");
  EXPECT_EQ(listed(), 1u);
  EXPECT_TRUE(state_.scan.lock_anyway()->quarantined_ids.contains(id));
  EXPECT_EQ(store_->get_app_stats()->threats_blocked, 1u);
  EXPECT_EQ(decide(id), kNotCurrent);

  // The restore has to make the folder again, and a later restore finds no copy left to bring
  // back.
  fs::remove_all(people_ / "a");
  ASSERT_TRUE(quarantine::restore_item(id, *store_, vault_).ok());
  EXPECT_EQ(read(found.file), "bad");
  EXPECT_EQ(files::facts(found.file)->mode, before.mode);
  EXPECT_EQ(files::facts(found.file)->modified, before.modified);
  EXPECT_TRUE(store_->is_trusted(found.sha256));
  EXPECT_FALSE(vault_.take_restored(found.file)) << "another file may get its name";
  EXPECT_EQ(action(id), "restored");
  EXPECT_EQ(listed(), 0u);
  EXPECT_EQ(failure(quarantine::restore_item(id, *store_, vault_)),
            "The quarantined copy of this file is missing, so nothing was restored.");
}

TEST_F(Quarantine, AFolderThatDoesNotAnswerKeepsNoOtherFileWaiting) {
  const types::Detection taken = find("remote/taken.com", "bad"), there = find("remote/there.com", "worse"),
                         other = find("other.com", "bad");
  for (const auto& found : {taken, there, other}) report(found);
  ASSERT_TRUE(quarantine::quarantine_reported(taken.threat.id, state_, *store_, vault_).ok());
  // Runs apart so that the mount stays out of the other tests. Each number names the step that
  // failed, with 2 for a refused mount, and the alarm ends a process that hangs.
  const int failed = apart([&] {
    if (mount_silent_computer(people_ / "remote") < 0) return 2;
    ::alarm(20);
    platform::lose_patience();
    std::this_thread::sleep_for(std::chrono::seconds(2));  // an earlier test may have had the mounts listed
    constexpr const char* kSilent = "Its folder does not answer.";
    if (decide(there.threat.id) != kSilent) return 3;
    if (failure(quarantine::restore_item(taken.threat.id, *store_, vault_)) != kSilent) return 4;
    return decide(other.threat.id) == "it succeeded" ? 0 : 5;
  });
  if (failed == 2) GTEST_SKIP() << "no such mounts here";
  EXPECT_EQ(failed, 0);
}

TEST_F(Quarantine, RefusesWhatIsNotTheFoundFileAndChangesNothing) {
  const types::Detection changed = find("changed", "bad");
  const types::Detection gone = find("gone", "bad");
  const types::Detection link = find("link", "bad");
  // Has the id and hash of a real report but points at a system program; the next one gets there
  // through a linked folder, which must not hide it.
  const types::Detection system = {changed.threat, changed.sha256, "/usr/bin/env"};
  types::Detection linked_system = find("linked", "bad");
  linked_system.file = people_ / "programs/env";
  fs::create_directory_symlink("/usr/bin", people_ / "programs");
  for (const auto& found : {changed, gone, link, linked_system}) report(found);
  files::replace(changed.file, "good").value();
  fs::remove(gone.file);
  fs::remove(link.file);
  fs::create_symlink(changed.file, link.file);

  EXPECT_EQ(decide(changed.threat.id),
            "The file has changed since it was scanned. Scan it again before quarantining it.");
  // A changed file closes its report at the first decision, since the finding speaks of content
  // that is gone. The other refusals leave theirs open, so the second round gets the same answers.
  EXPECT_EQ(decide(changed.threat.id), kNotCurrent);
  for (int round = 0; round < 2; ++round) {  // each stays open to a decision
    EXPECT_EQ(decide(gone.threat.id), "The file is no longer there.");
    EXPECT_EQ(decide(link.threat.id), "Only an ordinary file can be quarantined.");
    EXPECT_EQ(decide(linked_system.threat.id), "System files are never quarantined.");
  }
  types::Detection again = changed;
  again.threat.id = "again";
  EXPECT_FALSE(quarantine::quarantine_threat(again, "realtime", *store_, vault_));
  EXPECT_FALSE(quarantine::quarantine_threat(changed, "scan:recheck", *store_, vault_));
  EXPECT_FALSE(quarantine::quarantine_threat(system, "realtime", *store_, vault_));
  EXPECT_EQ(action("again"), "none");
  EXPECT_EQ(read(changed.file), "good");
  EXPECT_EQ(action(changed.threat.id), "reported");
  EXPECT_EQ(listed(), 0u);
  EXPECT_THAT(state_.scan.lock_anyway()->quarantined_ids, IsEmpty());
}

TEST_F(Quarantine, AReportThatFollowedItsFileIsNotTakenForANewOneInItsPlace) {
  types::Detection found = find("first", "bad");
  const std::string id = report(found);
  store_->renew_report(id, found).value();
  fs::rename(found.file, people_ / "renamed");
  found.threat.path = people_ / "renamed";
  // The report moves along with its content to the new path. The decision was offered for the old
  // path, where an equal file now lies, so it is refused rather than carried out on either.
  store_->follow_content(found);
  find("first", "bad");
  EXPECT_EQ(decide(id), kNotCurrent);
  EXPECT_EQ(store_->find_detection(id).value()->path, found.threat.path);
  EXPECT_EQ(action(id), "reported");
}

TEST_F(Quarantine, AFileThatTwoFindersTakeAtOnceIsOneFinding) {
  const types::Detection scan = find("a.com", "bad", true);
  const types::Detection monitor = find("a.com", "bad", true);
  EXPECT_TRUE(quarantine::quarantine_threat(scan, "scan:quick", *store_, vault_));
  // Answers true because the file is in quarantine, though this call found nothing left to take;
  // its own id therefore gets no record.
  EXPECT_TRUE(quarantine::quarantine_threat(monitor, "realtime", *store_, vault_));
  EXPECT_EQ(listed(), 1u);
  EXPECT_EQ(action(monitor.threat.id), "none");
  EXPECT_EQ(store_->findings()->front().state, db::FindingState::Quarantined);
}

TEST_F(Quarantine, AReportOutlivesAScanThatCouldNotTakeTheFile) {
  const types::Detection found = find("a.com", "bad", true);
  const std::string id = report(found);
  files::replace(found.file, "changed since").value();
  // A failed taking must not close the report that was there before it, nor make one where there
  // was none.
  EXPECT_FALSE(quarantine::quarantine_threat(found, "scan:full", *store_, vault_));
  EXPECT_EQ(action(id), "reported");
  const types::Detection unknown = find("b.com", "bad", true);
  files::replace(unknown.file, "changed since").value();
  EXPECT_FALSE(quarantine::quarantine_threat(unknown, "scan:full", *store_, vault_));
  EXPECT_EQ(action(unknown.threat.id), "none");
}

TEST_F(Quarantine, AReportFromMeanwhileDoesNotHideWhereTheFileIs) {
  const types::ThreatInfo taken = find("a", "bad").threat, reported = find("a", "bad").threat;
  // Plays a taking in its single notes so that the reports fall between the start and
  // finish_quarantine(), which must still have the last word.
  store_->insert_quarantine_item({.id = taken.id, .original_path = taken.path}).value();
  store_->insert_threat(taken, "scan:quick", "quarantined").value();
  for (const types::ThreatInfo& threat : {taken, reported})
    store_->insert_threat(threat, "realtime", "reported").value();
  store_->finish_quarantine(taken.id, times::rfc3339(times::now())).value();
  EXPECT_EQ(store_->findings()->front().state, db::FindingState::Quarantined);
}

TEST_F(Quarantine, ALateReportOfATakenFileDoesNotHideWhereItIs) {
  const types::Detection taken = find("a", "bad");
  const types::ThreatInfo late = find("a", "bad").threat;
  const auto state_after_report_of = [&](const types::ThreatInfo& threat) {
    store_->insert_threat(threat, "realtime", "reported").value();
    return store_->findings()->front().state;
  };
  ASSERT_TRUE(quarantine::quarantine_threat(taken, "scan:quick", *store_, vault_));
  EXPECT_EQ(state_after_report_of(late), db::FindingState::Quarantined);

  // Another file in the same place is a finding of its own, there or gone.
  const types::ThreatInfo newer = find("a", "newer").threat;
  // With another file at the path, the late report is no longer explained by the taken one and
  // needs action; once nothing is there, the new report is of a file that is gone.
  EXPECT_EQ(state_after_report_of(late), db::FindingState::NeedsAction);
  fs::remove(taken.file);
  EXPECT_EQ(state_after_report_of(newer), db::FindingState::Gone);
}

TEST_F(Quarantine, AReportFromBeforeTheFileLeftIsLateHoweverLateThatIsNoted) {
  for (const bool is_wanted_back : {false, true}) {
    const types::Detection found = find("a", "bad", true);
    types::ThreatInfo late = found.threat;
    late.id = "late";
    refuse("UPDATE ON quarantine_items");
    // The report is dated while the taking runs, before the file has left, but the store can't
    // note the end until later. The time it was really taken has to count, not the time of the
    // note.
    file_steps::interrupt(0, [&] { late.detected_at = times::rfc3339(times::now()); });
    EXPECT_TRUE(quarantine::quarantine_threat(found, "realtime", *store_, vault_));
    accept();
    file_steps::fill_disk(is_wanted_back);
    // The full disk makes this restore fail, so on this way it is the failed restore and not the
    // settling that leaves the item quarantined.
    if (is_wanted_back) EXPECT_FALSE(quarantine::restore_item(found.threat.id, *store_, vault_).ok());
    else quarantine::settle_under_way(*store_, vault_).value();
    file_steps::fill_disk(false);
    store_->insert_threat(late, "scan:quick", "reported").value();
    EXPECT_EQ(store_->findings()->front().state, db::FindingState::Quarantined) << is_wanted_back;
  }
}

TEST_F(Quarantine, AFileThatIsRenamedMeanwhileWasNotTaken) {
  ASSERT_TRUE(quarantine::quarantine_threat(find("a.com", "older"), "realtime", *store_, vault_));
  bool was_renamed = true;
  for (int step = 0; was_renamed; ++step) {
    const types::Detection found = find("a.com", "bad");
    was_renamed = false;
    file_steps::interrupt(step, [&] {
      was_renamed = true;
      // At late steps the file has left its name already, and then there is nothing to rename.
      if (fs::exists(found.file)) fs::rename(found.file, people_ / "other name");
    });
    const bool is_taken = quarantine::quarantine_threat(found, "realtime", *store_, vault_);
    // True has to mean that the vault has a copy under this very id; the older file from the same
    // path is there too and must not count.
    EXPECT_EQ(is_taken, vault_.has_file(found.threat.id)) << step;
  }
  file_steps::interrupt(-1, {});
}

TEST_F(Quarantine, AFileThatCameBackIsNotTakenForAnOlderLookAtIt) {
  const types::Detection scan = find("a.com", "bad", true), monitor = find("a.com", "bad", true);
  ASSERT_TRUE(quarantine::quarantine_threat(scan, "scan:quick", *store_, vault_));
  ASSERT_TRUE(quarantine::restore_item(scan.threat.id, *store_, vault_).ok());
  // The file came back by the person's choice, which a finder may not undo with a look from before
  // it. A decision of the person passes all the same.
  EXPECT_FALSE(quarantine::quarantine_threat(monitor, "realtime", *store_, vault_));
  EXPECT_EQ(read(monitor.file), "bad");
  EXPECT_EQ(action(monitor.threat.id), "none");
  EXPECT_EQ(decide(report(monitor)), "it succeeded") << "the person may want it";
}

TEST_F(Quarantine, AFileComesBackToItsOwnNameAlsoWhileItIsTaken) {
  int restores = 0;
  bool is_over = false;
  for (int step = 0; !is_over; ++step) {
    const types::Detection found = find("a.com", std::to_string(step), true);
    std::future<Result<>> restored;
    is_over = true;
    file_steps::interrupt(step, [&] {
      is_over = false;
      // Before a copy exists there is nothing to restore, so these early steps start none.
      if (!vault_.has_file(found.threat.id)) return;
      restored = std::async(std::launch::async, [&, id = found.threat.id] {
        return quarantine::restore_item(id, *store_, vault_);
      });
      // The wait has an end because the restore can't finish until the taking does, and the taking
      // stands still in this callback; waiting for the result here would block both.
      restored.wait_for(std::chrono::milliseconds(100));  // it has to wait for the taking
    });
    EXPECT_TRUE(quarantine::quarantine_threat(found, "realtime", *store_, vault_));
    if (!restored.valid()) continue;
    ++restores;
    EXPECT_EQ(failure(restored.get()), "it succeeded");
    EXPECT_EQ(read(found.file), std::to_string(step));
    EXPECT_EQ(action(found.threat.id), "restored");
  }
  file_steps::interrupt(-1, {});
  // More than one step has to fall between the copy and the end of the taking, or the race was
  // hardly tried.
  EXPECT_GT(restores, 1);
}

TEST_F(Quarantine, ARestoredFileLeavesWhatStandsInItsPlace) {
  const types::Detection found = find("a.txt", "bad");
  ASSERT_TRUE(quarantine::quarantine_threat(found, "realtime", *store_, vault_));
  files::replace(found.file, "newer").value();
  files::replace(people_ / "a (restored).txt", "older").value();
  ASSERT_TRUE(quarantine::restore_item(found.threat.id, *store_, vault_).ok());
  EXPECT_EQ(read(found.file), "newer");
  EXPECT_EQ(read(people_ / "a (restored).txt"), "older");
  // Both "a.txt" and "a (restored).txt" are in use, so the number 2 gives the first free name and
  // nothing is overwritten.
  EXPECT_EQ(read(people_ / "a (restored 2).txt"), "bad");
}

TEST_F(Quarantine, AFileWithALongNameComesBackBesideAnother) {
  std::string umlauts = "a";
  // One letter, 122 umlauts of two bytes each and ".txt" make 249 bytes. A " (restored)" of 11
  // more would pass the usual limit of 255, so the name has to be cut, and a cut inside an umlaut
  // would leave invalid UTF-8.
  for (int i = 0; i < 122; ++i) umlauts += "\u00e4";
  for (const std::string& name : {"a." + std::string(250, 'x'), umlauts + ".txt"}) {
    types::Detection found = find("a", name);
    fs::rename(found.file, people_ / name);
    found.threat.path = found.file = people_ / name;
    ASSERT_TRUE(quarantine::quarantine_threat(found, "realtime", *store_, vault_));
    std::ofstream(found.file) << "newer";
    EXPECT_EQ(failure(quarantine::restore_item(found.threat.id, *store_, vault_)), "it succeeded");
    EXPECT_EQ(read(found.file), "newer");
  }
  for (const auto& entry : fs::directory_iterator(people_))
    EXPECT_TRUE(text::is_valid_utf8(entry.path().native())) << entry.path();
}

TEST_F(Quarantine, EachOfTwoRestoredFilesWithTheSameContentStaysTrusted) {
  const types::Detection files[] = {find("one", "bad"), find("other", "bad")};
  for (const auto& found : files)
    ASSERT_TRUE(quarantine::quarantine_threat(found, "realtime", *store_, vault_));
  for (const auto& found : files) quarantine::restore_item(found.threat.id, *store_, vault_).value();
  const auto exclusions = store_->list_exclusions().value();
  ASSERT_THAT(exclusions, SizeIs(2));
  // Each restore adds an exclusion of its own for the same hash, so removing one must leave the
  // other in force.
  store_->remove_exclusion(exclusions[0].id).value();
  EXPECT_TRUE(store_->is_trusted(files[0].sha256));
}

TEST_F(Quarantine, AFileComesBackToADiskThatRefusesItsMode) {
  const types::Detection found = find("a", "bad");
  ASSERT_TRUE(quarantine::quarantine_threat(found, "realtime", *store_, vault_));
  // The mode is worth less than the file: a refused mode must not keep the content from coming
  // back.
  file_steps::refuse_modes(true);
  const Result<> restored = quarantine::restore_item(found.threat.id, *store_, vault_);
  file_steps::refuse_modes(false);
  EXPECT_TRUE(restored.ok()) << restored.error().message;
  EXPECT_EQ(read(found.file), "bad");
}

TEST_F(Quarantine, AFailedRestoreTakesItsNotesBack) {
  const types::Detection found = find("a/b", "bad");
  ASSERT_TRUE(quarantine::quarantine_threat(found, "realtime", *store_, vault_));
  fs::remove_all(people_ / "a");
  // A plain file where the folder belongs keeps even root from making it.
  files::replace(people_ / "a", "no folder").value();
  EXPECT_EQ(failure(quarantine::restore_item(found.threat.id, *store_, vault_)),
            "Failed to create restore dir: Not a directory (os error 20)");
  fs::remove(people_ / "a");

  // The folder goes away right before the restored file gets its name.
  bool interrupted = false;
  for (int step = 0; !interrupted; ++step) {
    file_steps::interrupt(step, [&] {
      // Waits for the moment when the store already says restored but the file has no name yet.
      // Removing the folder then makes the last step fail, after the notes were written, so they
      // have to be taken back.
      interrupted = fs::exists(people_ / "a") && action(found.threat.id) == "restored";
      if (interrupted) fs::remove_all(people_ / "a");
    });
    const auto restored = quarantine::restore_item(found.threat.id, *store_, vault_);
    ASSERT_EQ(restored.ok(), !interrupted);
    if (interrupted) break;
    // The interruption came too soon and the file was restored, so its trust is removed before the
    // next taking.
    for (const auto& trusted : store_->list_exclusions().value())
      store_->remove_exclusion(trusted.id).value();
    ASSERT_TRUE(quarantine::quarantine_threat(found, "realtime", *store_, vault_));
  }
  EXPECT_FALSE(store_->is_trusted(found.sha256));
  EXPECT_FALSE(vault_.take_restored(found.file));
  EXPECT_EQ(action(found.threat.id), "quarantined");
  EXPECT_EQ(listed(), 1u);
  EXPECT_TRUE(quarantine::restore_item(found.threat.id, *store_, vault_).ok());
  EXPECT_EQ(read(found.file), "bad");
}

TEST_F(Quarantine, AScanThatMeetsAFileOnItsWayBackFindsItTrusted) {
  const types::Detection found = find("a", "bad");
  bool is_back = false;
  for (int step = 0; !is_back; ++step) {
    ASSERT_TRUE(quarantine::quarantine_threat(found, "realtime", *store_, vault_));
    file_steps::interrupt(step, [&] {
      is_back = fs::exists(found.file);
      for (const auto& entry : fs::directory_iterator(people_)) {
        // Looks at whatever lies in the folder under any name: content "bad" that can be read must
        // be trusted already, so the trust has to be noted before the file is written out.
        EXPECT_TRUE(read(entry.path()) != "bad" || store_->is_trusted(found.sha256)) << entry.path();
      }
    });
    ASSERT_TRUE(quarantine::restore_item(found.threat.id, *store_, vault_).ok());
    for (const auto& trusted : store_->list_exclusions().value())
      store_->remove_exclusion(trusted.id).value();
  }
}

/// Dies at every step of `work` in turn, and looks at what the next start makes of it.
TEST_F(Quarantine, WheneverTheProgramDiesTheListIsTrueAtTheNextStart) {
  const auto settle = [&] {
    const auto store = db::Database::open(data_).value();
    quarantine::QuarantineVault vault(data_);
    quarantine::settle_last_run(*store, vault).value();
  };
  // Closed for the killed run and for settle(), which open the database themselves as a new
  // process would.
  store_.reset();
  bool killed = true;
  for (int step = 0; killed; ++step) {
    const types::Detection found = find("a" + std::to_string(step), "bad");
    killed = file_steps::killed_at(step, [&] {
      quarantine::QuarantineVault vault(data_);
      const auto store = db::Database::open(data_).value();
      quarantine::quarantine_threat(found, "realtime", *store, vault);
    });
    settle();
    store_ = db::Database::open(data_).value();
    const bool is_in_place = read(found.file) == "bad";
    // The place on disk decides, and vault, action and list have to follow: in place means no
    // copy, not quarantined and none listed; otherwise the reverse of each.
    ASSERT_EQ(is_in_place, !vault_.has_file(found.threat.id)) << step;
    ASSERT_EQ(is_in_place, action(found.threat.id) != "quarantined") << step;
    ASSERT_EQ(listed(), is_in_place ? 0u : 1u) << step;
    if (!is_in_place) quarantine::delete_item(found.threat.id, *store_, vault_).value();
    store_.reset();
  }
  killed = true;
  for (int step = 0; killed; ++step) {
    // Content differs per step because a restored hash stays trusted, and a trusted file of the
    // next round might not be taken.
    const types::Detection found = find("b" + std::to_string(step), "bad " + std::to_string(step));
    store_ = db::Database::open(data_).value();
    ASSERT_TRUE(quarantine::quarantine_threat(found, "realtime", *store_, vault_));
    store_.reset();
    killed = file_steps::killed_at(step, [&] {
      quarantine::QuarantineVault vault(data_);
      const auto store = db::Database::open(data_).value();
      quarantine::restore_item(found.threat.id, *store, vault).value();
    });
    settle();
    store_ = db::Database::open(data_).value();
    const bool is_in_place = read(found.file) == "bad " + std::to_string(step);
    ASSERT_EQ(is_in_place, !vault_.has_file(found.threat.id)) << step;
    ASSERT_EQ(is_in_place, store_->is_trusted(found.sha256)) << step;
    ASSERT_EQ(action(found.threat.id), is_in_place ? "restored" : "quarantined") << step;
    ASSERT_EQ(listed(), is_in_place ? 0u : 1u) << step;
    for (const auto& entry : fs::directory_iterator(people_)) {
      // A kill before the restored file has its final name can leave one with this ending, which
      // the settling has to clear away.
      ASSERT_NE(entry.path().extension(), ".restoring") << step;
    }
    if (!is_in_place) quarantine::delete_item(found.threat.id, *store_, vault_).value();
    store_.reset();
  }
}

TEST_F(Quarantine, ThreatsAreMarkedSafeOneByOneOrWithTheirFolder) {
  const std::string safe = report(find("safe/a", "1"));
  const std::string malware = report(find("safe/b", "2", true));
  const std::string one = report(find("tools/c", "3"));
  const std::string other = report(find("tools/more/d", "4"));
  // Begins with the same letters as "tools" but lies outside it, so excluding that folder must not
  // clear it.
  const std::string elsewhere = report(find("tools2/e", "5"));

  const auto trusted = reported_threats::trust(safe, state_, *store_);
  ASSERT_TRUE(trusted.ok());
  EXPECT_EQ(trusted->sha256, hasher::sha256_bytes("1"));
  EXPECT_EQ(action(safe), "allowed");
  EXPECT_EQ(failure(reported_threats::trust(safe, state_, *store_)), kNotCurrent);
  // The refusal leaves the report open, so a second try gets the same answer and not that of an
  // outdated one.
  for (int round = 0; round < 2; ++round) {
    EXPECT_THAT(failure(reported_threats::trust(malware, state_, *store_)), testing::HasSubstr("malware"));
  }

  const auto excluded = reported_threats::exclude_folder(one, state_, *store_);
  ASSERT_TRUE(excluded.ok());
  EXPECT_EQ(excluded->exclusion.path, people_ / "tools");
  EXPECT_THAT(excluded->cleared, ElementsAre(one, other));
  EXPECT_EQ(action(other), "allowed");
  // Five were reported, one was trusted and two went with the folder, which leaves the malware and
  // the one in tools2.
  EXPECT_THAT(state_.scan.lock_anyway()->reviewable_ids, SizeIs(2));
  EXPECT_EQ(action(elsewhere), "reported");
}

TEST_F(Quarantine, NothingIsMarkedSafeThatHasChangedSinceItWasFound) {
  types::Detection found = find("script", "old");
  // Dated an hour back, so the replaced file is clearly newer than its finding.
  found.threat.detected_at = times::rfc3339(times::now() - std::chrono::hours(1));
  const std::string id = report(found);
  files::replace(found.file, "new").value();
  EXPECT_THAT(failure(reported_threats::trust(id, state_, *store_)), testing::HasSubstr("has changed since"));
  EXPECT_FALSE(store_->is_trusted(found.sha256));
  EXPECT_EQ(failure(reported_threats::trust(id, state_, *store_)), kNotCurrent);
  EXPECT_THAT(store_->unresolved_findings().value(), SizeIs(1)) << "it waits for a new look at it";

  const std::string gone = report(find("gone", "bad"));
  fs::remove(people_ / "gone");
  for (int round = 0; round < 2; ++round)
    EXPECT_EQ(failure(reported_threats::trust(gone, state_, *store_)), "The file is no longer there.");
}

TEST_F(Quarantine, WhatTheStoreLostIsListedAgain) {
  const types::Detection lost = find("a\xff.com", "bad"), in_place = find("b.com", "worse");
  for (const auto& found : {lost, in_place})
    ASSERT_TRUE(quarantine::quarantine_threat(found, "realtime", *store_, vault_));
  // With the same content back in its place, the vault copy is one too many and is dropped; the
  // other file exists nowhere else and is listed again.
  files::replace(in_place.file, "worse").value();
  const auto before = store_->get_quarantine_items().value().back();
  store_.reset();
  // The write-ahead log belongs to the database and must go with it, so that the new store starts
  // empty.
  for (const char* name : {"quelvane.db", "quelvane.db-wal"}) fs::remove(data_ / name);

  store_ = db::Database::open(data_).value();
  quarantine::settle_last_run(*store_, vault_).value();
  const auto items = store_->get_quarantine_items().value();
  ASSERT_THAT(items, SizeIs(1));
  EXPECT_EQ(items[0].id, before.id);
  EXPECT_EQ(items[0].original_path, before.original_path);
  EXPECT_EQ(items[0].threat_name, "Test");
  EXPECT_EQ(items[0].severity, "high");
  EXPECT_EQ(items[0].size, 3u);
  EXPECT_EQ(store_->findings()->front().state, db::FindingState::Quarantined);
  EXPECT_FALSE(vault_.has_file(in_place.threat.id)) << "one copy is enough";
  EXPECT_EQ(failure(quarantine::restore_item(lost.threat.id, *store_, vault_)), "it succeeded");
  EXPECT_EQ(read(lost.file), "bad");
}

TEST_F(Quarantine, TheListSaysWhatTheVaultSays) {
  std::vector<std::string> before;
  for (const char* name : {"a.com", "b.com", "c.com"}) {
    before.push_back(people_ / name);
    ASSERT_TRUE(quarantine::quarantine_threat(find(name, "bad"), "realtime", *store_, vault_));
  }
  // Spoils the three rows in three ways, a wrong path, a wrong id and a missing row, and each has
  // to be put right from the vault's own notes.
  db::Sqlite::open(data_ / "quelvane.db", std::chrono::seconds(1))
      ->run(
          "UPDATE quarantine_items SET original_path = 'x' WHERE file_name = 'a.com';"
          "UPDATE quarantine_items SET id = 'x' WHERE file_name = 'b.com';"
          "DELETE FROM quarantine_items WHERE file_name = 'c.com'")
      .value();
  quarantine::settle_last_run(*store_, vault_).value();
  std::vector<std::string> listed;
  for (const auto& item : store_->get_quarantine_items().value()) {
    listed.push_back(item.original_path);
    EXPECT_TRUE(vault_.has_file(item.id));
  }
  EXPECT_THAT(listed, testing::UnorderedElementsAreArray(before));
}

}  // namespace

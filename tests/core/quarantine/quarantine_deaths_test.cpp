/*
 * Kills the program at chosen file steps while it takes in, restores or deletes files, then starts
 * over and compares the disk with the store. One test makes random choices over many rounds and
 * keeps its own record of each file, against which it checks vault, folders and list. The other
 * two use mounts to let a drive vanish between the death and the next start, or before a restore.
 * Store and vault are opened anew for each action, so what carries over from one to the next is
 * what reached the disk.
 */
#include <fmt/format.h>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <random>
#include <sys/mount.h>

#include "apart.h"
#include "base/hasher.h"
#include "db/threat_log.h"
#include "engine/scan_file.h"
#include "file_steps.h"
#include "number_from.h"
#include "private_folder.h"
#include "quarantine/quarantine.h"

namespace {

namespace fs = std::filesystem;

/// A person's files, which go into quarantine, come back and are deleted, while the program dies again and
/// again.
class QuarantineDeaths : public testing::Test {
 protected:
  // What the test itself remembers of a file, to compare with what the program did to it. The
  // facts are taken before quarantine, so that a lookalike can copy mode and time after the file
  // is gone.
  struct Known {
    types::Detection found;
    std::string content;
    files::Facts facts;
    /// Somebody put the same content in its place.
    bool has_twin = false;
  };

  // Gives 0 to below - 1, so below must be at least 1.
  int random(int below) { return std::uniform_int_distribution(0, below - 1)(random_); }

  // Mode and time are set last, since writing the content would change the time again.
  void write(const fs::path& path, std::string_view content, const files::Facts* like = nullptr) {
    std::ofstream(path) << content;
    if (like == nullptr) return;
    const OpenFile file = files::open_regular(path).value();
    files::set_mode(file, like->mode).value();
    files::set_modified(file, like->modified).value();
  }

  Known make_file(int round) {
    // Some of these names are not valid UTF-8. The last has 254 bytes, one below the usual limit
    // of 255, which leaves no room to append an ending.
    const std::string odd[] = {"M\xFCller.bat",
                               "\xFF",
                               "a\nb \".com",
                               "a (restored).txt",
                               ".hidden",
                               "a",
                               std::string(250, 'x') + ".txt"};
    fs::path path;
    // Draws until a free place turns up. The number of folders grows with the rounds, from 3 at
    // the start to 7 at round 40, so that places do not run out as files pile up.
    do path = people_ / fmt::format("f\xFC{}", random(3 + round / 10)) / odd[random(std::size(odd))];
    while (fs::exists(path));
    fs::create_directories(path.parent_path());
    // The round number makes each content unique, so a content alone tells which file it is. Sizes
    // are 8, 100,008 or 200,008 bytes, well within the 1 MiB that the readers below accept.
    const std::string content = fmt::format("{:08}", round) + std::string(random(3) * 100'000, 'x');
    write(path, content);
    fs::permissions(path, fs::perms(random(2) == 0 ? 0640 : 0444));
    return {{engine::new_threat(path, "Test", "high", "Malware", types::Verdict::Malicious),
             hasher::sha256_bytes(content), path},
            content,
            *files::facts(path)};
  }

  /// One with the same size, time and mode, and sometimes with the same content.
  void put_lookalike(Known& file) {
    if (fs::exists(file.found.file) || random(2) == 0) return;
    file.has_twin = random(3) == 0;
    std::string content = file.content;
    // Real contents begin with a digit, so a leading L keeps the size and yet can never equal one
    // of them. Such a lookalike belongs to the person and has to survive everything that follows.
    if (!file.has_twin) content.front() = 'L';
    write(file.found.file, content, &file.facts);
    if (!file.has_twin) lookalikes_.push_back(content);
  }

  // Does what the next start of the program does, with a store and a vault opened afresh.
  Result<> settle() {
    const auto store = db::Database::open(data_).value();
    quarantine::QuarantineVault vault(data_);
    return quarantine::settle_last_run(*store, vault);
  }

  std::string action(const std::string& id) {
    const auto row = db::Database::open(data_).value()->find_detection(id).value();
    return row ? row->action : "none";
  }

  // Collects the contents of all regular files, duplicates included. A name ending in .restoring
  // would be a half-restored file left behind, which is a failure by itself.
  std::multiset<std::string> contents_in_places() {
    std::multiset<std::string> contents;
    for (const auto& entry : fs::recursive_directory_iterator(people_)) {
      EXPECT_NE(entry.path().extension(), ".restoring");
      if (entry.is_regular_file()) contents.insert(files::read(entry.path(), 1 << 20).value());
    }
    return contents;
  }

  // Opens the item into a scratch file outside both folders and gives its content, or "none" if
  // the vault cannot open it. The scratch file of the call before is removed first.
  std::string content_in_vault(const std::string& id) {
    const fs::path target = folder_.path() / "opened";
    fs::remove(target);
    quarantine::QuarantineVault vault(data_);
    if (!vault.open_item(id, *files::create_new(target)).ok()) return "none";
    return files::read(target, 1 << 20).value();
  }

  std::set<std::string> ids_in_vault() {
    std::set<std::string> ids;
    // Before the first file is taken in there may be no vault folder. With an error code the
    // iterator is then simply empty instead of throwing.
    std::error_code none;
    for (const auto& entry : fs::directory_iterator(data_ / "quarantine_vault", none)) {
      EXPECT_NE(entry.path().extension(), ".new");
      ids.insert(entry.path().stem());
    }
    return ids;
  }

  PrivateFolder folder_;
  const fs::path people_ = folder_.path() / "people";
  const fs::path data_ = folder_.path() / "data";
  std::mt19937 random_;
  std::map<std::string, Known> files_;
  std::vector<std::string> lookalikes_;
};

/// By hand it runs longer, and otherwise: ROUNDS=2000 SEED=7
TEST_F(QuarantineDeaths, EveryFileIsWholeAndTheListIsTrueAtTheNextStart) {
  const int seed = number_from("SEED", 1);
  // The same seed repeats the same choices, so a failure can be replayed with the seed that the
  // trace shows.
  random_.seed(static_cast<unsigned>(seed));
  for (int round = 0; round < number_from("ROUNDS", 50); ++round) {
    const auto held = ids_in_vault();
    // With nothing in the vault there is nothing to restore or delete, so a file is taken in.
    const int what = held.empty() ? 0 : random(3);  // take in, restore or delete
    std::string id;
    if (what == 0) {
      Known file = make_file(round);
      id = file.found.threat.id;
      files_.emplace(id, std::move(file));
    } else {
      id = *std::next(held.begin(), random(static_cast<int>(held.size())));
    }
    SCOPED_TRACE(fmt::format("seed {}, round {}, {} {}", seed, round, what, id));
    Known& file = files_.at(id);
    file_steps::killed_at(random(45), [&] {
      quarantine::QuarantineVault vault(data_);
      const auto store = db::Database::open(data_).value();
      if (what == 0) quarantine::quarantine_threat(file.found, "realtime", *store, vault);
      if (what == 1) quarantine::restore_item(id, *store, vault).ignore();
      if (what == 2) quarantine::delete_item(id, *store, vault).ignore();
    });
    // Between the death and the next start somebody may put another file in the place that became
    // free. Settling must not mistake it for the one it is looking for.
    put_lookalike(file);
    // Half the time the repair is killed as well, so it has to be repeatable from wherever it
    // stopped. The run after it must succeed.
    if (random(2) == 0) file_steps::killed_at(random(30), [&] { settle().value(); });
    settle().value();

    const auto store = db::Database::open(data_).value();
    std::set<std::string> listed;
    for (const auto& item : store->get_quarantine_items().value()) listed.insert(item.id);
    ASSERT_EQ(listed, ids_in_vault());
    const auto in_places = contents_in_places();
    for (const std::string& lookalike : lookalikes_) ASSERT_TRUE(in_places.contains(lookalike));
    for (const auto& [known_id, known] : files_) {
      const bool is_held = listed.contains(known_id);
      const bool may_be_deleted = what == 2 && known_id == id;
      ASSERT_TRUE(!is_held || content_in_vault(known_id) == known.content) << known_id;
      // A file is either in the vault or in its folder, never in both and never in neither. Two
      // cases are let off: a twin, whose equal content hides the difference, and the file that
      // this round was deleting, which may rightly be gone from both.
      ASSERT_TRUE(known.has_twin || is_held != in_places.contains(known.content) || may_be_deleted)
          << known_id;
    }
    const bool is_held = listed.contains(id);
    const bool came_back = !is_held && what == 1;
    // What the log may say follows from where the file is. A restored file is "restored"; one
    // still held, or deleted from the vault, is "quarantined"; one whose taking did not get
    // through is "reported", or "none" if the death came before the entry.
    const std::set<std::string> true_ones = came_back ? std::set<std::string>{"restored"}
                                            : is_held || what == 2
                                                ? std::set<std::string>{"quarantined"}
                                                : std::set<std::string>{"reported", "none"};
    const auto row = store->find_detection(id).value();
    ASSERT_TRUE(true_ones.contains(row ? row->action : "none")) << id;
    ASSERT_TRUE(!came_back || store->is_trusted(file.found.sha256));
    // A deleted file is forgotten, or the next rounds would demand to find it somewhere.
    if (!is_held && what == 2) files_.erase(id);
  }
}

TEST_F(QuarantineDeaths, NothingFalseIsToldOfADiskThatIsAwayAtTheNextStart) {
  const fs::path disk = folder_.path() / "disk", stick = people_ / "stick";
  fs::create_directories(disk);
  fs::create_directories(stick);
  // The disk's own folder stays reachable while the stick is pulled out, so the test can look at
  // what is on it even then. Under the mount lies an empty folder, as a pulled drive may leave
  // behind.
  const auto plug_in = [&] { return ::mount(disk.c_str(), stick.c_str(), nullptr, MS_BIND, nullptr) == 0; };
  const auto pull_out = [&] { return ::umount(stick.c_str()) == 0; };
  bool killed = true;
  // Goes through one death at the given step, then a start without the disk and one with it.
  // ASSERT macros need a function that returns nothing, so whether the death happened goes out
  // through killed.
  const auto check = [&](int step, bool comes_back) {
    ASSERT_TRUE(plug_in());
    const fs::path path = stick / "deeper/test.com";
    fs::create_directories(path.parent_path());
    const std::string content = fmt::format("{} {}", step, comes_back);
    write(path, content);
    const types::Detection found = {
        engine::new_threat(path, "Test", "high", "Malware", types::Verdict::Malicious),
        hasher::sha256_bytes(content), path};
    const std::string& id = found.threat.id;
    const auto take = [&] {
      quarantine::QuarantineVault vault(data_);
      quarantine::quarantine_threat(found, "usb", *db::Database::open(data_).value(), vault);
    };
    const auto restore = [&] {
      quarantine::QuarantineVault vault(data_);
      quarantine::restore_item(id, *db::Database::open(data_).value(), vault).ignore();
    };
    // For a restore the file is first taken in completely, and just the restore is cut short.
    if (comes_back) take();
    killed = file_steps::killed_at(step, comes_back ? std::function(restore) : take);

    ASSERT_TRUE(pull_out());
    settle().ignore();
    // With the disk away the log may not claim "quarantined" while something of the file is still
    // on that disk.
    EXPECT_TRUE(comes_back || fs::is_empty(disk / "deeper") || action(id) != "quarantined");
    EXPECT_TRUE(fs::is_empty(stick)) << "what comes back there is hidden later";

    ASSERT_TRUE(plug_in());
    // Without the disk settling was allowed to fail, but now that it is back it has to succeed and
    // leave the file in one place, with the log saying so.
    settle().value();
    const bool is_held = ids_in_vault().contains(id);
    EXPECT_NE(is_held, fs::exists(path));
    EXPECT_EQ(is_held, action(id) == "quarantined") << action(id);
    fs::remove_all(path.parent_path());
    ASSERT_TRUE(pull_out());
  };
  const int failed = apart([&] {
    if (::mount("none", disk.c_str(), "tmpfs", 0, nullptr) != 0) return 2;
    for (const bool comes_back : {false, true}) {
      killed = true;
      // Goes on until an action finishes before its step comes up, so each earlier step has had
      // its death. A failure stops it too, because a check that ended early may have left the
      // stick mounted.
      for (int step = 0; killed && !HasFailure(); ++step) {
        SCOPED_TRACE(fmt::format("{} {}", comes_back ? "restored" : "taken", step));
        check(step, comes_back);
      }
    }
    return HasFailure() ? 1 : 0;
  });
  if (failed == 2) GTEST_SKIP() << "no mounts here";
  EXPECT_EQ(failed, 0);
}

TEST_F(QuarantineDeaths, WhoeverRestoresToADriveThatIsAwayIsToldToConnectIt) {
  const fs::path stick = people_ / "stick", path = stick / "test.com";
  const int failed = apart([&] {
    fs::create_directories(stick);
    if (::mount("none", stick.c_str(), "tmpfs", 0, nullptr) != 0) return 2;
    write(path, "bad");
    const types::Detection found = {
        engine::new_threat(path, "Test", "high", "Malware", types::Verdict::Malicious),
        hasher::sha256_bytes("bad"), path};
    const auto store = db::Database::open(data_).value();
    quarantine::QuarantineVault vault(data_);
    EXPECT_TRUE(quarantine::quarantine_threat(found, "usb", *store, vault));
    ::umount(stick.c_str());
    const auto failure = [&] {
      const Result<> restored = quarantine::restore_item(found.threat.id, *store, vault);
      return restored.ok() ? "" : restored.error().message;
    };
    // The mount is gone but its empty folder is left. A file restored into it would lie hidden
    // beneath the drive once that is connected again, so the restore has to refuse.
    EXPECT_EQ(failure(),
              "Its drive or encrypted folder is not there now. Connect or open it, then restore the file. If "
              "it is lost for good, delete the empty folder " +
                  stick.string() + " first, or put any file into it.");
    EXPECT_TRUE(fs::is_empty(stick)) << "the drive would hide it";
    fs::remove(stick);
    // A plain file in the folder's place keeps the restore from making the folder, and the message
    // changes from an empty folder to a drive that is not connected.
    write(stick, "Only an administrator makes folders where drives are mounted.");
    EXPECT_EQ(failure(), "The drive that it was on is not connected. Connect it, then restore the file.");
    // With the name free, the restore can make the folder itself and succeeds; the two refusals
    // before it have cost nothing.
    fs::remove(stick);
    EXPECT_EQ(failure(), "");
    EXPECT_TRUE(fs::exists(path));
    return HasFailure() ? 1 : 0;
  });
  if (failed == 2) GTEST_SKIP() << "no mounts here";
  EXPECT_EQ(failed, 0);
}

}  // namespace

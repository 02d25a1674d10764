/*
 * Takes files out of folders that others change at the same moment and brings them back, checking
 * that a new file in the same place survives and that a link of another account reaches nothing
 * private. A test puts a file down, calls take() and restore(), and compares files_in() with what
 * the vault holds. Interference comes from a callback at a numbered file step or, in the last
 * test, from a second process. Checks that need a second account are skipped without root.
 */
#include <chrono>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "anothers_link.h"
#include "base/hasher.h"
#include "db/exclusions.h"
#include "db/quarantine_items.h"
#include "db/threat_log.h"
#include "engine/scan_file.h"
#include "file_steps.h"
#include "platform/held_folder.h"
#include "private_folder.h"
#include "quarantine/quarantine.h"

namespace {

using testing::ElementsAre, testing::IsEmpty;
namespace fs = std::filesystem;

// No account with this number has to exist, as lchown and setuid take bare numbers; it only has to
// differ from the one that runs the tests.
constexpr uid_t kAnother = 4321;

/// A folder in which others change files too, while some of them go into quarantine and come back.
class SharedFolder : public testing::Test {
 protected:
  types::Detection find(const fs::path& file, std::string_view content) {
    put_file(file, content);
    return found(file, content);
  }
  static types::Detection found(const fs::path& file, std::string_view content) {
    return {engine::new_threat(file, "Test", "high", "Malware", types::Verdict::Malicious),
            hasher::sha256_bytes(content), file};
  }
  bool take(const types::Detection& found) {
    return quarantine::quarantine_threat(found, "realtime", *store_, vault_);
  }
  /// Empty when it came back.
  std::string restore(const types::Detection& found) {
    const Result<> restored = quarantine::restore_item(found.threat.id, *store_, vault_);
    return restored.ok() ? "" : restored.error().message;
  }
  /// What the next start does.
  void settle() {
    quarantine::QuarantineVault vault(data_);
    quarantine::settle_last_run(*store_, vault).value();
  }
  /// Each file as "name: content", sorted.
  static std::vector<std::string> files_in(const fs::path& folder) {
    std::vector<std::string> files;
    for (const auto& entry : fs::directory_iterator(folder)) {
      files.push_back(entry.path().filename().string() + ": " +
                      files::read(entry.path(), 1000).value_or("unreadable"));
    }
    std::ranges::sort(files);
    return files;
  }
  /// False where the system refuses: only a true root can.
  static bool give_away(const fs::path& path) { return ::lchown(path.c_str(), kAnother, kAnother) == 0; }

  PrivateFolder folder_;
  const fs::path shared_ = folder_.path() / "shared", private_ = folder_.path() / "private";
  const fs::path data_ = folder_.path() / "data";
  // Opened after folder_ and data_ are set, and closed before folder_ goes, since members are
  // destroyed in reverse order.
  std::shared_ptr<db::Database> store_ = db::Database::open(data_).value();
  quarantine::QuarantineVault vault_{data_};
};

TEST_F(SharedFolder, ANewFileThatTakesTheNameStays) {
  bool is_replaced = true;
  // Goes one step further each round until the taking is over before the interruption comes, which
  // leaves is_replaced false.
  for (int step = 0; is_replaced; ++step) {
    const types::Detection found = find(shared_ / "a.txt", "bad");
    is_replaced = false;
    file_steps::interrupt(step, [&] {
      is_replaced = true;
      // A rename puts the new file under the name in one go, whether the found file still has that
      // name or has already left it.
      fs::rename(put_file(shared_ / "saved", "new"), found.file);
    });
    const bool is_taken = take(found);
    file_steps::interrupt(-1, {});
    ASSERT_EQ(is_taken, vault_.has_file(found.threat.id)) << step;
    if (is_replaced) ASSERT_THAT(files_in(shared_), ElementsAre("a.txt: new")) << step;
    else ASSERT_THAT(files_in(shared_), IsEmpty());
  }
}

TEST_F(SharedFolder, WhoeverMeetsAFileOnItsWayOutFindsNothing) {
  std::optional<types::Detection> met;
  for (int step = 0; !met && step < 100; ++step) {
    const types::Detection taken = find(shared_ / "a.exe", "bad");
    file_steps::interrupt(step, [&] {
      const fs::path file = fs::directory_iterator(shared_)->path();
      if (file == taken.file) return;
      EXPECT_EQ(file.extension(), ".exe");
      // The vault knows the name it gave the file on its way out, and answers yes to it once; the
      // same question further down gets a no.
      EXPECT_TRUE(vault_.take_restored(file));
      met = found(file, "bad");
    });
    ASSERT_TRUE(take(taken));
  }
  ASSERT_TRUE(met);
  EXPECT_FALSE(vault_.take_restored(met->file));  // another file could have this name next
  // The finding under the passing name counts as dealt with, though its file is gone, and a report
  // of it leaves no detection behind.
  EXPECT_TRUE(take(*met));
  store_->insert_threat(met->threat, "scan:quick", "reported").value();
  EXPECT_FALSE(store_->find_detection(met->threat.id).value());
}

TEST_F(SharedFolder, WhatAKillLeftBesideItsNameIsSettled) {
  struct Case {
    const char *beside, *in_place;
    std::vector<std::string> after;
  };
  // What lies beside the name goes if it equals the vault copy "bad" and is given back if it
  // differs: "new" returns as a.txt, or as "a (restored).txt" when "newer" already stands there.
  for (const auto& [beside, in_place, after] : std::vector<Case>{
           {"bad", nullptr, {}},
           {"bad", "new", {"a.txt: new"}},
           {"new", nullptr, {"a.txt: new"}},
           {"new", "newer", {"a (restored).txt: new", "a.txt: newer"}},
       }) {
    const types::Detection taken = find(shared_ / "a.txt", "bad");
    const std::string& id = taken.threat.id;
    store_->insert_quarantine_item({.id = id, .original_path = taken.threat.path}).value();
    (void)vault_.quarantine_file(taken.file, id).value();
    put_file(shared_ / db::name_while_taken(id, "a.txt"), beside);
    if (in_place != nullptr) put_file(taken.file, in_place);
    settle();
    EXPECT_EQ(files_in(shared_), after);
    EXPECT_TRUE(vault_.has_file(id));
    EXPECT_THAT(store_->quarantine_items_under_way("taking").value(), IsEmpty());
    fs::remove_all(shared_);
  }
}

TEST_F(SharedFolder, NothingComesBackWithMoreThanPlainRights) {
  const auto mode_after = [&](mode_t mode, bool is_anothers, bool is_of_an_older_edition) {
    const types::Detection found = find(shared_ / "a", std::to_string(mode));
    // The owner has to change first, because chown clears the set-user-id and set-group-id bits
    // that chmod then sets.
    EXPECT_TRUE(!is_anothers || give_away(found.file));
    EXPECT_EQ(::chmod(found.file.c_str(), mode), 0);
    EXPECT_TRUE(take(found));
    const fs::path meta = data_ / "quarantine_vault" / (found.threat.id + ".meta");
    if (is_of_an_older_edition) {
      std::string content = files::read(meta, 10'000).value();
      // Renames the key, so the vault finds no owner on record, as with a copy that never had one
      // noted.
      content.replace(content.find("original_owner"), 14, "something_else");
      put_file(meta, content);
    }
    EXPECT_EQ(restore(found), "");
    const files::Facts after = files::facts(found.file).value();
    EXPECT_EQ(after.owner, ::geteuid());
    fs::remove(found.file);
    return after.mode;
  };
  // The special bits go in each case, so 07777 becomes 0777. Where the owner is unknown or another
  // account, write access for group and others goes too: 04775 and 06777 both become 0755.
  EXPECT_EQ(mode_after(07777, false, false), 0777u);
  EXPECT_EQ(mode_after(04775, false, true), 0755u);
  if (!give_away(put_file(folder_.path() / "file", "")))
    GTEST_SKIP() << "only root can make another account's file";
  EXPECT_EQ(mode_after(06777, true, false), 0755u);
}

TEST_F(SharedFolder, AFileThatAnothersLinkLedToComesBackToWhereItLay) {
  fs::create_directory(shared_);
  const fs::path file = put_file(private_ / "a.txt", "bad");
  if (!put_anothers_link(private_, shared_ / "folder")) GTEST_SKIP() << "only root can make another's link";
  const types::Detection taken = found(shared_ / "folder/a.txt", "bad");
  ASSERT_TRUE(take(taken));
  EXPECT_FALSE(fs::exists(file));
  // With a real folder where the link was, the written path now leads elsewhere; the file must
  // return to the folder it was taken from.
  fs::remove(shared_ / "folder");
  fs::create_directory(shared_ / "folder");
  EXPECT_EQ(restore(taken), "");
  EXPECT_THAT(files_in(private_), ElementsAre("a.txt: bad"));
  EXPECT_THAT(files_in(shared_ / "folder"), IsEmpty());
}

TEST_F(SharedFolder, LinksOfThePersonLeadThereAndBack) {
  fs::create_directories(shared_ / "disk");
  fs::create_directory_symlink("disk", shared_ / "documents");
  const types::Detection taken = find(shared_ / "documents/new/a", "bad");
  ASSERT_TRUE(take(taken));
  EXPECT_TRUE(fs::is_empty(shared_ / "disk/new"));
  // The restore has to make this folder anew behind the person's own link, while the exclusion
  // keeps the path as it was found.
  fs::remove(shared_ / "disk/new");
  EXPECT_EQ(restore(taken), "");
  EXPECT_THAT(files_in(shared_ / "disk/new"), ElementsAre("a: bad"));
  const db::Exclusion trusted = store_->list_exclusions()->front();
  EXPECT_EQ(trusted.path, taken.file);
  store_->remove_exclusion(trusted.id).value();

  // A restore that died once the file was there ends at the next start.
  ASSERT_TRUE(take(taken));
  // Notes the restore without bringing the file back; together with the file put down by hand this
  // is the state after such an end.
  ASSERT_TRUE(store_->restore_quarantine_item(taken.threat.id).value());
  put_file(taken.file, "bad");
  settle();
  EXPECT_FALSE(vault_.has_file(taken.threat.id));
  EXPECT_THAT(files_in(shared_ / "disk/new"), ElementsAre("a: bad"));
}

TEST_F(SharedFolder, LinksOfOthersLeadToNothingOfThePersons) {
  const types::Detection taken = find(shared_ / "a/file", "bad");
  ASSERT_TRUE(take(taken));
  fs::create_directory(private_);
  fs::remove(shared_ / "a");
  if (!put_anothers_link(private_, shared_ / "a"))
    GTEST_SKIP() << "only root can make another account's link";
  EXPECT_EQ(restore(taken), "The file stays in quarantine: a link of another account is in the way");
  EXPECT_THAT(files_in(private_), IsEmpty());
  EXPECT_EQ(store_->get_quarantine_items()->size(), 1u);
  EXPECT_FALSE(store_->is_trusted(taken.sha256));

  // The file is written through the link and so lies in private_. The exclusion names that real
  // folder and still has to cover the path through shared_.
  const types::Detection excluded = find(shared_ / "a/sample", "bad");
  store_->exclude_folder(private_.native()).value();
  EXPECT_FALSE(take(excluded));
  EXPECT_THAT(files_in(private_), ElementsAre("sample: bad"));

  fs::remove(shared_ / "a");
  EXPECT_EQ(restore(taken), "");
  EXPECT_THAT(files_in(shared_ / "a"), ElementsAre("file: bad"));
}

/// Another account, which swaps a folder of its own for a link as fast as it can. Ends with this object.
class Attacker {
 public:
  Attacker(const fs::path& folder, const fs::path& link) : process_(::fork()) {
    if (process_ != 0) return;
    const platform::HeldFolder place =
        platform::HeldFolder::open(folder.parent_path(), platform::LinksOf::PersonAndRoot).value();
    // The folder is entered while the process still has its rights, and the group changes before
    // the user, since after setuid it could no longer change the group. From here on bare names
    // suffice.
    if (::fchdir(::open(place.itself().c_str(), O_RDONLY)) != 0 || ::setgid(kAnother) != 0 ||
        ::setuid(kAnother) != 0) {
      ::_exit(1);
    }
    // The exchange is atomic, so both names exist at all times and the loop ends only on an error.
    while (::renameat2(AT_FDCWD, folder.filename().c_str(), AT_FDCWD, link.filename().c_str(),
                       RENAME_EXCHANGE) == 0) {
    }
    ::_exit(2);
  }
  ~Attacker() {
    ::kill(process_, SIGKILL);
    int status = 0;
    ::waitpid(process_, &status, 0);
    // A process that ended by itself before the kill was no longer swapping, and the test would
    // have shown little.
    EXPECT_TRUE(WIFSIGNALED(status)) << "it gave up";
  }

 private:
  const pid_t process_;
};

/// By hand it runs longer: ROUNDS=20000
TEST_F(SharedFolder, SwappingItForALinkReachesNothingOfThePersons) {
  const char* rounds = std::getenv("ROUNDS");
  put_file(private_ / "file", "private");
  fs::create_directories(shared_ / "folder");
  fs::create_directory_symlink(private_, shared_ / "link");
  for (const fs::path& path : {shared_, shared_ / "folder", shared_ / "link"}) {
    if (!give_away(path)) GTEST_SKIP() << "only root can be two accounts";
  }
  // Held before the swapping starts, so this reaches the real folder whichever name it has at the
  // moment.
  const auto real = platform::HeldFolder::open(shared_ / "folder", platform::LinksOf::PersonAndRoot).value();
  const Attacker attacker(shared_ / "folder", shared_ / "link");

  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(rounds == nullptr ? 10 : 3600);
  int taken = 0, restored = 0;
  for (int round = 0; round < (rounds == nullptr ? 300 : std::atoi(rounds)); ++round) {
    if (std::chrono::steady_clock::now() > end) break;
    const std::string content = "bad " + std::to_string(round);
    put_file(real.at("file"), content);
    const types::Detection file = found(shared_ / "folder/file", content);
    const std::vector<std::string> in_place = {"file: " + content}, nothing;
    const bool is_taken = take(file);
    // In round 7 the file "bad 7" must be in just one of the folder and the vault after each call,
    // whatever the call answers; a refused taking leaves it in place and a refused restore in the
    // vault.
    ASSERT_EQ(files_in(real.itself()), is_taken ? nothing : in_place) << round;
    ASSERT_EQ(vault_.has_file(file.threat.id), is_taken) << round;
    const bool is_back = is_taken && restore(file).empty();
    ASSERT_EQ(files_in(real.itself()), is_taken && !is_back ? nothing : in_place) << round;
    ASSERT_EQ(vault_.has_file(file.threat.id), is_taken && !is_back) << round;
    ASSERT_THAT(files_in(private_), ElementsAre("file: private")) << round;
    taken += is_taken;
    restored += is_back;
    fs::remove(real.at("file"));
  }
  std::cout << taken << " were taken, " << restored << " came back\n";
}

}  // namespace

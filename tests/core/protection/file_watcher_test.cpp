/*
 * Runs real-time protection on real files in a folder of its own, with store, vault and engines,
 * and checks what it moves away, logs and counts. A file written to the watched folder is scanned
 * in the background, so the tests wait with soon() for its effects. The cloud's answer and a full
 * vault are played through members of the fixture. The ScannedUntil tests look at the note in the
 * store that tells a later start from which moment on it must make up for what it missed.
 */
#include "protection/monitors/file_watcher.h"

#include <csignal>
#include <fcntl.h>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <thread>

#include "db/database.h"
#include "db/threat_log.h"
#include "engine/ai.h"
#include "engine/cache.h"
#include "engine/yara.h"
#include "harmful_files.h"
#include "private_folder.h"
#include "protection/monitors/scanned_until.h"
#include "quarantine/quarantine.h"
#include "soon.h"

namespace {

using namespace std::chrono_literals;
using monitors::FileWatcher;
using testing::SizeIs;

/// The whole of real-time protection over a folder of its own.
class FileWatcherTest : public testing::Test {
 protected:
  void SetUp() override {
    std::filesystem::create_directories(downloads_);
    ASSERT_TRUE(start().ok());
  }
  void TearDown() override {
    // The watcher stops before the tasks that it runs on. Tests that have stopped both already
    // come through here again, so stopping twice must do no harm.
    watcher_.stop();
    tasks_.stop();
  }

  Result<> start() { return watcher_.start_with_paths({downloads_}, services_); }

  std::filesystem::path write(const std::string& name, const std::string& content) {
    return put_file(downloads_ / name, content);
  }

  static bool vanishes(const std::filesystem::path& path) {
    // Waits, since the scan runs beside the test; false means that the file was still there when
    // the time was up.
    return soon([&] { return !std::filesystem::exists(path); });
  }
  std::vector<db::ThreatLogEntry> log() {
    return store_->threat_log_rows(db::ThreatFilter::Everything, 100).value();
  }
  // Returns a copy, so the lock is held only for the moment of copying.
  types::AppStats stats() { return *state_->stats.lock_anyway(); }

  // Comes first, so that it is there before the store, the vault and the engines open their places
  // in it, and goes after them.
  PrivateFolder folder_;
  const std::filesystem::path downloads_ = folder_.path() / "Downloads";
  const std::shared_ptr<state::AppState> state_ = std::make_shared<state::AppState>();
  const std::shared_ptr<db::Database> store_ = db::Database::open(folder_.path()).value();
  const std::shared_ptr<quarantine::QuarantineVault> vault_ =
      std::make_shared<quarantine::QuarantineVault>(folder_.path());
  // This and the counter are atomic because the watcher's work reads and changes them while the
  // test does too.
  std::atomic<bool> vault_is_full_ = false;
  std::atomic<int> attempts_ = 0;
  /// What the cloud service does with a question.
  Locked<engine::CloudLookup> cloud_{
      [](const auto&, const auto&) -> Result<engine::CloudDetections> { return engine::CloudDetections(); }};
  const scans::Services services_{
      state_,
      store_,
      vault_,
      engine::FileHashCache::open(*store_),
      std::make_shared<engine::YaraEngine>(folder_.path() / "rules"),
      std::make_shared<engine::AiEngine>(folder_.path() / "models"),
      [this](const auto& digests, const auto& stop) {
        // Copied out, so that the lock is free during the call. A lookup that waits for the stop
        // would otherwise keep everybody else from the lock.
        const engine::CloudLookup lookup = *cloud_.lock_anyway();
        return lookup(digests, stop);
      },
      [this](const types::Detection& found, std::string_view source) {
        // Counted before anything can fail, so failed attempts are in the number as well.
        ++attempts_;
        // The row in the log is written only after the file was moved; a full vault leaves
        // neither.
        return !vault_is_full_ && vault_->quarantine_file(found.file, found.threat.id).ok() &&
               store_->insert_threat(found.threat, std::string(source), "quarantined").ok();
      }};
  Tasks tasks_;
  // Built on tasks_, so it has to stand below it.
  FileWatcher watcher_{tasks_, platform::FileEvents::make(tasks_, {})};
};

TEST_F(FileWatcherTest, QuarantinesWhatArrivesInAFolderMadeAMomentBefore) {
  EXPECT_TRUE(vanishes(write("new/folder/test.com", eicar())));
  // The count is waited for, as it need not be up to date at the moment the file is gone.
  EXPECT_TRUE(soon([&] { return stats().files_monitored == 1; }));
  EXPECT_EQ(stats().threats_blocked, 1u);
  EXPECT_EQ(stats().malware_detected, 1u);
  ASSERT_THAT(log(), SizeIs(1));
  EXPECT_EQ(log()[0].action, "quarantined");
  EXPECT_EQ(log()[0].source, "realtime");
}

TEST_F(FileWatcherTest, LeavesARestoredFileAloneAndNothingElseUnderItsName) {
  const std::filesystem::path file = write("test.bat", eicar());
  ASSERT_TRUE(soon([&] { return log().size() == 1; }));
  ASSERT_TRUE(quarantine::restore_item(log()[0].id, *store_, *vault_).ok());
  // The count has to rise after the file came back; only then do the file's presence and the
  // single attempt say that it was looked at and spared.
  const uint64_t before = stats().files_monitored;
  ASSERT_TRUE(soon([&] { return stats().files_monitored > before; }));
  EXPECT_TRUE(std::filesystem::exists(file));
  EXPECT_EQ(attempts_, 1);
  // Other harmful content under the same name: what was restored is let through, not the name.
  write("test.bat", kSuspiciousScript);
  EXPECT_TRUE(soon([&] { return log().size() == 2; }));
}

TEST_F(FileWatcherTest, WhatWasCountedOutlivesTheProgram) {
  write("clean.sh", "echo hello");
  ASSERT_TRUE(soon([&] { return stats().files_monitored == 1; }));
  watcher_.stop();
  tasks_.stop();
  // Read from the store and not from the state in memory, so stopping must have written the count
  // there.
  EXPECT_EQ(store_->get_app_stats().value().files_monitored, 1u);
}

// The lookup returns only when it is asked to stop. The second file must be found by the local
// engines meanwhile, which fails if scans wait in line behind the question.
TEST_F(FileWatcherTest, ASilentCloudHoldsUpNothing) {
  std::atomic<bool> is_asked = false;
  *cloud_.lock_anyway() = [&](const auto&, std::stop_token stop) -> Result<engine::CloudDetections> {
    is_asked = true;
    while (!stop.stop_requested()) std::this_thread::sleep_for(1ms);
    return error::config("no answer");
  };
  write("clean.sh", "echo hello");
  ASSERT_TRUE(soon([&] { return is_asked.load(); }));
  EXPECT_TRUE(vanishes(write("test.com", eicar())));
}

TEST_F(FileWatcherTest, WhatTheCloudKnowsIsQuarantinedToo) {
  *cloud_.lock_anyway() = [](const auto& digests, const auto&) -> Result<engine::CloudDetections> {
    // Says of the file's first digest that it is harmful, though its content is harmless to the
    // local engines. The name in the log shows whose finding it was.
    return engine::CloudDetections({{digests[0], true, "Bad", "high"}});
  };
  EXPECT_TRUE(vanishes(write("clean.sh", "echo hello")));
  ASSERT_TRUE(soon([&] { return !log().empty(); }));
  EXPECT_EQ(log()[0].name, "Bad");
}

TEST_F(FileWatcherTest, PipesAndLinksAreLeftAlone) {
  ::mkfifo((downloads_ / "pipe").c_str(), 0600);
  const auto target = folder_.path() / "target";
  std::ofstream(target) << eicar();
  // The link's target lies outside the watched folder and is harmful, so following the link would
  // move it away or add a second row.
  std::filesystem::create_symlink(target, downloads_ / "link.com");
  EXPECT_TRUE(vanishes(write("test.com", eicar())));
  ASSERT_TRUE(soon([&] { return stats().files_monitored == 1; }));
  EXPECT_TRUE(std::filesystem::exists(target));
  EXPECT_THAT(log(), SizeIs(1));
}

TEST_F(FileWatcherTest, WhatCantBeMovedIsReportedOnceAndTriedAgain) {
  vault_is_full_ = true;
  const auto path = write("test.com", eicar());
  ASSERT_TRUE(soon([&] { return stats().files_monitored == 1; }));
  // The same content again is scanned and counted, but adds neither a row nor a detection.
  write("test.com", eicar());
  ASSERT_TRUE(soon([&] { return stats().files_monitored == 2; }));
  EXPECT_THAT(log(), SizeIs(1));
  EXPECT_EQ(log()[0].action, "reported");
  EXPECT_EQ(stats().malware_detected, 1u);
  vault_is_full_ = false;
  // Nothing is written this time: the watcher itself must come back to the file once the vault has
  // room.
  EXPECT_TRUE(vanishes(path));
  // Two attempts failed, one for each write, and at least one more moved the file.
  EXPECT_GE(attempts_, 3);
}

TEST_F(FileWatcherTest, ReadsAFileOnceAnotherProgramLetsGoOfIt) {
  // Made outside the watched folder, because a write lease is granted only while nobody else has
  // the file open.
  const auto file = put_file(folder_.path() / "elsewhere/test.com", eicar());
  const OpenFile held(::open(file.c_str(), O_RDONLY | O_CLOEXEC));
  ::fcntl(held.number(), F_SETSIG, SIGURG);  // which does nothing
  ASSERT_EQ(::fcntl(held.number(), F_SETLEASE, F_WRLCK), 0);
  std::filesystem::rename(file, downloads_ / "test.com");
  // Somebody's open breaks the lease, and from then on the kernel names the type it is to be
  // lowered to. So this tells that the watcher has tried to read the file.
  ASSERT_TRUE(soon([&] { return ::fcntl(held.number(), F_GETLEASE) != F_WRLCK; }))
      << "nobody wants to read it";
  std::this_thread::sleep_for(50ms);
  // The opening still waits for the lease to be given up, so the file can't have been counted yet.
  EXPECT_EQ(stats().files_monitored, 0u);
  ::fcntl(held.number(), F_SETLEASE, F_UNLCK);
  EXPECT_TRUE(vanishes(downloads_ / "test.com"));
}

TEST_F(FileWatcherTest, CatchesOneAmongTwentyThousandFiles) {
  // A hundred files to a folder: number 12345 becomes 123/12345.txt, and there are 200 folders in
  // all.
  for (int i = 0; i < 20'000; ++i) write(std::to_string(i / 100) + "/" + std::to_string(i) + ".txt", "text");
  EXPECT_TRUE(vanishes(write("test.com", eicar())));
  // 20,000 texts and test.com. More is allowed, as a file may be scanned more than once.
  EXPECT_TRUE(soon([&] { return stats().files_monitored >= 20'001; })) << stats().files_monitored;
}

TEST_F(FileWatcherTest, WhatLiesInTwoWatchedFoldersIsScannedOnce) {
  watcher_.stop();
  const auto inner = downloads_ / "inner", link = folder_.path() / "link";
  std::filesystem::create_directory(inner);
  std::filesystem::create_directory_symlink(downloads_, link);
  // Four paths for one tree: a folder inside it, the tree itself, a link to it and the first
  // folder again.
  ASSERT_TRUE(watcher_.start_with_paths({inner, downloads_, link, inner}, services_).ok());
  EXPECT_TRUE(vanishes(write("inner/test.com", eicar())));
  EXPECT_TRUE(vanishes(write("test.com", eicar())));
  // Leaves time for a second scan of the same files, which would show in the attempts.
  std::this_thread::sleep_for(100ms);
  EXPECT_EQ(attempts_, 2);
  EXPECT_THAT(log(), SizeIs(2));

  // From now on they are two.
  std::filesystem::create_directory(folder_.path() / "other");
  std::filesystem::remove(link);
  // The link is turned to another folder while the watcher runs, without a new start; the file is
  // then put there directly, not through the link.
  std::filesystem::create_directory_symlink(folder_.path() / "other", link);
  EXPECT_TRUE(vanishes(put_file(folder_.path() / "other/test.com", eicar())));
}

/// Examines an archive for as long as the test wants.
class SlowWithArchives : public engine::plugin::DetectionEngine {
 public:
  std::string display_name() const override { return "Slow"; }
  std::optional<engine::plugin::EngineFinding> inspect(const std::filesystem::path& file,
                                                       const hasher::FileHashes&) const override {
    while (file.extension() == ".zip" && is_slow) std::this_thread::sleep_for(1ms);
    return std::nullopt;
  }
  // Atomic, because the test clears it while scans are waiting on it.
  std::atomic<bool> is_slow = true;
};

TEST_F(FileWatcherTest, ArchivesHoldUpNoOtherFile) {
  const auto slow = std::make_shared<SlowWithArchives>();
  // Nothing here takes the engine out again, so is_slow has to be false before the test ends.
  engine::plugin::add(slow);
  write("a.zip", "no archive");
  // Two archives are held at once, so a single spare place for other files beside one archive
  // would not be enough.
  write("b.zip", "no archive either");
  std::this_thread::sleep_for(100ms);
  EXPECT_TRUE(vanishes(write("test.com", eicar())));
  slow->is_slow = false;
  EXPECT_TRUE(soon([&] { return stats().files_monitored == 3; }));
}

TEST_F(FileWatcherTest, FindsWhatChangedWhileItDidNotRun) {
  const auto old = write("old/script.sh", "echo hello");
  ASSERT_TRUE(soon([&] { return stats().files_monitored == 1; }));
  watcher_.stop();
  // One file changes and another is new, in a folder that is new as well, while nobody watches;
  // the start alone must lead to both.
  write("old/script.sh", eicar());
  write("new/test.com", eicar());
  ASSERT_TRUE(start().ok());
  EXPECT_TRUE(vanishes(old));
  EXPECT_TRUE(vanishes(downloads_ / "new/test.com"));
}

TEST_F(FileWatcherTest, FindsAnUnfinishedDownloadAfterTheNextStart) {
  write("clean.sh", "echo hello");
  ASSERT_TRUE(soon([&] { return stats().files_monitored == 1; }));
  const auto download = write("test.com.part", eicar());
  std::this_thread::sleep_for(500ms);  // everything else is scanned, which is noted
  watcher_.stop();
  // A second watcher over the same store plays the next run of the program. The note must not have
  // moved past the download that was still waiting, or this run would not look at it.
  FileWatcher next_run(tasks_, platform::FileEvents::make(tasks_, {}));
  ASSERT_TRUE(next_run.start_with_paths({downloads_}, services_).ok());
  EXPECT_TRUE(vanishes(download));
  next_run.stop();
}

TEST(ScannedUntil, OutlivesStartsThatBreakOff) {
  const PrivateFolder folder;
  const std::shared_ptr<db::Database> store = db::Database::open(folder.path()).value();
  const times::Time moment = times::now() - 1h;
  const auto begin = [&] {
    monitors::ScannedUntil noted(store, "/a");
    noted.begin();
    return noted.since() ? std::optional(noted.since()->moment) : std::nullopt;
  };
  EXPECT_EQ(begin(), std::nullopt);
  monitors::ScannedUntil noted(store, "/a");
  noted.reached({moment, {{"/a", 5}}});
  // 59 seconds are too little progress to be written down, so begin() goes on giving the old
  // moment; a whole minute is written, as a test below shows.
  noted.reached({moment + 59s, {}});
  EXPECT_EQ(monitors::ScannedUntil(store, "/a").since()->folders.at("/a"), 5);
  // Starts that never reach anything must not move the moment, however many there are.
  for (int broken_off = 0; broken_off < 10; ++broken_off) EXPECT_EQ(begin(), moment);
  // An end without a moment changes nothing, while an end with one is written at once, even for 59
  // seconds.
  noted.ended(std::nullopt);
  EXPECT_EQ(begin(), moment);
  noted.ended(platform::ToldUntil{moment + 59s, {}});
  EXPECT_EQ(begin(), moment + 59s);
}

/// Whether the file is scanned. An exception leaves the note as the program's end would.
bool scans(
    monitors::ScannedUntil& noted, const std::string& file, const std::function<void()>& scan = [] {}) {
  bool is_scanned = false;
  try {
    noted.scan_noted(file, {}, [&] {
      // Set before the scan itself, so that a scan that throws counts as begun. False means that
      // scan_noted() passed over the file.
      is_scanned = true;
      scan();
    });
  } catch (const std::runtime_error&) {
  }
  return is_scanned;
}
void end_program() { throw std::runtime_error("as if the program ended"); }

TEST(ScannedUntil, PassesOverOnlyTheFileThatEndsTheProgram) {
  const PrivateFolder folder;
  const std::shared_ptr<db::Database> store = db::Database::open(folder.path()).value();
  int broken_off = 0;
  // Counts the starts that the bad file ends. After five of them the sixth passes over it, goes_on
  // turns false and the count stays 5; the limit of 10 only keeps a failing test from running on.
  for (bool goes_on = true; goes_on && broken_off < 10; broken_off += goes_on) {
    monitors::ScannedUntil noted(store, "/a");
    noted.begin();
    // The files before and after the bad one must be scanned at every start that gets to them.
    EXPECT_TRUE(scans(noted, "/a/before"));
    goes_on = scans(noted, "/a/bad", end_program);
    if (goes_on) continue;
    EXPECT_TRUE(scans(noted, "/a/after"));
    noted.reached({times::now(), {}});
    EXPECT_TRUE(scans(noted, "/a/bad")) << "it has changed since";
  }
  EXPECT_EQ(broken_off, 5);
}

TEST(ScannedUntil, WhatWasInHandTogetherIsScannedOneByOne) {
  const PrivateFolder folder;
  const std::shared_ptr<db::Database> store = db::Database::open(folder.path()).value();
  // Shared by both folders, so that one can hold up the other's scans.
  const auto turns = std::make_shared<Turns>();
  const auto start = [&](const char* folder) {
    auto noted = std::make_unique<monitors::ScannedUntil>(store, folder, platform::Reach::Here, turns);
    noted->begin();
    return noted;
  };
  for (int broken_off = 0; broken_off < 3; ++broken_off) {
    const auto a = start("/a"), b = start("/b");
    scans(*a, "/a/bad", [&] {
      // The inner scan breaks off while the outer one is still in hand, so both files are left in
      // the notes, though only one is to blame. Three times is fewer than the five after which a
      // file is passed over.
      scans(*b, "/b/good.zip", end_program);
      end_program();
    });
  }
  const auto a = start("/a"), b = start("/b");
  std::atomic<bool> is_good_scanned = false;
  // Declared out here because its destructor joins: inside the scan it would wait for a thread
  // that itself waits for that scan to end.
  std::jthread other;
  EXPECT_TRUE(scans(*a, "/a/bad", [&] {
    other = std::jthread([&] { is_good_scanned = scans(*b, "/b/good.zip"); });
    std::this_thread::sleep_for(50ms);
    EXPECT_FALSE(is_good_scanned);
  }));
  EXPECT_TRUE(soon([&] { return is_good_scanned.load(); }));
}

TEST(ScannedUntil, GoesOnFromWhatAnEarlierVersionNotedOfAllFolders) {
  const PrivateFolder folder;
  const std::shared_ptr<db::Database> store = db::Database::open(folder.path()).value();
  const auto since = [&](const char* of) { return monitors::ScannedUntil(store, of).since()->moment; };
  const times::Time moment = times::now() - 1h;
  const std::string note = R"({"moment":")" + times::rfc3339(moment) + R"(","folders":{"/a":5},"starts":3})";
  // One note for all folders, under a single key. Each folder starts from it until it has noted
  // something of its own, which is why /b stays at the old moment when /a moves on.
  store->set_setting("realtime_scanned_until", note).value();
  EXPECT_EQ(since("/a"), moment);
  monitors::ScannedUntil(store, "/a").reached({moment + 1min, {}});
  EXPECT_EQ(since("/a"), moment + 1min);
  EXPECT_EQ(since("/b"), moment);
}

TEST_F(FileWatcherTest, LooksAtEverythingAfterAClockThatRanAhead) {
  watcher_.stop();
  monitors::ScannedUntil noted(store_, downloads_);
  const uint64_t number = files::facts(downloads_)->identity.second;
  // A moment a year ahead, with the folder's present number, so that only the time is wrong.
  // Trusting it would leave out the file written next.
  noted.ended(platform::ToldUntil{times::now() + 24h * 365, {{downloads_, number}}});
  const auto missed = write("old/test.com", eicar());
  // Two starts that break off in between must not hide that the moment lies ahead.
  for (int broken_off = 0; broken_off < 2; ++broken_off) monitors::ScannedUntil(store_, downloads_).begin();
  ASSERT_TRUE(start().ok());
  EXPECT_TRUE(vanishes(missed));
}

TEST_F(FileWatcherTest, StopsAndStartsAgain) {
  watcher_.stop();
  EXPECT_FALSE(watcher_.is_running());
  EXPECT_TRUE(start().ok());
  // Starting while it runs already succeeds as well.
  EXPECT_TRUE(start().ok());
  EXPECT_TRUE(watcher_.is_running());
  // The watch before was too short for the first moments of this one to be made up for.
  std::this_thread::sleep_for(200ms);
  EXPECT_TRUE(vanishes(write("seen.com", eicar())));
  watcher_.stop();
  tasks_.stop();
  // Once the tasks have ended for good, a start must fail with a message and leave the watcher
  // stopped.
  EXPECT_EQ(start().error().message, "Failed to start the real-time scanner: the program is ending");
  EXPECT_FALSE(watcher_.is_running());
}

}  // namespace

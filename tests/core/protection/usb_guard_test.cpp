/*
 * Tests the scan of a USB drive and the guard that starts it, mostly on ordinary folders. Some
 * tests call scan_drive() directly, with a function that says whether the drive is still there,
 * and read the outcome from the scan history, the threat log and the counters. Others run the
 * guard on a test clock: they book what happens at which second, start it and wait until the clock
 * has passed its looks. One needs real mounts and is skipped where they aren't possible.
 */
#include "protection/monitors/usb_guard.h"

#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

#include "db/threat_log.h"
#include "ejecting_desktop.h"
#include "engine/ai.h"
#include "engine/cache.h"
#include "engine/yara.h"
#include "harmful_files.h"
#include "own_mounts.h"
#include "platform/mounts.h"
#include "private_store.h"
#include "protection/monitors/usb_drive_scan.h"
#include "soon.h"
#include "test_clock.h"

namespace {

using namespace std::chrono_literals;
using testing::SizeIs;
using testing::UnorderedElementsAre;

class UsbGuardTest : public PrivateStore {
 protected:
  // The history gives the newest scan first. Without any scan at(0) throws.
  types::ScanHistoryEntry last_scan() { return store_->get_scan_history(1)->at(0); }
  void scan(const std::filesystem::path& drive, bool is_mounted) {
    monitors::scan_drive(
        drive, [&] { return is_mounted; }, services_, system_clock(), stop_.get_token());
  }

  const std::filesystem::path media_ = folder_.path() / "my media";
  const std::filesystem::path stick_ = media_ / "STICK";
  const std::shared_ptr<db::Database> store_ = open();
  std::stop_source stop_;
  // Lets a test end the scan from inside its first quarantine call.
  bool ends_after_first_finding_ = false;
  const scans::Services services_{
      .state = std::make_shared<state::AppState>(),
      .store = store_,
      .cache = engine::FileHashCache::open(*store_),
      .rules = std::make_shared<engine::YaraEngine>(folder_.path() / "rules"),
      .classifier = std::make_shared<engine::AiEngine>(folder_.path() / "models"),
      .quarantine =
          [this](const types::Detection& found, std::string_view) {
            // The request comes while a file is being dealt with, so that one is still finished
            // and counted before the scan ends.
            if (ends_after_first_finding_) stop_.request_stop();
            // Deleting takes the place of a real quarantine, so a test can tell by the missing
            // file that it was called. The result is false if there was nothing to delete.
            return std::filesystem::remove(found.file);
          },
  };
};

TEST_F(UsbGuardTest, TellsHowTheScanOfADriveWent) {
  put_file(stick_ / "test.com", eicar());
  put_file(stick_ / "run.bat", kSuspiciousScript);
  put_file(stick_ / "1/2/3/4/5/deep", "text");
  put_file(stick_ / "1/2/3/4/5/6/deeper", "text");
  put_file(stick_ / "node_modules/x.js", "text");
  scan(stick_, true);
  EXPECT_FALSE(std::filesystem::exists(stick_ / "test.com"));
  EXPECT_EQ(last_scan().scan_type, "usb");
  EXPECT_EQ(last_scan().status, "completed");
  // Five files lie on the drive. The two harmful ones are counted and just one of the three texts,
  // because folders that are too deep and node_modules are left out.
  EXPECT_EQ(last_scan().files_scanned, 3);
  EXPECT_EQ(last_scan().threats_found, 2);
  EXPECT_EQ(last_scan().skipped_folders, 1);
  EXPECT_THAT(*store_->threat_log_rows(db::ThreatFilter::Everything, 10), SizeIs(1));  // the suspicious one
  // Two threats were found but only one is counted here: the suspicious script is reported, not
  // blocked.
  const types::AppStats stats = *services_.state->stats.lock_anyway();
  EXPECT_EQ(std::tie(stats.threats_blocked, stats.malware_detected, stats.scans_completed),
            std::tuple(1, 1, 1));

  put_file(stick_ / "large", "");
  // The file grows to 101 MiB without its content being written. It is too large to be checked,
  // which is counted but doesn't keep the scan from being completed.
  std::filesystem::resize_file(stick_ / "large", 101 * 1024 * 1024);
  scan(stick_, true);
  EXPECT_EQ(last_scan().status, "completed");
  EXPECT_EQ(last_scan().not_checked, 1);
  EXPECT_THAT(*store_->threat_log_rows(db::ThreatFilter::Everything, 10), SizeIs(1));  // told once
}

TEST_F(UsbGuardTest, AScanEndsWithTheDriveAndWithTheGuard) {
  std::filesystem::create_directories(stick_);
  scan(stick_, false);
  EXPECT_EQ(last_scan().status, "drive_removed");

  ends_after_first_finding_ = true;
  for (const char* name : {"a.com", "b.com", "c.com"}) put_file(stick_ / name, eicar());
  scan(stick_, true);
  EXPECT_EQ(last_scan().status, "stopped");
  EXPECT_EQ(last_scan().files_scanned, 1);
  // Neither the scan without its drive nor the stopped one counts as completed.
  EXPECT_EQ(services_.state->stats.lock_anyway()->scans_completed, 0);
}

TEST_F(UsbGuardTest, AScanIsWholeHoweverOftenSomebodyTriesToEjectTheDrive) {
  constexpr int kFiles = 300;
  for (int i = 0; i < kFiles; ++i)
    put_file(stick_ / std::to_string(i % 7) / std::to_string(i), std::to_string(i));
  EjectingDesktop desktop;
  TestClock clock;
  clock.in(24h, [] {});
  const times::Time begun = clock.now();
  // The test clock having moved on is the sign that a scan waited for somebody who wanted to eject
  // the drive.
  const auto was_paused = [&] { return clock.now() > begun; };
  // Announces the ejection again and again, but for five minutes of the test clock at most, so a
  // scan can come to its end. Being declared after the desktop and the clock, the thread is joined
  // before they are destroyed.
  std::jthread somebody([&](const std::stop_token& gives_up) {
    while (!gives_up.stop_requested() && clock.now() < begun + 5min) desktop.say_that_it_leaves(stick_);
  });
  const auto scan_paused = [&] {
    // The quarantine deletes these in each scan, so they are put back for every attempt. With them
    // a whole scan has 303 files and 3 threats.
    for (const char* name : {"a.com", "b.com", "c.com"}) put_file(stick_ / name, eicar());
    monitors::scan_drive(
        stick_, [] { return true; }, services_, clock, stop_.get_token());
    EXPECT_EQ(last_scan().status, "completed");
    EXPECT_EQ(last_scan().files_scanned, kFiles + 3);
    EXPECT_EQ(last_scan().threats_found, 3);
    EXPECT_EQ(last_scan().not_checked, 0);
    return was_paused();
  };
  EXPECT_TRUE(soon(scan_paused)) << "the first ones may end before anybody is heard";
}

TEST_F(UsbGuardTest, ADriveThatWasPulledOutDuringItsScanIsNewWhenItComesBack) {
  std::filesystem::create_directories(stick_);
  TestClock clock;
  const times::Time first_look = clock.now() + 3s;
  const auto list_drives = [&]() -> Result<std::set<std::filesystem::path>> {
    // The drive appears at three seconds and vanishes at that same moment once the history has an
    // entry, that is, while its scan is under way. At any later time it is there again.
    const bool is_pulled_out = clock.now() == first_look && !store_->get_scan_history(1)->empty();
    if (clock.now() < first_look || is_pulled_out) return std::set<std::filesystem::path>();
    return std::set{stick_};
  };
  std::promise<void> looked_twice;
  // Late enough for the guard to have looked again after the first look at three seconds.
  clock.in(7s, [&] { looked_twice.set_value(); });
  Tasks tasks;
  monitors::UsbGuard guard(tasks, list_drives, clock);
  guard.start(services_).value();
  looked_twice.get_future().wait();
  guard.stop();
  const auto scans = store_->get_scan_history(10).value();
  ASSERT_THAT(scans, SizeIs(2));
  // The newest comes first: the whole scan after the return, then the one that was cut short.
  EXPECT_EQ(scans[0].status, "completed");
  EXPECT_EQ(scans[1].status, "drive_removed");
}

TEST_F(UsbGuardTest, WhatWasPulledOutIsNoDriveThoughItIsStillMounted) {
  const std::filesystem::path root = folder_.path() / "computer";
  // The third field is the device number. 8:17 has no entry below sys/dev/block, so GONE is
  // dropped, while 8:33 gets one below. 0:45 has none either, but a major number of 0 belongs to
  // no block device, so its absence there says nothing and SHARE stays.
  put_file(root / "proc/self/mountinfo",
           "1 1 8:17 / /media/a/GONE rw - vfat /dev/sdb1 rw\n"
           "2 1 8:33 / /media/a/STICK rw - vfat /dev/sdc1 rw\n"
           "3 1 0:45 / /media/a/SHARE rw - btrfs /dev/sdd1 rw\n");
  std::filesystem::create_directories(root / "sys/dev/block/8:33");
  EXPECT_THAT(*platform::mounts_in({"/media/a"}, root),
              UnorderedElementsAre("/media/a/STICK", "/media/a/SHARE"));
}

TEST_F(UsbGuardTest, LooksThroughWhatIsMountedAndNotTrusted) {
  if (!can_mount()) GTEST_SKIP() << "no mounts of one's own here";
  // If this returns true, the test has had its run where mounting is allowed and nothing is left
  // to do here.
  if (run_where_it_can_mount()) return;
  const auto mount = [&](const std::string& name) {
    const std::filesystem::path content = folder_.path() / name;
    put_file(content / "test.com", eicar());
    std::filesystem::create_directories(media_ / name);
    // The quotes are needed because the path contains a space. A bind mount shows the same files,
    // so a deletion through it is real.
    const std::string command = "mount --bind '" + content.native() + "' '" + (media_ / name).native() + "'";
    ASSERT_EQ(std::system(command.c_str()), 0);
  };
  // A missing test file means that the drive was scanned and its finding removed.
  const auto is_clean = [&](const char* name) {
    return !std::filesystem::exists(media_ / name / "test.com");
  };
  // Mounted before the guard starts, so it isn't new to the guard and must stay untouched.
  mount("BEFORE");
  std::filesystem::create_directories(media_ / "no drive");
  EXPECT_THAT(*platform::mounts_in({media_}), UnorderedElementsAre(media_ / "BEFORE"));
  // A drive can be trusted by its name alone or by its full path; one of each is tried.
  monitors::trusted_drives(*store_).add("MINE").value();
  monitors::trusted_drives(*store_).add(media_ / "OURS").value();

  TestClock clock;
  std::promise<void> looked;
  // These appear after the start but before the look at three seconds, and the wait ends at four.
  clock.in(1s, [&] {
    for (const char* name : {"MINE", "OURS", "STICK"}) mount(name);
  });
  clock.in(4s, [&] { looked.set_value(); });
  Tasks tasks;
  monitors::UsbGuard guard(
      tasks, [&] { return platform::mounts_in({media_}); }, clock);
  guard.start(services_).value();
  EXPECT_TRUE(guard.is_running());
  looked.get_future().wait();
  guard.stop();
  EXPECT_FALSE(guard.is_running());
  EXPECT_TRUE(is_clean("STICK"));
  for (const char* name : {"BEFORE", "MINE", "OURS"}) EXPECT_FALSE(is_clean(name)) << name;
  // The pattern stands outside the quotes so that the shell expands it. It matches the four mounts
  // in capitals and leaves \"no drive\" alone, which is not mounted.
  EXPECT_EQ(std::system(("umount '" + media_.native() + "'/[A-Z]*").c_str()),
            0);  // or nothing could be deleted
}

}  // namespace

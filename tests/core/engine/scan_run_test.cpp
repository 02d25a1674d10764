/*
 * Runs whole scans over a folder and checks what they count, show, store and quarantine, and how
 * they behave when paused, ended or overtaken by the next one. Simple tests call scan() and read
 * now() and the store afterwards. Those about timing run the scan in a thread, wait for a sign of
 * how far it is, and then steer it with pause(), resume() and end(). A few call engine::walk
 * directly, to check the search for files without a scan.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

#include "db/exclusions.h"
#include "db/findings.h"
#include "engine/scan_fixture.h"
#include "harmful_files.h"
#include "soon.h"
#include "without_privileges.h"

namespace {

using namespace std::chrono_literals;
using state::ScanStatus;
using testing::ElementsAre;
using testing::SizeIs;
using testing::UnorderedElementsAreArray;

TEST_F(ScanRun, TellsAndRemembersWhatItFound) {
  write("clean.txt", "clean");
  write("old.rar", "not looked into");
  write("run.bat", kSuspiciousScript);
  // The byte \xFF is never valid in UTF-8, so the name can't be shown as it is. The file must
  // still be quarantined under its real path.
  write("test\xFF.com", eicar());
  std::filesystem::create_directories(files_ / "node_modules/x");
  clock_.turn(1h);  // files of the last minute are not remembered
  scan("custom");

  const state::ScanState done = now();
  EXPECT_EQ(done.status, ScanStatus::Completed);
  EXPECT_EQ(done.progress, 100);
  EXPECT_EQ(done.current_file, "Scan complete");
  // The archive counts as scanned and also as not checked. The empty folder node_modules counts
  // among the skipped ones.
  EXPECT_EQ(done.files_scanned, 4u);
  EXPECT_EQ(done.not_checked, 1u);
  EXPECT_EQ(done.unchanged, 0u);
  EXPECT_EQ(done.skipped_folders, 1u);
  EXPECT_THAT(done.threats, SizeIs(2));
  // The malicious file goes to quarantine, while the merely suspicious script is left for the
  // person to decide on.
  EXPECT_THAT(done.quarantined_ids, SizeIs(1));
  EXPECT_THAT(done.reviewable_ids, SizeIs(1));
  // The real path, where its text is another one.
  EXPECT_THAT(quarantined_, ElementsAre(files_ / "test\xFF.com"));

  const auto reported = store_->threat_log_rows(db::ThreatFilter::Everything, 10).value();
  // One row for two threats: the fixture's quarantine callback writes nothing to the store, so
  // only the script's report is there.
  ASSERT_THAT(reported, SizeIs(1));
  EXPECT_EQ(reported[0].path, files_ / "run.bat");
  EXPECT_EQ(reported[0].action, "reported");
  EXPECT_EQ(reported[0].source, "scan:custom");
  const auto history = store_->get_scan_history(10).value();
  ASSERT_THAT(history, SizeIs(1));
  EXPECT_EQ(history[0].threats_found, 2u);
  const types::AppStats stats = store_->get_app_stats().value();
  EXPECT_EQ(stats.scans_completed, 1u);
  EXPECT_EQ(stats.threats_blocked, 1u);
  EXPECT_EQ(stats.malware_detected, 1u);

  scan("custom");
  EXPECT_EQ(now().unchanged, 3u);
  // Three of four files are taken as unchanged and still both threats are told. At least one of
  // them therefore comes from memory, so being unchanged must not hide a threat.
  EXPECT_THAT(now().threats, SizeIs(2));
}

TEST_F(ScanRun, LooksAtAFileOnceHoweverManyPlacesHoldIt) {
  std::filesystem::create_directories(files_ / "Documents/Downloads");
  std::filesystem::create_directory_symlink(files_ / "Documents", files_ / "link");
  const std::string alone = write("Documents/a.txt", "clean");
  write("Documents/Downloads/run.bat", kSuspiciousScript);
  // The places overlap in several ways. Counted naively they hold 2 + 2 + 1 + 1 = 6 files, but
  // there are only two, and one of the places reaches them through a link.
  const std::vector<std::string> places = {files_ / "link", files_ / "Documents", alone,
                                           files_ / "Documents/Downloads"};
  engine::run_scan({"custom", places}, services_, begin("custom"));
  EXPECT_EQ(now().files_scanned, 2u);
  EXPECT_THAT(now().threats, SizeIs(1));
}

TEST_F(ScanRun, ReadsAProgramThatMayOnlyBeRunAndCountsWhatElseItCantRead) {
  using std::filesystem::perms;
  // Root reads files whatever their permissions, so the modes set below mean nothing unless the
  // privileges are gone.
  const WithoutPrivileges as_anybody;
  std::filesystem::create_directory(files_ / "excluded");
  store_->exclude_folder((files_ / "excluded").native()).value();
  const auto mode_of = [](const std::string& file) { return std::filesystem::status(file).permissions(); };
  const auto harmful = write("program", eicar()), excluded = write("excluded/program", eicar());
  const auto closed = write("closed", "");
  for (const auto& file : {harmful, excluded}) std::filesystem::permissions(file, perms(0111));
  std::filesystem::permissions(closed, perms::none);

  scan("quick");
  EXPECT_THAT(quarantined_, ElementsAre(harmful));
  // The scan gave the owner the right to read, 0111 | 0400 = 0511, because the file's content
  // can't be had otherwise.
  EXPECT_EQ(mode_of(harmful), perms(0511)) << "or it could not be quarantined";
  // With no store to ask, scan_file can't know whether the person excluded the file. It must leave
  // the permissions alone and say that the file was not checked.
  EXPECT_TRUE(engine::scan_file(excluded, {}).not_checked) << "without the store it may be excluded";
  EXPECT_EQ(mode_of(excluded), perms(0111));
  EXPECT_EQ(mode_of(closed), perms::none);
  // Only the closed file counts. The excluded one is not missed by anybody.
  EXPECT_EQ(now().not_checked, 1u);
}

TEST_F(ScanRun, FindsAFolderAlsoWhenTooManyFilesAreOpen) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "the checks on types open files themselves";
#endif
  write("a.txt", "clean");
  rlimit usual{};
  ::getrlimit(RLIMIT_NOFILE, &usual);
  int asked = 0;
  const auto go_on = [&] {
    // dup returns the lowest free number, and the limit is one above the highest number allowed.
    // If it returns 7, a limit of 7 allows 0 to 6, all of them taken, so the next open fails. This
    // descriptor itself is closed again when the lambda returns.
    const OpenFile next_free(::dup(STDERR_FILENO));
    rlimit none_left = {static_cast<rlim_t>(next_free.number()), usual.rlim_max};
    ::setrlimit(RLIMIT_NOFILE, asked++ == 0 ? &none_left : &usual);
    return std::stop_token();
  };
  engine::FoundFiles files;
  engine::walk(files_, {}, files, go_on);
  // The first call takes the descriptors away and later ones give them back. The walk has to try
  // the folder again and not take it for empty.
  EXPECT_EQ(files.count(), 1u);
}

TEST_F(ScanRun, FindsLastWhatOtherAccountsCanPutThere) {
  constexpr int kFolders = 20;
  for (int i = 0; i < kFolders; ++i) {
    const std::string name = std::to_string(i);
    std::filesystem::create_directories(files_ / name / "closed");
    write(name + "/closed/file", "");
    // Every second folder is opened to all accounts. The folder "closed" inside keeps its own
    // mode, so it is the one above that makes the difference.
    if (i % 2 == 0) std::filesystem::permissions(files_ / name, std::filesystem::perms::all);
  }
  engine::FoundFiles files;
  engine::walk(files_, {}, files, [] { return std::stop_token(); });
  for (int place = 0; place < kFolders; ++place) {
    // The path ends in <number>/closed/file, so two steps up lead to the numbered folder.
    const std::filesystem::path folder = files.take().value().parent_path().parent_path();
    const bool is_open = std::stoi(folder.filename()) % 2 == 0;
    // The ten odd folders have to come first and the ten open ones after them. The order within
    // each half is left open.
    EXPECT_EQ(is_open, place >= kFolders / 2) << folder;
  }
}

TEST_F(ScanRun, ScansFilesWhileOthersAreStillBeingFound) {
  std::vector<std::filesystem::path> harmful;
  for (int i = 0; i < 2500; ++i) {
    // Makes three folders of 1200, 1200 and 100 files. Every 250th file is harmful, ten in all, so
    // they are spread over the whole search.
    const std::string folder = std::to_string(i / 1200);
    std::filesystem::create_directory(files_ / folder);
    const bool is_harmful = i % 250 == 0;
    const std::string path = write(folder + "/" + std::to_string(i), is_harmful ? eicar() : "clean");
    if (is_harmful) harmful.emplace_back(path);
  }
  scan("custom");
  EXPECT_EQ(now().files_scanned, 2500u);
  // In any order, since files are looked at while others are still being found.
  EXPECT_THAT(quarantined_, UnorderedElementsAreArray(harmful));
}

TEST_F(ScanRun, ShowsTheFilesAndNotTheirSearchWhileTheCloudThinks) {
  write("a.txt", "clean");
  state::ScanState meanwhile;
  services_.cloud = [&](const auto&, const auto&) -> Result<engine::CloudDetections> {
    // A copy taken while the scan waits for this answer. Its progress must stop at 99, as 100 is
    // for a scan that is complete.
    meanwhile = now();
    return engine::CloudDetections();
  };
  scan("custom");
  EXPECT_EQ(meanwhile.current_file, files_ / "a.txt");
  EXPECT_EQ(meanwhile.files_scanned, 1u);
  EXPECT_EQ(meanwhile.progress, 99);
}

TEST_F(ScanRun, FindsFilesAgainWhoseNamesAreNoValidText) {
  std::filesystem::create_directory(files_ / "f\xFC");
  // The last two names differ in a single invalid byte. If such bytes were replaced by a common
  // sign, both would become the same text and their findings would be mixed up.
  const std::vector<std::string> names = {"f\xFC/run.bat", "m\xFCller.bat", "m\xFDller.bat"};
  for (const std::string& name : names) write(name, kSuspiciousScript);
  scan("custom");
  const auto waiting = [&] {
    std::vector<std::string> paths;
    for (const auto& finding : store_->unresolved_findings().value()) paths.push_back(finding.path);
    return paths;
  };
  EXPECT_THAT(waiting(),
              testing::UnorderedElementsAre(files_ / names[0], files_ / names[1], files_ / names[2]));
  write(names[1], "clean");
  scan("recheck");
  // Only the finding of the file that is now clean is closed. Its near twin keeps its own.
  EXPECT_THAT(waiting(), testing::UnorderedElementsAre(files_ / names[0], files_ / names[2]));
  store_->exclude_folder((files_ / "f\xFC").native()).value();
  scan("recheck");
  EXPECT_THAT(waiting(), ElementsAre(files_ / names[2]));
}

TEST_F(ScanRun, ACancelledScanWritesNothingIntoTheNext) {
  for (int i = 0; i < 200; ++i) write(std::to_string(i), "clean " + std::to_string(i));
  write("run.bat", kSuspiciousScript);
  for (int round = 0; round < 50; ++round) {
    // begin() is called while the lambda is being made, so in this thread and before the new one
    // starts. The end() below can't come too early for it.
    std::jthread old([&, stop = begin("custom")] { run("custom", stop); });
    // The delay grows from 0 to 9.8 ms over the rounds, so the end meets the old scan at different
    // stages.
    std::this_thread::sleep_for(round * 200us);
    end();
    while (now().is_under_way()) std::this_thread::sleep_for(1ms);  // it was about to complete
    // The next scan begins before the old thread is joined, so the old one may still be running
    // when the state already belongs to its successor.
    const auto stop = begin("recheck");
    const std::size_t reported = store_->threat_log_rows(db::ThreatFilter::Everything, 500).value().size();
    old.join();
    const state::ScanState fresh = now();
    ASSERT_EQ(fresh.status, ScanStatus::Scanning);
    ASSERT_TRUE(fresh.current_file.empty() && fresh.threats.empty() && fresh.files_scanned == 0);
    // One more row is allowed: there is one harmful file, and the old scan may have been writing
    // its report at this very moment.
    ASSERT_LE(store_->threat_log_rows(db::ThreatFilter::Everything, 500).value().size(), reported + 1);
    run("recheck", stop);
    ASSERT_EQ(now().status, ScanStatus::Completed);
    ASSERT_EQ(now().files_scanned, 201u);
    ASSERT_THAT(now().threats, SizeIs(1));
  }
}

TEST_F(ScanRun, APausedScanStandsStillUntilItGoesOnOrEnds) {
  for (int i = 0; i < 500; ++i) write(std::to_string(i), "clean " + std::to_string(i));
  const std::stop_token stop = begin("custom");
  // Paused before it runs, so not a single file may be counted until it goes on.
  pause();
  std::jthread paused([&] { run("custom", stop); });
  std::this_thread::sleep_for(300ms);
  EXPECT_EQ(now().files_scanned, 0u);
  EXPECT_EQ(now().status, ScanStatus::Paused);
  // Makes the pause look an hour long without waiting for it. If pauses counted, the duration
  // below could not be 0.
  state_.scan.lock_anyway()->paused_at -= 1h;
  resume();
  paused.join();
  EXPECT_EQ(now().status, ScanStatus::Completed);
  EXPECT_EQ(now().duration, 0u) << "a pause counts for nothing";

  const std::stop_token second = begin("custom");
  pause();
  paused = std::jthread([&] { run("custom", second); });
  std::this_thread::sleep_for(50ms);
  // Ended without being resumed: a paused scan has to wake up for that, or the join below would
  // never return.
  end();
  paused.join();
  EXPECT_EQ(now().status, ScanStatus::Cancelled);
  // Only the completed scan is in the history, not the cancelled one.
  EXPECT_THAT(store_->get_scan_history(10).value(), SizeIs(1));
}

TEST_F(ScanRun, APausedScanQuarantinesNothing) {
  for (int i = 0; i < 5; ++i) write(std::to_string(i), eicar());
  std::atomic<int> taken = 0;
  services_.quarantine = [&](const auto&, auto) {
    // Pauses the scan from inside its own first quarantine, with four harmful files still to come.
    // The one under way is finished, the next must wait.
    pause();
    return ++taken > 0;
  };
  std::jthread scan([&, stop = begin("custom")] { run("custom", stop); });
  while (taken == 0) std::this_thread::yield();
  std::this_thread::sleep_for(50ms);
  EXPECT_EQ(taken, 1);
  resume();
  while (taken == 1) std::this_thread::yield();
  // The second quarantine has paused the scan again, so it needs an end before the thread's
  // destructor can join it. The counter is declared before the thread and therefore outlives it.
  end();
}

TEST_F(ScanRun, APauseInTheMiddleOfAFileLetsGoOfItAndBeginsItAnew) {
  // Long enough to be caught in the middle of being read, and still below the size at which a file
  // is no longer read.
  for (int i = 0; i < 4; ++i) std::filesystem::resize_file(write(std::to_string(i), ""), 90'000'000);
  const auto open_here = [&] {
    // Counts the descriptors of this process that lead into the test's folder, to see from outside
    // whether the scan holds a file.
    return std::ranges::count_if(std::filesystem::directory_iterator("/proc/self/fd"), [&](const auto& file) {
      std::error_code closed;
      return std::filesystem::read_symlink(file, closed).native().starts_with(files_.native());
    });
  };
  std::jthread scan([&, stop = begin("custom")] { run("custom", stop); });
  while (open_here() == 0) std::this_thread::yield();
  pause();
  EXPECT_TRUE(soon([&] { return open_here() == 0; }));
  EXPECT_EQ(now().status, ScanStatus::Paused);
  resume();
  scan.join();
  // The files that were let go are read again from the beginning, but each counts once and none as
  // unchecked.
  EXPECT_EQ(now().files_scanned, 4u);
  EXPECT_EQ(now().not_checked, 0u);
}

TEST_F(ScanRun, CompletesWithWhatIsKnownWhenItIsEndedWhileTheCloudThinks) {
  write("run.bat", kSuspiciousScript);
  write("a.txt", "clean");
  services_.cloud = [](const auto&, const std::stop_token& stop) -> Result<engine::CloudDetections> {
    while (!stop.stop_requested()) std::this_thread::sleep_for(1ms);
    return error::config("stopped");
  };
  std::jthread scan([&, stop = begin("custom")] { run("custom", stop); });
  // Two files were scanned and one is left to the cloud. From here on the scan does nothing but
  // wait for its answer.
  ASSERT_TRUE(soon([&] { return now().cloud_left == 1; }));
  pause();
  // A pause has no effect any more, as there is no file left to stop at.
  EXPECT_EQ(now().status, ScanStatus::Scanning);
  end();
  scan.join();
  end();  // as with a double click
  // All files had their local look, so the end completes the scan and doesn't cancel it. The
  // second end() must not change that, nor add to the history.
  EXPECT_EQ(now().status, ScanStatus::Completed);
  EXPECT_EQ(now().cloud_unchecked, 1u);
  EXPECT_THAT(now().threats, SizeIs(1));
  EXPECT_THAT(store_->get_scan_history(10).value(), SizeIs(1));
}

TEST_F(ScanRun, CountsNoFileThatIsExcluded) {
  std::filesystem::create_directory(files_ / "mine");
  write("mine/a.zip", "");
  write("b.txt", "clean");
  store_->exclude_folder((files_ / "mine").native()).value();
  scan("custom");
  EXPECT_EQ(now().files_scanned, 1u);
  // The excluded archive is missing from both counts, so the person isn't told of a file they
  // chose to leave out.
  EXPECT_EQ(now().not_checked, 0u);
}

}  // namespace

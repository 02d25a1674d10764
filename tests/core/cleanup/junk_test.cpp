/*
 * Runs the commands that find and remove junk against real files in a private folder, with a clock
 * that the tests turn by hand. The fixture registers the commands, and `call` looks one up by
 * name, runs it with JSON and reads its answer back into a struct. A test puts files, lets a day
 * pass so that they count as old, then scans or cleans and compares the tally with what is left.
 * What the commands tell the desktop meanwhile is kept in `told_`.
 */
#include "cleanup/junk.h"

#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>

#include "base/files.h"
#include "cleanup/commands.h"
#include "private_folder.h"
#include "shell/app.h"
#include "shell/windowless/windowless_desktop.h"
#include "test_clock.h"

namespace {

using namespace std::chrono_literals;
using cleanup::CleanTally;
using cleanup::JunkSummary;
using std::filesystem::exists;
using std::filesystem::path;

class Junk : public testing::Test {
 protected:
  Junk() {
    for (const path& folder : {temporary_, logs_}) std::filesystem::create_directory(folder);
    cleanup::add_junk_commands(
        commands_, [this] { return folders_; }, clock_);
  }

  path put(const path& file, std::string_view content = "12345") {
    files::write_all(*files::create_new(file), content).value();
    return file;
  }
  /// What is there now is a day old by the clock, and what comes is younger.
  void a_day_passes() {
    // File systems note times by a clock that ticks slowly.
    std::this_thread::sleep_for(20ms);
    // Files get their times from the system, the commands get theirs from `clock_`. So the clock
    // is set to the real time plus 24 h, wherever it stood before.
    clock_.turn(times::now() + 24h - clock_.now());
    // Without this wait a file put next could get the same coarse time as the old ones and count
    // as a day old too.
    std::this_thread::sleep_for(20ms);
  }

  template <class Answer>
  Answer call(const char* command, const Json& arguments) {
    return record::from_json<Answer>(commands_.find(command)->body(app_, arguments).value()).value();
  }
  JunkSummary scan() { return call<JunkSummary>("scan_junk", Json::Object()); }
  CleanTally clean(const std::vector<std::string>& paths) {
    return call<CleanTally>("clean_junk", Json::Object{{"filePaths", record::to_json(paths)}});
  }

  /// In memory: so many files would wait for whoever else uses the disk.
  const PrivateFolder folder_{"/dev/shm"};
  // These come after `folder_` because members are initialised in the order of their declaration.
  const path temporary_ = folder_.path() / "tmp", logs_ = folder_.path() / "log";
  cleanup::JunkFolders folders_{{temporary_, temporary_}, {logs_}};
  TestClock clock_;
  std::vector<Json> told_;
  shell::Commands commands_;
  shell::App app_{{}, {}, {}, std::make_unique<shell::WindowlessDesktop>([this](const Json& shown) {
                    told_.push_back(*shown.find("payload"));
                  })};
};

TEST_F(Junk, OnlyWhatIsOldOursAndUnusedGoes) {
  constexpr int kOld = 20'000;
  // The first 100 files hold 5 bytes each and the rest none, which makes the 500 bytes freed
  // below.
  for (int i = 0; i < kOld; ++i) put(temporary_ / std::to_string(i), i < 100 ? "12345" : "");
  const path used = put(temporary_ / "used"), swapped = put(temporary_ / "swapped");
  const path anothers = put(temporary_ / "anothers"), hidden = put(temporary_ / ".X0-lock");
  const path treasure = put(folder_.path() / "treasure");
  const path link = temporary_ / "link", below = temporary_ / "below";
  std::filesystem::create_symlink(treasure, link);
  std::filesystem::create_directory(below);
  // Only a true root can give a file away.
  if (::chown(anothers.c_str(), 1, 1) != 0) std::filesystem::remove(anothers);
  a_day_passes();
  const path fresh = put(temporary_ / "fresh"), unpacked = put(temporary_ / "unpacked");
  // It came after the day had passed but claims to be very old, as unpacked files do. It must
  // stay, so the modification time alone cannot decide.
  files::set_modified(*files::open_regular(unpacked), times::now() - 10000h).value();

  const JunkSummary junk = scan();
  // The two beyond `kOld` are `used` and `swapped`. The hidden file, the link, the folder and
  // another user's file are not counted.
  EXPECT_EQ(junk.total_files, kOld + 2u);
  EXPECT_EQ(junk.total_size_bytes, 5 * (100 + 2u));
  // `fresh` and `unpacked`, 5 bytes each.
  EXPECT_EQ(junk.recent_bytes, 10u);
  std::vector<std::string> paths;
  for (const auto& file : junk.files) paths.push_back(file.path);

  // The open file has to live until the clean is over, for that is what makes `used` a file in
  // use.
  const OpenFile reader = files::open_regular(used).value();
  // The listed path now leads to a file outside the folder. The clean must look again and not
  // follow it.
  std::filesystem::remove(swapped);
  std::filesystem::create_symlink(treasure, swapped);
  const auto start = std::chrono::steady_clock::now();
  const CleanTally cleaned = clean(paths);
  const auto taken = std::chrono::steady_clock::now() - start;
  EXPECT_EQ(record::write(cleaned),
            R"({"files_cleaned":20000,"bytes_freed":500,"files_left":2,"bytes_left":5})");
  EXPECT_EQ(told_.back(), record::to_json(cleaned));
  // Progress is told at most every 100 ms, plus the final tally: a clean of 250 ms may tell 3
  // times.
  EXPECT_LE(told_.size(), static_cast<std::size_t>(taken / 100ms) + 1);

  for (const path& kept : {used, swapped, hidden, treasure, link, below, fresh, unpacked}) {
    EXPECT_TRUE(exists(kept)) << kept;
  }
  const auto left = std::distance(std::filesystem::directory_iterator(temporary_), {});
  // `treasure` lies outside this folder, so 7 of the 8 kept paths are here, and `anothers` if it
  // could be given away.
  EXPECT_EQ(left, exists(anothers) ? 8 : 7);
}

// Logs are `a.LOG` and `kern.Old`, 3 + 2 bytes: the ending counts in any case of letters, and
// `.Old` makes a log only in the log folder. `kern.log.1` and `syslog` are in no category.
TEST_F(Junk, IsSortedIntoTemporaryFilesAndLogs) {
  put(temporary_ / "a.LOG", "123");
  put(temporary_ / "old.1", "1");
  put(logs_ / "kern.Old", "12");
  put(logs_ / "kern.log.1", "1234");
  put(logs_ / "syslog", "1234");
  // The byte 0xff never occurs in UTF-8, so this name is no text that JSON could carry.
  put(temporary_ / "no text \xff", "1234");
  a_day_passes();
  const JunkSummary junk = scan();
  EXPECT_EQ(record::write(junk.categories),
            R"([{"name":"Log Files","file_count":2,"size_bytes":5,"folder_count":0},)"
            R"({"name":"Temporary Files","file_count":1,"size_bytes":1,"folder_count":0}])");
  EXPECT_EQ(junk.recent_bytes, 0u);
}

TEST_F(Junk, AFileCountsAsNoMoreThanItTakesOnTheDisk) {
  const path holes = put(temporary_ / "holes");
  // The file now claims 10 GiB but has hardly any blocks on the disk.
  std::filesystem::resize_file(holes, 10ull << 30);
  a_day_passes();
  EXPECT_LT(scan().total_size_bytes, 1ull << 20);
  EXPECT_LT(clean({holes}).bytes_freed, 1ull << 20);
  EXPECT_FALSE(exists(holes));
}

TEST_F(Junk, ACleanTrustsNoList) {
  const path below = temporary_ / "below";
  std::filesystem::create_directory(below);
  const path deep = put(below / "deep"), changed = put(temporary_ / "changed");
  const path outside = put(folder_.path() / "outside");
  a_day_passes();
  // The write gives it a new time, less than a day before the turned clock, so it is left with its
  // 6 bytes.
  std::ofstream(changed, std::ios::app) << "6";
  const CleanTally cleaned = clean({temporary_, below, temporary_ / "missing", outside,
                                    temporary_ / "../outside", "relative", "", changed, deep});
  // Only `deep` goes and only `changed` counts as left. Folders, missing files and paths outside
  // are in neither number.
  EXPECT_EQ(record::write(cleaned), R"({"files_cleaned":1,"bytes_freed":5,"files_left":1,"bytes_left":6})");
  EXPECT_TRUE(exists(outside));
  EXPECT_FALSE(exists(deep));

  told_.clear();
  EXPECT_EQ(record::write(clean({})), R"({"files_cleaned":0,"bytes_freed":0,"files_left":0,"bytes_left":0})");
  // Even a clean of nothing tells its tally once.
  EXPECT_THAT(told_, testing::SizeIs(1));
}

}  // namespace

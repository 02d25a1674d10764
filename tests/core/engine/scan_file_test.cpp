/*
 * Puts files of known content before the examiners and checks what a look at them yields, one at a
 * time and many at once. A test writes into a private folder, calls engine::scan_file or
 * engine::scan_files, and compares hashes, threat, verdict and the flags that tell how complete
 * the look was. The calls share one Examiners value, and tests steer a scan by changing it
 * beforehand: a further engine, a stop token, no rules. Exclusions reach the scan through the
 * store that this value points to.
 */
#include "engine/scan_file.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "db/database.h"
#include "db/exclusions.h"
#include "engine/ai.h"
#include "engine/cache.h"
#include "engine/yara.h"
#include "harmful_files.h"
#include "private_folder.h"
#include "program_fixture.h"
#include "zip_fixture.h"

namespace {

using engine::FileScanResult;

class ScanFile : public testing::Test {
 protected:
  std::filesystem::path write(const std::string& name, const std::string& content) {
    const auto path = folder_.path() / name;
    files::replace(path, content).value();
    return path;
  }
  FileScanResult scan(const std::filesystem::path& path) { return engine::scan_file(path, examiners_); }

  // The order matters: the store, the rules and the classifier are built from paths in the folder,
  // and examiners_ holds plain pointers to all three. Being declared last, it is also the first to
  // go.
  PrivateFolder folder_;
  std::shared_ptr<db::Database> store_ = db::Database::open(folder_.path()).value();
  const engine::YaraEngine rules_{folder_.path() / "rules"};
  const engine::AiEngine classifier_{folder_.path() / "models"};
  engine::Examiners examiners_{.store = store_.get(), .rules = &rules_, .classifier = &classifier_};
};

TEST_F(ScanFile, TheFirstExaminerThatFindsSomethingIsBelieved) {
  const std::string plain(8192, 'a');
  const ProgramFixture packed{{{"a", plain, 0xe0000020}, {"b", plain}}, {}, 0x20000};
  // The bare batch file and the same file in an archive must give the same name, severity and
  // verdict, so packing it changes nothing about the finding.
  const struct {
    const char* file;
    std::string content;
    const char *name, *severity, *type, *verdict;
  } cases[] = {
      {"test.bat", eicar(), "Malware.Known.Signature", "critical", "Malware", "malicious"},
      {"run.bat", kSuspiciousScript, "YARA.Suspicious.Batch.Download", "medium", "Suspicious", "suspicious"},
      {"run.zip", zip_fixture({{"run.bat", kSuspiciousScript}}), "YARA.Suspicious.Batch.Download", "medium",
       "Suspicious", "suspicious"},
      {"tool.exe", packed.bytes(), "Heuristic.Packed.Suspicious", "medium", "Heuristic", "suspicious"},
  };
  for (const auto& [file, content, name, severity, type, verdict] : cases) {
    const auto path = write(file, content);
    const FileScanResult result = scan(path);
    // An assertion that ends the test, since the lines below reach into the threat.
    ASSERT_TRUE(result.threat) << file;
    EXPECT_EQ(result.threat->name, name);
    EXPECT_EQ(result.threat->severity, severity) << file;
    EXPECT_EQ(result.threat->threat_type, type) << file;
    EXPECT_EQ(result.threat->verdict, verdict);
    // For run.zip this is the archive on the disk, not the run.bat inside it. The hashes below
    // likewise belong to the archive's own bytes.
    EXPECT_EQ(result.threat->path, path);
    EXPECT_EQ(result.hashes, hasher::hash_bytes(content));
  }
}

TEST_F(ScanFile, AThreatIsAsOldAsTheLookAtItsFile) {
  std::vector<engine::ScannedFile> files = {{write("first.com", eicar()), {}},
                                            {write("second", "plain"), {}}};
  std::string second_begins;
  // The callback is told the place of a file in the list. When the second one's turn comes, the
  // first one's look lies behind it, so the time noted here is the latest its threat may carry.
  engine::scan_files(files, examiners_, [&](std::size_t place) {
    if (place == 1) second_begins = times::rfc3339(times::now());
  });
  ASSERT_TRUE(files[0].result.threat);
  // Both times are texts of one format, so comparing them as strings compares the times.
  EXPECT_LE(files[0].result.threat->detected_at, second_begins)
      << "or it seems found after it was quarantined";
}

TEST_F(ScanFile, ManyFilesAtOnceAreWhatEachIsAlone) {
  std::vector<engine::ScannedFile> files;
  for (int i = 0; i < 120; ++i) {
    const std::string name = std::to_string(i);
    // Sizes grow from 0 bytes for i = 0 to 119 * 119 * 20 = 283,220 bytes for the last, so empty,
    // small and larger files are under way together.
    const std::string plain(static_cast<std::size_t>(i * i * 20), static_cast<char>('a' + i % 26));
    // Of the 120 entries, 12 are harmful, 12 are archives with a harmful file, 12 name a path that
    // doesn't exist and 84 are plain. The missing ones have to keep their place in the list like
    // the others.
    if (i % 10 == 1) files.push_back({write(name + ".com", eicar()), {}});
    else if (i % 10 == 2) files.push_back({write(name + ".zip", zip_fixture({{"a.com", eicar()}})), {}});
    else if (i % 10 == 3) files.push_back({folder_.path() / "gone", {}});
    else files.push_back({write(name, plain), {}});
    // The disk must fetch every second one, which then waits for others.
    if (const auto file = files::open_regular(files.back().path); i % 2 == 0 && file.ok()) {
      ::fsync(file->number());
      ::posix_fadvise(file->number(), 0, 0, POSIX_FADV_DONTNEED);
    }
  }
  // Listing the folder takes a descriptor of its own. It is counted before and after alike, so the
  // comparison still holds.
  const auto open_files = [] {
    return std::distance(std::filesystem::directory_iterator("/proc/self/fd"),
                         std::filesystem::directory_iterator());
  };
  const auto open_before = open_files();
  std::stop_source pause;
  examiners_.stop = pause.get_token();
  engine::scan_files(files, examiners_, [&](std::size_t place) {
    // The stop comes in the middle of the list, from within the scan, while files around place 60
    // may already have been opened ahead. They must be closed again when scan_files returns.
    if (place == 60) pause.request_stop();
  });
  EXPECT_EQ(open_files(), open_before) << "or a disk can't be taken out during a pause";
  EXPECT_FALSE(files[60].is_scanned);
  // An empty token can never ask for a stop, so the second call gets through the same list, which
  // by now is partly scanned.
  examiners_.stop = {};
  EXPECT_EQ(engine::scan_files(files, examiners_, [](std::size_t) {}), files.size());
  for (const auto& [path, together, is_scanned] : files) {
    EXPECT_TRUE(is_scanned);
    const FileScanResult alone = scan(path);
    EXPECT_EQ(together.hashes, alone.hashes) << path;
    EXPECT_EQ(together.verdict, alone.verdict) << path;
    // If only one of the two looks found a threat, an empty text meets a path and the comparison
    // fails. It thus checks both whether there is a threat and which file it names.
    EXPECT_EQ(together.threat ? together.threat->path : "", alone.threat ? path.native() : "") << path;
    EXPECT_EQ(together.not_checked, alone.not_checked) << path;
    EXPECT_EQ(together.fully_examined, alone.fully_examined) << path;
  }
}

TEST_F(ScanFile, LetsGoOfAFileWhileAnExaminerIsAtWork) {
  // Looks at the descriptors of its own process from inside a scan, once before and once after it
  // asks for a stop. The fields are mutable because inspect is const.
  struct Slow : engine::plugin::DetectionEngine {
    std::string display_name() const override { return "Slow"; }
    std::optional<engine::plugin::EngineFinding> inspect(const std::filesystem::path& file,
                                                         const hasher::FileHashes& hashes) const override {
      const auto is_open = [&] {
        return std::ranges::any_of(std::filesystem::directory_iterator("/proc/self/fd"),
                                   [&](const auto& each) {
                                     // A descriptor may be closed between being listed and being
                                     // read. The error code keeps that from throwing, and the
                                     // empty path it leaves doesn't equal the file.
                                     std::error_code closed;
                                     return std::filesystem::read_symlink(each, closed) == file;
                                   });
      };
      seen = hashes;
      was_open = is_open();
      somebody_ejects.request_stop();
      // Asked right after the stop, while inspect is still running: the file must be closed at
      // once and not when the engine is done.
      stayed_open = is_open();
      return std::nullopt;
    }
    mutable std::stop_source somebody_ejects;
    mutable hasher::FileHashes seen;
    // Both start as the opposite of what the test expects, so it also fails if the engine is never
    // asked.
    mutable bool was_open = false, stayed_open = true;
  };
  const auto slow = std::make_shared<Slow>();
  examiners_.engines = {slow};
  // The scan listens to the engine's own stop source, which is how a request made inside inspect
  // reaches the scan that called it.
  examiners_.stop = slow->somebody_ejects.get_token();
  examiners_.is_removable = true;
  const std::string content(300'000, 'a');
  const auto path = write("film", content);
  const OpenFile file = files::open_regular(path).value();
  ::fsync(file.number());
  ::posix_fadvise(file.number(), 0, 0, POSIX_FADV_DONTNEED);  // the disk must bring it
  // The test's own descriptor has to be gone before the scan, or the engine would take it for the
  // scan's.
  file.let_go();
  scan(path);
  EXPECT_EQ(slow->seen, hasher::hash_bytes(content));
  EXPECT_TRUE(slow->was_open);
  EXPECT_FALSE(slow->stayed_open);
}

TEST_F(ScanFile, NeverWaitsNorReadsWithoutEnd) {
  const auto pipe = folder_.path() / "pipe";
  // Opening a pipe for reading normally blocks until somebody writes to it, and nobody does here.
  // A scan that tried would hang the test.
  ASSERT_EQ(::mkfifo(pipe.c_str(), 0600), 0);
  constexpr uint64_t kLimit = 100 * 1024 * 1024;
  const auto largest = write("largest", "");
  const auto larger = write("larger", "");
  // This only sets the length and the new bytes read as zeros. The two sizes lie on either side of
  // the limit: 104,857,600 bytes are still read, one more is not.
  std::filesystem::resize_file(largest, kLimit);
  std::filesystem::resize_file(larger, kLimit + 1);

  for (const std::filesystem::path& path :
       {pipe, larger, folder_.path(), folder_.path() / "missing", std::filesystem::path("/dev/zero")}) {
    EXPECT_TRUE(scan(path).not_checked) << path;
    EXPECT_FALSE(scan(path).hashes) << path;
  }
  EXPECT_FALSE(scan(largest).not_checked);
  EXPECT_FALSE(scan(larger).readable_later) << "it will never be read";
  // It opens like a regular file, but nothing is mapped at address 0, so the first read fails.
  EXPECT_TRUE(scan("/proc/self/mem").readable_later) << "its first bytes are a read error";
}

TEST_F(ScanFile, WhatThePersonTrustsIsClean) {
  const auto file = write("test.com", eicar());
  store_->add_exclusion("file", file.native(), std::string(kEicarDigest)).value();
  EXPECT_FALSE(scan(file).threat);
  // The hashes stay empty too, although the exclusion was stored with a digest.
  EXPECT_FALSE(scan(file).hashes);

  std::filesystem::create_directory(folder_.path() / "mine");
  const auto below = write("mine/run.bat", kSuspiciousScript);
  // The same file is a threat first, which shows that the exclusion alone makes the difference
  // below.
  EXPECT_TRUE(scan(below).threat);
  store_->exclude_folder((folder_.path() / "mine").native()).value();
  EXPECT_FALSE(scan(below).threat);
  // An excluded file doesn't count as one that could not be checked.
  EXPECT_FALSE(scan(below).not_checked);
}

TEST_F(ScanFile, TellsWhetherEverythingHadItsLook) {
  const auto sound = write("sound.zip", zip_fixture({{"a.txt", "clean"}}));
  // The content is the same harmless text as in the other archive. What differs is that the entry
  // says it is encrypted, and that is enough for the look to be incomplete.
  const auto encrypted =
      write("secret.zip", zip_fixture({{.name = "a.txt", .content = "clean", .says_encrypted = true}}));
  EXPECT_TRUE(scan(sound).fully_examined);
  EXPECT_FALSE(scan(encrypted).fully_examined);
  // The archive that passed as fully examined a moment ago no longer does once an examiner is
  // missing.
  examiners_.rules = nullptr;
  EXPECT_FALSE(scan(sound).fully_examined);
}

TEST_F(ScanFile, AsksFurtherEngines) {
  // Finds a threat in whatever it is given, so a harmless text shows that the engine was asked.
  struct Other : engine::plugin::DetectionEngine {
    std::string display_name() const override { return "Other"; }
    std::optional<engine::plugin::EngineFinding> inspect(const std::filesystem::path&,
                                                         const hasher::FileHashes&) const override {
      return engine::plugin::EngineFinding{"Other.Threat", "low", "Worm", true};
    }
  };
  examiners_.engines = {std::make_shared<Other>()};
  const FileScanResult result = scan(write("file", "text"));
  ASSERT_TRUE(result.threat);
  EXPECT_EQ(result.threat->name, "Other.Threat");
  // The finding's severity is "low" and the verdict is malicious all the same: the one doesn't
  // follow from the other.
  EXPECT_EQ(result.verdict, types::Verdict::Malicious);
}

}  // namespace

// Measures real-time protection: from closing a harmful file to its quarantine, against scanning and
// quarantining it by a direct call; and unpacking 50,000 files into a watched folder against unpacking them
// beside it: realtime FOLDER
#include <algorithm>
#include <atomic>
#include <fmt/format.h>
#include <fstream>
#include <thread>
#include <unistd.h>
#include <unordered_set>

#include "db/database.h"
#include "engine/ai.h"
#include "engine/cache.h"
#include "engine/yara.h"
#include "harmful_files.h"
#include "protection/monitors/file_watcher.h"
#include "quarantine/vault.h"
#include "runs.h"

namespace {

using namespace std::chrono_literals;

constexpr int kFiles = 50'000;

/// Notes every file that is scanned.
class Witness : public engine::plugin::DetectionEngine {
 public:
  std::string display_name() const override { return "Witness"; }
  std::optional<engine::plugin::EngineFinding> inspect(const std::filesystem::path& file,
                                                       const hasher::FileHashes&) const override {
    seen_.lock_anyway()->insert(file.native());
    return std::nullopt;
  }
  // Empties the set as it counts. The guard lives until the end of the expression, so no path can
  // slip in between.
  std::size_t take_count() const { return std::exchange(*seen_.lock_anyway(), {}).size(); }
  std::size_t count() const { return seen_.lock_anyway()->size(); }

 private:
  // A set of paths, so a file scanned twice counts once.
  mutable Locked<std::unordered_set<std::string>> seen_;
};

// Members are built in the order of their declaration: the services need the store and the vault,
// the watcher needs the tasks. The callbacks hold `this`, so a Protection must stay where it was
// made.
struct Protection {
  explicit Protection(const std::filesystem::path& data)
      : store(db::Database::open(data).value()),
        vault(std::make_shared<quarantine::QuarantineVault>(data)),
        services{std::make_shared<state::AppState>(),
                 store,
                 vault,
                 engine::FileHashCache::open(*store),
                 std::make_shared<engine::YaraEngine>(data / "yara_rules"),
                 std::make_shared<engine::AiEngine>(data / "models"),
                 [this](const auto&, const std::stop_token& stop) { return ask_cloud(stop); },
                 [this](const types::Detection& found, std::string_view) { return quarantine(found); }},
        watcher(tasks, platform::FileEvents::make(tasks, {data})) {}
  // Stops the watcher and the tasks while the store, the vault and the counter that the callbacks
  // use still exist.
  ~Protection() {
    watcher.stop();
    tasks.stop();
  }

  // Holds the asking thread while the cloud is silent, until the flag is cleared or a stop is
  // requested. Either way the answer has no detections.
  Result<engine::CloudDetections> ask_cloud(const std::stop_token& stop) const {
    while (cloud_is_silent && !stop.stop_requested()) std::this_thread::sleep_for(1ms);
    return engine::CloudDetections();
  }
  bool quarantine(const types::Detection& found) const {
    const bool is_done = vault->quarantine_file(found.file, found.threat.id).ok() &&
                         store->insert_threat(found.threat, "realtime", "quarantined").ok();
    // Counted last and also after a failure: whoever waits for the number then knows that the
    // attempt is over, not that it succeeded.
    ++quarantined;
    return is_done;
  }

  std::atomic<bool> cloud_is_silent = false;
  mutable std::atomic<int> quarantined = 0;
  std::shared_ptr<db::Database> store;
  std::shared_ptr<quarantine::QuarantineVault> vault;
  scans::Services services;
  Tasks tasks;
  monitors::FileWatcher watcher;
};

void wait_until_gone(const std::filesystem::path& path) {
  while (::access(path.c_str(), F_OK) == 0) std::this_thread::sleep_for(100us);
}

void measure_quarantine(Protection& protection, const std::filesystem::path& downloads,
                        const std::filesystem::path& beside, std::string_view when) {
  std::vector<double> ours, direct;
  // The counter runs on between calls: the first call leaves 62, two for each of 31 runs.
  const int earlier = protection.quarantined;
  for (int run = 0; run < 31; ++run) {
    // The temporary stream closes the file at the end of this statement, before the clock starts.
    std::ofstream(beside / "test.com") << eicar();
    direct.push_back(milliseconds([&] {
      const auto& with = protection.services;
      const auto result = engine::scan_file(
          beside / "test.com", {with.cache.get(), with.store.get(), with.rules.get(), with.classifier.get()});
      protection.quarantine({*result.threat, result.hashes->sha256, beside / "test.com"});
    }));
    std::ofstream(downloads / "clean.sh") << "echo " << run;  // something to ask the cloud about
    // Gives the watcher time to take up the clean file, so that its question to the cloud can
    // already be open when the harmful file comes.
    std::this_thread::sleep_for(200ms);
    std::ofstream(downloads / "test.com") << eicar();
    // Worked out, not read, because the watcher may already have quarantined the file. Each
    // earlier run added 2 and this run's direct call 1: in run 3 with 62 before, 3 * 2 + 1 + 62 =
    // 69, and the wait ends at 70.
    const int before = run * 2 + 1 + earlier;
    ours.push_back(milliseconds([&] {
      while (protection.quarantined == before) std::this_thread::sleep_for(100us);
    }));
  }
  fmt::print(
      "from closing a harmful file to its quarantine{}: {:.2f} ({:.1f} ms, {:.1f} ms), at most {:.1f} ms\n",
      when, median(ours) / median(direct), median(ours), median(direct), std::ranges::max(ours));
}

void run(const std::string& command) {
  if (std::system(command.c_str()) == 0) return;
  fmt::print(stderr, "failed: {}\n", command);
  std::exit(1);
}

/// Like a project with what it is made of: many small texts and scripts.
void make_archive(const std::filesystem::path& tree, const std::filesystem::path& archive) {
  constexpr std::string_view kExtensions[] = {"txt", "js", "json", "md", "png", "html", "py", "c"};
  for (int i = 0; i < kFiles; ++i) {
    const auto folder = tree / std::to_string(i / 1000) / std::to_string(i / 20);
    if (i % 20 == 0) std::filesystem::create_directories(folder);
    std::ofstream file(folder / fmt::format("{}.{}", i, kExtensions[i % std::size(kExtensions)]));
    // File 25000 is the only harmful one. 25000 % 8 is 0, so it is a .txt.
    if (i == kFiles / 2) file << eicar();
    else
      for (int line = 0; line < i % 97 + 3; ++line) file << "line " << line << " of file " << i << '\n';
  }
  run(fmt::format("tar -C '{}' -cf '{}' .", tree.native(), archive.native()));
}

double unpack(const std::filesystem::path& archive, const std::filesystem::path& folder) {
  // Made before the clock starts, since tar -C needs an existing folder.
  std::filesystem::create_directory(folder);
  return milliseconds([&] { run(fmt::format("tar -C '{}' -xf '{}'", folder.native(), archive.native())); });
}

void measure_unpacking(const std::filesystem::path& downloads, const std::filesystem::path& beside,
                       const Witness& witness) {
  const auto archive = beside / "archive.tar";
  make_archive(beside / "tree", archive);
  // Repeats how make_archive() places the file, so both must change together: 25/1250/25000.txt.
  const auto harmful = fmt::format("{}/{}/{}.txt", kFiles / 2 / 1000, kFiles / 2 / 20, kFiles / 2);
  std::vector<double> ours, without;
  // Drops what the quarantine runs left in the witness.
  witness.take_count();
  for (int run = 0; run < 5; ++run) {
    without.push_back(unpack(archive, beside / "unpacked"));
    std::filesystem::remove_all(beside / "unpacked");
    const auto unpacked = downloads / std::to_string(run);
    // Only tar itself is timed. Scans that are still open are waited for below, before the folder
    // is removed.
    ours.push_back(unpack(archive, unpacked));
    wait_until_gone(unpacked / harmful);
    // Waits up to about 60 s for all files but the harmful one.
    for (int i = 0; i < 600 && witness.count() < kFiles - 1; ++i) std::this_thread::sleep_for(100ms);
    // The cap keeps the unsigned difference from wrapping if more files were seen; 49,990 seen
    // give 9 missed.
    const std::size_t missed = kFiles - 1 - std::min<std::size_t>(witness.take_count(), kFiles - 1);
    if (missed != 0) fmt::print("{} files were missed\n", missed);
    std::filesystem::remove_all(unpacked);
  }
  fmt::print("unpacking 50,000 files into a watched folder: {:.2f} ({:.0f} ms, {:.0f} ms)\n",
             median(ours) / median(without), median(ours), median(without));
}

}  // namespace

int main(int, char** arguments) {
  const std::filesystem::path folder = arguments[1];
  const std::filesystem::path downloads = folder / "Downloads", beside = folder / "beside";
  std::filesystem::create_directories(downloads);
  std::filesystem::create_directories(beside);
  const auto witness = std::make_shared<Witness>();
  // Added before the watcher starts, so that its count covers the watcher's scans from the first.
  engine::plugin::add(witness);
  Protection protection(folder / "data");
  protection.watcher.start_with_paths({downloads}, protection.services).value();
  measure_quarantine(protection, downloads, beside, "");
  protection.cloud_is_silent = true;
  measure_quarantine(protection, downloads, beside, " while the cloud is silent");
  // Cleared again, or questions during the unpacking would be held up in ask_cloud().
  protection.cloud_is_silent = false;
  measure_unpacking(downloads, beside, *witness);
}

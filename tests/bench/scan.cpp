// Scans a made-up tree twice, each time against a plain loop with as many threads that walks, reads, digests
// and inflates the same, without rules and store: scan TREE DATA
#include <algorithm>
#include <array>
#include <atomic>
#include <minizip/unzip.h>
#include <thread>

#include "db/database.h"
#include "engine/ai.h"
#include "engine/cache.h"
#include "engine/scan_run.h"
#include "engine/yara.h"
#include "measured.h"
#include "platform/memory.h"
#include "platform/thread_priority.h"
#include "scan_tree.h"

namespace {

using hasher::Digester;

double scan(const std::filesystem::path& tree, const std::filesystem::path& data,
            const engine::YaraEngine& rules) {
  const auto store = db::Database::open(data / "store").value();
  const auto cache = engine::FileHashCache::open(*store);
  const engine::AiEngine classifier(data / "models");
  state::AppState state;
  const engine::ScanServices services{
      state,
      *store,
      *cache,
      rules,
      classifier,
      [](const auto&, const auto&) -> Result<engine::CloudDetections> { return engine::CloudDetections(); },
      [](const auto&, auto) { return false; }};
  return seconds_of([&] { engine::run_scan({"custom", {{tree.native()}}}, services, {}); });
}

void inflate(const std::string& archive, Digester& digester, std::vector<char>& piece) {
  const unzFile zip = unzOpen64(archive.c_str());
  for (int found = unzGoToFirstFile(zip); found == UNZ_OK; found = unzGoToNextFile(zip)) {
    unzOpenCurrentFile(zip);
    while (const int size = unzReadCurrentFile(zip, piece.data(), static_cast<unsigned>(piece.size()))) {
      digester.update({piece.data(), static_cast<std::size_t>(size)});
    }
    digester.finish();
    unzCloseCurrentFile(zip);
  }
  unzClose(zip);
}

/// The second time only what rules or the classifier want to see is read, and nothing but archives digested.
double plain_loop(const std::filesystem::path& tree, const engine::YaraEngine& rules, bool first_time) {
  return seconds_of([&] {
    std::vector<std::string> paths;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(tree)) {
      if (entry.is_regular_file()) paths.push_back(entry.path());
    }
    std::atomic<std::size_t> next = 0;
    const auto work = [&] {
      platform::let_others_go_first();  // as the scan does: else a busy computer would slow the scan alone
      Digester digester;
      std::vector<char> piece(65536);
      for (std::size_t i = next++; i < paths.size(); i = next++) {
        const OpenFile file = files::open_regular(paths[i]).value();
        const uint64_t size = files::facts(file).value().size;
        const bool wanted = rules.admits(paths[i], size) || paths[i].ends_with(".exe");
        while (first_time || wanted) {
          const std::size_t read = files::read_piece(file, piece).value();
          if (first_time) digester.update({piece.data(), read});
          if (read < piece.size()) break;
        }
        if (first_time) digester.finish();
        if (paths[i].ends_with(".zip")) inflate(paths[i], digester, piece);
      }
    };
    std::vector<std::jthread> threads;
    for (unsigned i = 0; i < std::thread::hardware_concurrency(); ++i) threads.emplace_back(work);
  });
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 3) return 1;
  platform::give_back_large_blocks();  // as the program does
  const std::filesystem::path tree = arguments[1];
  const std::filesystem::path data = arguments[2];
  ScanTree::make(tree);
  const engine::YaraEngine rules(data / "yara_rules");
  measure([&] { return plain_loop(tree, rules, true); });  // whatever fits is in memory for both

  // The scan remembers no file of the last minute, and the tree may have been made just now.
  const auto made = std::filesystem::last_write_time(tree.native() + ".made");
  std::this_thread::sleep_until(made + std::chrono::minutes(1));

  constexpr int kRounds = 3;
  std::array<Measured, 2> ours{kNotMeasured, kNotMeasured};
  std::array<Measured, 2> yardstick{kNotMeasured, kNotMeasured};
  for (int round = 0; round < kRounds; ++round) {
    std::filesystem::remove_all(data / "store");
    for (const std::size_t time : {0, 1}) {
      yardstick[time] = best_of(yardstick[time], measure([&] { return plain_loop(tree, rules, time == 0); }));
      ours[time] = best_of(ours[time], measure([&] { return scan(tree, data, rules); }));
    }
  }
  for (const std::size_t time : {0, 1}) {
    fmt::print("{} scan of 200,000 files: {:.2f} ({:.2f} s, {:.2f} s), with {:.0f} MiB at most\n",
               time == 0 ? "first" : "second", ours[time].seconds / yardstick[time].seconds,
               ours[time].seconds, yardstick[time].seconds, ours[time].mebibytes);
  }
  return 0;
}

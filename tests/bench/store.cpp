// Measures the store, each case against its yardstick in the same run. Works in the current home's folder.
#include <filesystem>
#include <fmt/format.h>
#include <fstream>
#include <sys/stat.h>
#include <thread>
#include <vector>

#include "db/database.h"
#include "db/exclusions.h"
#include "db/file_hash_cache.h"
#include "runs.h"

namespace {

/// The medians of two kinds of work that take turns.
template <class Ours, class Yardstick>
void compare(std::string_view name, int runs, Ours ours, Yardstick yardstick) {
  std::vector<double> our_times, their_times;
  // The two take turns, so that a slow spell of the machine falls on both and not on one alone. A
  // ratio above 1 means that ours took longer than its yardstick.
  for (int run = 0; run < runs; ++run) {
    our_times.push_back(milliseconds(ours));
    their_times.push_back(milliseconds(yardstick));
  }
  const double our_time = 1000 * median(our_times);
  const double their_time = 1000 * median(their_times);
  fmt::print("{}: {:.2f} ({:.0f} µs, {:.0f} µs)\n", name, our_time / their_time, our_time, their_time);
}

void read_the_last_page(db::Database& store) {
  // kRows has to be a multiple of kChunk, or the last chunk would run past it. Here it makes 300
  // chunks of 1,000 rows.
  constexpr int kRows = 300'000, kChunk = 1'000, kPage = 500;
  for (int row = 0; row < kRows; row += kChunk) {
    std::vector<std::pair<std::string, db::CacheEntry>> chunk;
    for (int i = row; i < row + kChunk; ++i) {
      chunk.push_back({fmt::format("/home/someone/Documents/project {}/notes/{}.txt", i % 977, i),
                       {std::string(64, 'a'), std::string(32, 'b'), i, 1, i}});
    }
    store.upsert_cache_entries(chunk).value();
  }
  // Position 299,500 against position 0, with 500 paths each: were the cost of a page to grow with
  // its position, the ratio would rise well above 1.
  compare(
      "hash cache, last page of 300,000 rows against the first", 201,
      [&] { store.cache_paths_after(kRows - kPage, kPage).value(); },
      [&] { store.cache_paths_after(0, kPage).value(); });
}

/// As in a scan: several threads, each with files of its own.
void look_up_exclusions(db::Database& store, const std::filesystem::path& folder) {
  constexpr int kThreads = 4, kFiles = 100, kRounds = 50;
  for (int i = 0; i < 100; ++i)
    store.exclude_folder(fmt::format("{}/excluded {}", folder.string(), i)).value();

  std::vector<std::filesystem::path> files;
  for (int i = 0; i < kThreads * kFiles; ++i) {
    files.push_back(folder / fmt::format("a file to scan {}.txt", i));
    // The file has to exist, for a stat that fails aborts the run. It may be empty, as stat needs
    // no content.
    std::ofstream{files.back()};
  }
  // Turns a look-up into one piece of work to time. look_at is captured by copy because the result
  // outlives this call. The vector's end joins the threads, so the time includes starting them and
  // waiting for the last.
  const auto on_every_thread = [&](auto look_at) {
    return [&files, look_at] {
      std::vector<std::jthread> threads;
      for (int thread = 0; thread < kThreads; ++thread) {
        threads.emplace_back([&files, look_at, thread] {
          // 4 threads × 50 rounds × 100 files are the 20,000 look-ups. Thread 2 goes over files
          // 200 to 299 fifty times and shares none with another.
          for (int i = 0; i < kRounds * kFiles; ++i) look_at(files[thread * kFiles + i % kFiles]);
        });
      }
    };
  };
  compare("20,000 look-ups of an exclusion against as many stat", 51, on_every_thread([&](const auto& file) {
            if (store.is_excluded_path(file)) std::abort();
          }),
          on_every_thread([](const auto& file) {
            struct stat facts;
            if (stat(file.c_str(), &facts) != 0) std::abort();
          }));
}

}  // namespace

int main() {
  const std::filesystem::path folder = std::filesystem::path(std::getenv("HOME")) / "store";
  const auto store = db::Database::open(folder).value();
  read_the_last_page(*store);
  look_up_exclusions(*store, folder);
}

/*
 * Runs ScanWorkers over 64 queued files with a callback that holds a one-file call until as many
 * calls run at once as there are hardware threads. The results are then taken with next() until it
 * gives an empty batch, and the paths must come back in the order they were added.
 */
#include "engine/scan_workers.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

#include "soon.h"

namespace {

using namespace std::chrono_literals;

TEST(ScanWorkers, SpreadFilesThatTakeLongOverAllThreadsAndKeepTheirOrder) {
  // hardware_concurrency() may return 0, and a count of 0 would never be matched by busy.
  const unsigned threads = std::max(1u, std::thread::hardware_concurrency());
  constexpr uint64_t kFiles = 64;
  std::atomic<unsigned> busy = 0;
  std::atomic<bool> were_all_busy = false;
  engine::ScanWorkers workers([&](auto files, uint64_t number, const auto&) -> std::size_t {
    if (files.size() > 1) return number == 0 ? 1 : 0;  // all but the first take long
    if (++busy == threads) were_all_busy = true;
    EXPECT_TRUE(soon([&] { return were_all_busy.load(); }));
    --busy;
    return 1;
  });
  engine::FoundFiles files;
  files.enter("/");
  for (uint64_t i = 0; i < kFiles; ++i) files.add(std::to_string(i));
  workers.add(std::move(files));
  workers.end();
  ASSERT_TRUE(workers.start().ok());
  uint64_t given = 0;
  for (auto done = workers.next({}); !done.empty(); done = workers.next({})) {
    for (const auto& file : done) EXPECT_EQ(file.path, "/" + std::to_string(given++));
  }
  EXPECT_EQ(given, kFiles);
}

}  // namespace

/*
 * Checks that look_anywhere gives up on a look that hangs but not on one that is working, and that
 * too many hanging looks at one place block new ones there alone.
 */
#include <atomic>
#include <gtest/gtest.h>
#include <stdexcept>
#include <thread>

#include "platform/answering.h"
#include "soon.h"

namespace {

using namespace std::chrono_literals;
using platform::look_anywhere;

/// The system answers there as another computer does.
const std::filesystem::path kElsewhere = "/proc/self";

TEST(LookAnywhere, WaitsForWorkAndNotForWhatHangs) {
  const auto breaks_off = [](auto) -> int { throw std::runtime_error("broken"); };
  EXPECT_EQ(look_anywhere<int>(kElsewhere, breaks_off, {}), std::nullopt);
  // This keeps the processor busy for 3 s against a limit of 2 s and is still answered, so time
  // spent working does not count as hanging.
  const auto works = [](auto) {
    const auto end = std::chrono::steady_clock::now() + 3s;
    while (std::chrono::steady_clock::now() < end) {
    }
    return 7;
  };
  EXPECT_EQ(look_anywhere<int>(kElsewhere, works, {}, 2s), 7);

  // Shared, because the hanging looks go on after their callers gave up and may outlive this
  // scope.
  const auto answer = std::make_shared<std::atomic<bool>>(false);
  const auto hangs = [answer](auto) {
    answer->wait(false);
    return 7;
  };
  std::vector<std::jthread> waiting;
  for (int i = 0; i < 8; ++i)
    waiting.emplace_back([&] { EXPECT_EQ(look_anywhere<int>(kElsewhere, hangs, {}, 1s), std::nullopt); });
  // Joins the eight callers, so all of them have given up before the next look.
  waiting.clear();
  const auto quick = [](auto) { return 7; };
  EXPECT_TRUE(soon([&] { return !look_anywhere<int>(kElsewhere, quick, {}); })) << "enough hangs there";
  EXPECT_EQ(look_anywhere<int>("/", quick, {}), 7);
  *answer = true;
  answer->notify_all();
  EXPECT_TRUE(soon([&] { return look_anywhere<int>(kElsewhere, quick, {}) == 7; }));
}

}  // namespace

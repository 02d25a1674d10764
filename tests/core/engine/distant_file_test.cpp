/*
 * Checks that a look which throws yields no value instead of an exception, and that the same path
 * can be looked at again afterwards.
 */
#include "engine/distant_file.h"

#include <gtest/gtest.h>
#include <stdexcept>

namespace {

TEST(DistantFile, ALookThatBreaksOffKeepsNobodyWaiting) {
  const auto look = [](const std::stop_token&) -> int { throw std::runtime_error("broken"); };
  EXPECT_EQ(engine::look_at_distant<int>("/file", look, {}), std::nullopt);
  const auto other = [](const std::stop_token&) { return 7; };
  EXPECT_EQ(engine::look_at_distant<int>("/file", other, {}), 7);
}

}  // namespace

/*
 * Compares MD5 digests computed for many texts at once with `hasher::md5_bytes` on each text
 * alone, for the register widths this machine offers.
 */
#include "base/md5_lanes.h"

#include <gtest/gtest.h>
#include <random>

#include "base/hasher.h"
#include "random_bytes.h"

namespace {

using hasher::Registers;

TEST(Md5Lanes, AgreeWithTheLibraryForEveryMixOfLengths) {
  const std::string bytes = random_bytes(200'000);
  const unsigned seed = std::random_device()();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  const auto below = [&](std::size_t limit) { return random() % limit; };

  std::vector<std::vector<std::string_view>> mixes(1);
  // Lengths 0 to 260 cross several ends of 64-byte blocks. Padding needs at least 9 bytes, so 55
  // bytes fit one block and 56 take two.
  for (std::size_t size = 0; size <= 260; ++size)
    mixes[0].push_back(std::string_view(bytes).substr(size, size));
  for (int i = 0; i < 400; ++i) {
    // The added 1 keeps `longest` from being 0, by which `below` would divide. Offset and length
    // are each under 100,000, so a text stays inside `bytes`.
    const std::size_t longest = 1 + below(i % 10 == 0 ? 100'000 : 3000);
    mixes.emplace_back(below(50));
    for (std::string_view& content : mixes.back())
      content = std::string_view(bytes).substr(below(100'000), below(longest));
  }
  for (const auto& contents : mixes) {
    for (const Registers registers : {Registers::None, Registers::Avx2, Registers::Avx512}) {
      if (registers > hasher::widest_registers()) continue;
      const auto digests = hasher::md5_of_each(contents, registers);
      ASSERT_EQ(digests.size(), contents.size());
      for (std::size_t i = 0; i < contents.size(); ++i)
        ASSERT_EQ(digests[i], hasher::md5_bytes(contents[i])) << contents[i].size() << " bytes";
    }
  }
}

}  // namespace

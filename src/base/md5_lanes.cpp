/*
 * Computes the MD5 digests of many contents at once, one content in each lane of a vector
 * register. md5_of_each() decides whether that pays and sorts the contents; Lanes deals them out,
 * refills a lane when its content is through and adds the padding; take_blocks() runs the MD5
 * steps on all lanes together. Lanes and the block function share the state and the read
 * positions. Words are copied between memory and registers unchanged, which suits MD5 because x86
 * is little-endian.
 */
#include "base/md5_lanes.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <functional>
#include <numeric>
#include <utility>

#include "base/hasher.h"

#pragma GCC diagnostic ignored "-Wpsabi"  // every function that takes a register is inlined

namespace hasher {

namespace {

// Fits the widest register. With 8 lanes the second half of each row in State stays unused.
constexpr std::size_t kMostLanes = 16;
constexpr std::size_t kBlock = 64;
using Byte = unsigned char;

/// The same word of every lane's digest stands side by side, so that a register takes them at once.
using State = std::array<std::array<uint32_t, kMostLanes>, 4>;

/// Where each lane reads next.
using Positions = std::array<const Byte*, kMostLanes>;
/// Takes `blocks` blocks into every lane, and moves the positions on.
using TakeBlocks = void (*)(State& state, Positions& next, std::size_t blocks);

template <int lanes>
struct Register {
  using Words [[gnu::vector_size(lanes * 4)]] = uint32_t;
};

template <class Words>
[[gnu::always_inline]] inline Words turned_left(Words words, int bits) {
  // Needs bits from 1 to 31, as a shift by 32 is undefined; kTurns stays between 4 and 23.
  return (words << bits) | (words >> (32 - bits));
}

/// Reads as many words from every lane as there are lanes, and turns rows into columns: afterwards rows[i]
/// has word i of each lane. Each step shuffles the first half of the rows into the second, like a deck of
/// cards.
template <class Words, std::size_t... column>
[[gnu::always_inline]] inline void read_columns(Words* rows, const Positions& next, std::size_t offset,
                                                std::index_sequence<column...>) {
  constexpr int kLanes = sizeof...(column);
  for (int lane = 0; lane < kLanes; ++lane) std::memcpy(&rows[lane], next[lane] + offset, sizeof(Words));
  // Each step rotates the joined bits of row and column number by one place, so log2(kLanes) steps
  // swap the two: 3 steps for 8 lanes, 4 for 16. The number of lanes must be a power of two.
  for (int step = 1; step < kLanes; step *= 2) {
    std::array<Words, kLanes> before;
    std::copy_n(rows, kLanes, before.begin());
    for (int i = 0; i < kLanes / 2; ++i) {
      const Words first = before[i], second = before[i + kLanes / 2];
      // For 8 lanes the indices are 0, 8, 1, 9, 2, 10, 3, 11, where 8 and up mean `second`; the
      // next row takes 4, 12, 5, 13 and so on.
      rows[2 * i] = __builtin_shufflevector(first, second, (column / 2 + column % 2 * kLanes)...);
      rows[2 * i + 1] =
          __builtin_shufflevector(first, second, (kLanes / 2 + column / 2 + column % 2 * kLanes)...);
    }
  }
}

template <int lanes, class Words>
[[gnu::always_inline]] inline void read_block(std::array<Words, 16>& words, Positions& next) {
  // 16 lanes read the block in one go, 8 lanes in two: words 0 to 7 at offset 0, then words 8 to
  // 15 at offset 32.
  for (int first = 0; first < 16; first += lanes) {
    read_columns(&words[first], next, static_cast<std::size_t>(first) * 4, std::make_index_sequence<lanes>());
  }
  for (int lane = 0; lane < lanes; ++lane) next[lane] += kBlock;
}

// The added constants of the MD5 standard, one for each of the 64 steps.
constexpr std::array<uint32_t, 64> kConstants = {
    0xd76aa478, 0xe8c7b756, 0x242070db, 0xc1bdceee, 0xf57c0faf, 0x4787c62a, 0xa8304613, 0xfd469501,
    0x698098d8, 0x8b44f7af, 0xffff5bb1, 0x895cd7be, 0x6b901122, 0xfd987193, 0xa679438e, 0x49b40821,
    0xf61e2562, 0xc040b340, 0x265e5a51, 0xe9b6c7aa, 0xd62f105d, 0x02441453, 0xd8a1e681, 0xe7d3fbc8,
    0x21e1cde6, 0xc33707d6, 0xf4d50d87, 0x455a14ed, 0xa9e3e905, 0xfcefa3f8, 0x676f02d9, 0x8d2a4c8a,
    0xfffa3942, 0x8771f681, 0x6d9d6122, 0xfde5380c, 0xa4beea44, 0x4bdecfa9, 0xf6bb4b60, 0xbebfbc70,
    0x289b7ec6, 0xeaa127fa, 0xd4ef3085, 0x04881d05, 0xd9d4d039, 0xe6db99e5, 0x1fa27cf8, 0xc4ac5665,
    0xf4292244, 0x432aff97, 0xab9423a7, 0xfc93a039, 0x655b59c3, 0x8f0ccc92, 0xffeff47d, 0x85845dd1,
    0x6fa87e4f, 0xfe2ce6e0, 0xa3014314, 0x4e0811a1, 0xf7537e82, 0xbd3af235, 0x2ad7d2bb, 0xeb86d391,
};
// One row for each round; the four turns repeat within it.
constexpr std::array<std::array<int, 4>, 4> kTurns = {
    {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}}};

template <int lanes>
[[gnu::always_inline]] inline void take_blocks(State& state, Positions& next, std::size_t blocks) {
  using Words = typename Register<lanes>::Words;
  std::array<Words, 4> sum;
  for (int i = 0; i < 4; ++i) std::memcpy(&sum[i], state[i].data(), sizeof(Words));
  for (; blocks > 0; --blocks) {
    std::array<Words, 16> words;
    read_block<lanes>(words, next);
    auto [a, b, c, d] = sum;
#pragma GCC unroll 64
    for (int i = 0; i < 64; ++i) {
      // With the loop unrolled, i is known in each copy, so these choices can be settled at
      // compile time.
      const int round = i / 16;
      // Rounds 0 and 1 use a shorter form of the standard's selection: d ^ (b & (c ^ d)) equals (b
      // & c) | (~b & d).
      const Words mixed = round == 0   ? d ^ (b & (c ^ d))
                          : round == 1 ? c ^ (d & (b ^ c))
                          : round == 2 ? b ^ c ^ d
                                       : c ^ (b | ~d);
      // Each round reads the 16 words in its own order. Step 17 is in round 1: 5 * 17 + 1 = 86,
      // and 86 % 16 is word 6.
      const int word = round == 0 ? i : round == 1 ? 5 * i + 1 : round == 2 ? 3 * i + 5 : 7 * i;
      const Words turned = turned_left(a + mixed + words[word % 16] + kConstants[i], kTurns[round][i % 4]);
      // The four values change roles. The order matters: c must get the old b before `turned` is
      // added to b.
      a = d;
      d = c;
      c = b;
      b += turned;
    }
    sum[0] += a;
    sum[1] += b;
    sum[2] += c;
    sum[3] += d;
  }
  for (int i = 0; i < 4; ++i) std::memcpy(state[i].data(), &sum[i], sizeof(Words));
}

// Compiled for AVX-512 whatever the build's general target is, so it may run only on a processor
// that has it.
[[gnu::target("avx512f")]] void md5_in_16(State& state, Positions& next, std::size_t blocks) {
  take_blocks<16>(state, next, blocks);
}
[[gnu::target("avx2")]] void md5_in_8(State& state, Positions& next, std::size_t blocks) {
  take_blocks<8>(state, next, blocks);
}

/// Contents on their way through the lanes.
class Lanes {
 public:
  // `count` must be the number of lanes that `take_blocks` works on.
  Lanes(TakeBlocks take_blocks, std::size_t count) : take_blocks_(take_blocks), lanes_(count) {}

  /// Calls `done` with the number and the digest of each content. A lane that is through takes the next one.
  template <class Done>
  void hash(std::span<const std::string_view> contents, std::span<const std::size_t> order, Done done) {
    std::size_t begun = 0;
    const auto begin_next = [&](std::size_t lane) {
      lanes_[lane].is_busy = begun < order.size();
      if (!lanes_[lane].is_busy) return;
      const std::size_t content = order[begun++];
      begin(lane, content, contents[content]);
    };
    for (std::size_t lane = 0; lane < lanes_.size(); ++lane) begin_next(lane);
    // Takes as many blocks as the lane with the fewest has left, so that no lane reads past its
    // end. With 10 and 4 blocks left, both take 4; then the second goes on to its padding while
    // the first has 6.
    while (const std::size_t blocks = blocks_for_all()) {
      take_blocks_(state_, next_, blocks);
      for (std::size_t lane = 0; lane < lanes_.size(); ++lane) {
        if (!lanes_[lane].is_busy) continue;
        lanes_[lane].blocks -= blocks;
        // A lane runs out twice: first of whole blocks, when to_last_blocks() switches it to the
        // padding, then of the padding, when its digest is ready.
        if (lanes_[lane].blocks > 0 || to_last_blocks(lane)) continue;
        // Must come before begin_next(), which overwrites the lane's state and content number.
        done(lanes_[lane].content, digest(lane));
        begin_next(lane);
      }
    }
  }

 private:
  struct Lane {
    bool is_busy = false;
    std::size_t content = 0;
    /// How many follow where it reads now.
    std::size_t blocks = 0;
    /// What stands behind the last whole block, and the padding.
    std::array<Byte, 2 * kBlock> last;
    std::size_t last_blocks = 0;
  };

  void begin(std::size_t lane, std::size_t number, std::string_view content) {
    constexpr std::array<uint32_t, 4> kFirstState = {0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476};
    const std::string_view rest = content.substr(content.size() / kBlock * kBlock);
    Lane& begun = lanes_[lane];
    begun.content = number;
    begun.blocks = content.size() / kBlock;
    // The padding needs a byte 0x80 and 8 bytes of length. A rest of 55 bytes gives 64 and fits
    // one block; 56 gives 65 and needs two.
    begun.last_blocks = rest.size() + 1 + sizeof(uint64_t) <= kBlock ? 1 : 2;
    begun.last.fill(0);
    rest.copy(reinterpret_cast<char*>(begun.last.data()), rest.size());
    begun.last[rest.size()] = 0x80;
    const uint64_t bits = uint64_t{content.size()} * 8;
    std::memcpy(&begun.last[begun.last_blocks * kBlock - sizeof bits], &bits, sizeof bits);
    for (std::size_t word = 0; word < state_.size(); ++word) state_[word][lane] = kFirstState[word];
    // Points into the caller's content, which must stay alive until hash() returns.
    next_[lane] = reinterpret_cast<const Byte*>(content.data());
    // A content under 64 bytes has no whole block. Going on at once keeps the rule that a busy
    // lane has at least one block to take.
    if (begun.blocks == 0) to_last_blocks(lane);
  }

  /// False when they were taken already.
  bool to_last_blocks(std::size_t lane) {
    Lane& ending = lanes_[lane];
    // Setting last_blocks to 0 is what makes the second call return false.
    ending.blocks = std::exchange(ending.last_blocks, 0);
    next_[lane] = ending.last.data();
    return ending.blocks > 0;
  }

  /// How many blocks each busy lane can take; 0 when none is. The others read along with one of them.
  std::size_t blocks_for_all() {
    std::size_t blocks = 0;
    const Byte* readable = nullptr;
    for (std::size_t lane = 0; lane < lanes_.size(); ++lane) {
      if (!lanes_[lane].is_busy) continue;
      readable = next_[lane];
      // 0 means that no busy lane was seen yet, since busy lanes have at least one block.
      blocks = blocks == 0 ? lanes_[lane].blocks : std::min(blocks, lanes_[lane].blocks);
    }
    for (std::size_t lane = 0; lane < lanes_.size(); ++lane) {
      // The block function reads from all lanes, idle ones too, so they need a pointer with enough
      // blocks behind it. Their state becomes meaningless, but begin() resets it before the next
      // use.
      if (!lanes_[lane].is_busy) next_[lane] = readable;
    }
    return blocks;
  }

  std::string digest(std::size_t lane) const {
    std::array<uint32_t, 4> words;
    for (std::size_t word = 0; word < words.size(); ++word) words[word] = state_[word][lane];
    return hex_lower({reinterpret_cast<const char*>(words.data()), sizeof words});
  }

  const TakeBlocks take_blocks_;
  State state_{};
  Positions next_{};
  // Must not be resized while hashing: next_ may point into the `last` of a lane.
  std::vector<Lane> lanes_;
};

}  // namespace

Registers widest_registers() {
  static const Registers widest = __builtin_cpu_supports("avx512f") ? Registers::Avx512
                                  : __builtin_cpu_supports("avx2")  ? Registers::Avx2
                                                                    : Registers::None;
  return widest;
}

// Digests come back in the order of the contents. The processor must support `registers`;
// widest_registers() tells what it has.
std::vector<std::string> md5_of_each(std::span<const std::string_view> contents, Registers registers) {
  std::vector<std::string> digests(contents.size());
  std::size_t bytes = 0;
  for (const std::string_view content : contents) bytes += content.size();
  std::vector<std::size_t> longest_first(contents.size());
  std::iota(longest_first.begin(), longest_first.end(), 0);
  // Starting with the longest keeps a long content from running alone at the end, with the other
  // lanes idle.
  std::ranges::sort(longest_first, std::greater(), [&](std::size_t i) { return contents[i].size(); });

  // With work for fewer lanes, one content after the other is faster.
  constexpr std::size_t kLeastBusy = 3;
  // The longest content occupies one lane throughout, so bytes divided by its size tells how many
  // lanes have work on average. Sizes 1000, 500 and 400 make 1900, less than 3000, and go one by
  // one. The check for empty must precede front().
  if (registers == Registers::None || contents.empty() ||
      bytes < kLeastBusy * contents[longest_first.front()].size()) {
    std::ranges::transform(contents, digests.begin(), md5_bytes);
    return digests;
  }
  Lanes lanes = registers == Registers::Avx512 ? Lanes(md5_in_16, 16) : Lanes(md5_in_8, 8);
  lanes.hash(contents, longest_first,
             [&](std::size_t i, std::string digest) { digests[i] = std::move(digest); });
  return digests;
}

}  // namespace hasher

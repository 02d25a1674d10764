// Searches a made-up tree of 200,000 files and 4 GiB for duplicates and for the largest files, against plain
// loops on one thread: file-searches FOLDER
#include <array>
#include <filesystem>
#include <map>
#include <queue>
#include <random>

#include "base/hasher.h"
#include "cleanup/duplicates.h"
#include "cleanup/large_files.h"
#include "measured.h"

namespace {

namespace fs = std::filesystem;

constexpr uint64_t kSmallest = 100 * 1024;
// digest_from() also takes a buffer of exactly this size as the sign to stop after one read, so
// the buffer for the rest of a file must have another size.
constexpr std::size_t kStart = 64 * 1024;
constexpr std::size_t kListed = 200;

/// Out of 200 files, 30 are large: pairs of copies, each with a near-copy and a file that only has their
/// size.
void make_tree(const fs::path& folder) {
  constexpr int kFiles = 200'000;
  std::mt19937_64 random(1);
  std::string large, small(2'000, 'x');
  int sizes = 0;
  for (int i = 0; i < kFiles; ++i) {
    const fs::path place = folder / std::to_string(i / 5000) / std::to_string(i / 50);
    if (i % 50 == 0) fs::create_directories(place);
    // i / 20 * 3 + i % 20 numbers the large files without gaps, and the remainder by 4 gives the
    // role in a group: files 0, 1, 2 and 20 are numbers 0 to 3, and file 21 begins the next group
    // as kind 0.
    const int kind = i % 20 < 3 ? (i / 20 * 3 + i % 20) % 4 : -1;
    if (kind == 0) {
      // Each group gets a size of its own, 8 bytes above the last. It stays a multiple of 8, so
      // the copying below stops exactly at the end.
      large.resize(kSmallest + 8 * static_cast<std::size_t>(sizes++));
      for (std::size_t at = 0; at < large.size(); at += 8) {
        const uint64_t next = random();
        std::memcpy(large.data() + at, &next, 8);
      }
    }
    // Kind 1 writes `large` as it is, the exact copy. Kind 2 differs in the last byte only, so its
    // start matches and the rest must be read. Kind 3 also differs in the first byte, which the
    // start alone shows.
    if (kind == 2) ++large.back();
    if (kind == 3) ++large.front();
    std::ofstream(place / std::to_string(i), std::ios::binary) << (kind < 0 ? small : large);
  }
}

std::vector<std::pair<uint64_t, std::string>> list(const fs::path& tree) {
  std::vector<std::pair<uint64_t, std::string>> files;
  for (const auto& entry : fs::recursive_directory_iterator(tree)) {
    if (entry.is_regular_file()) files.emplace_back(entry.file_size(), entry.path());
  }
  return files;
}

double plain_walk(const fs::path& tree) {
  return seconds_of([&] {
    // std::greater puts the smallest kept file on top, so pop() drops that one when a 201st comes
    // in.
    std::priority_queue<std::pair<uint64_t, std::string>, std::vector<std::pair<uint64_t, std::string>>,
                        std::greater<>>
        largest;
    for (const auto& entry : fs::recursive_directory_iterator(tree)) {
      if (!entry.is_regular_file() || entry.file_size() < kSmallest) continue;
      largest.emplace(entry.file_size(), entry.path());
      if (largest.size() > kListed) largest.pop();
    }
  });
}

void digest_from(const OpenFile& file, uint64_t from, std::span<char> piece, hasher::Sha256& digest) {
  while (const std::size_t count = files::read_piece_at(file, from, piece).value()) {
    digest.update({piece.data(), count});
    from += count;
    if (piece.size() == kStart) return;
  }
}

/// Reads the start of files of one size, and the rest of those that begin the same.
double plain_comparison(const fs::path& tree) {
  return seconds_of([&] {
    std::map<uint64_t, std::vector<std::string>> sizes;
    for (auto& [size, path] : list(tree)) {
      if (size >= kSmallest) sizes[size].push_back(std::move(path));
    }
    std::vector<char> piece(1024 * 1024);
    std::size_t copies = 0;
    for (const auto& [size, paths] : sizes) {
      // A size that occurs once can't have a copy, so nothing is read.
      if (paths.size() < 2) continue;
      // Keyed by the digest of the start. The file and its running digest are kept, so the rest
      // can be added from kStart on without reading the start again.
      std::map<std::string, std::vector<std::pair<OpenFile, hasher::Sha256>>> starts;
      for (const std::string& path : paths) {
        OpenFile file = files::open_regular(path).value();
        hasher::Sha256 digest;
        digest_from(file, 0, std::span(piece).first(kStart), digest);
        // so_far() is evaluated before emplace_back() moves the digest away.
        starts[digest.so_far()].emplace_back(std::move(file), std::move(digest));
      }
      for (auto& [start, same] : starts) {
        if (same.size() < 2) continue;
        std::map<std::string, int> contents;
        for (auto& [file, digest] : same) {
          digest_from(file, kStart, piece, digest);
          // Counts a content when its second file turns up, so three equal files still add 1.
          if (contents[digest.finish()]++ == 1) ++copies;
        }
      }
    }
    // The tree holds pairs, so finding none means a broken comparison. The abort gives the child a
    // failing status, on which measure() ends the program.
    if (copies == 0) std::abort();
  });
}

cleanup::SearchTerms terms() {
  return {recycle::Protected({}), {}, [](const auto&) {}};
}

double search_for_large(const fs::path& tree) {
  return seconds_of([&] {
    // The tree has 30,000 files that are large enough, so a shorter list is a failure.
    if (cleanup::large_files_up_to(tree, kSmallest, kListed, terms()).files.size() != kListed) std::abort();
  });
}

double search_for_duplicates(const fs::path& tree) {
  return seconds_of([&] {
    if (cleanup::duplicates({tree}, kSmallest, terms()).groups.empty()) std::abort();
  });
}

template <class Ours, class Yardstick>
std::array<Measured, 2> compare(const std::string& what, Ours ours, Yardstick yardstick) {
  constexpr int kRounds = 3;
  std::array<Measured, 2> best{kNotMeasured, kNotMeasured};
  // Rounds alternate between the two, so a busy spell is less likely to slow one side alone.
  for (int round = 0; round < kRounds; ++round) {
    best[1] = best_of(best[1], measure(yardstick));
    best[0] = best_of(best[0], measure(ours));
  }
  fmt::print("{}: {:.2f} ({:.2f} s, {:.2f} s), with {:.0f} MiB at most\n", what,
             best[0].seconds / best[1].seconds, best[0].seconds, best[1].seconds, best[0].mebibytes);
  return best;
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) return 1;
  const fs::path tree = arguments[1];
  make_tree(tree);
  measure([&] { return plain_comparison(tree); });  // whatever fits is in memory for both

  compare(
      "the 200 largest of 200,000 files", [&] { return search_for_large(tree); },
      [&] { return plain_walk(tree); });
  const auto [ours, yardstick] = compare(
      "duplicates among 200,000 files", [&] { return search_for_duplicates(tree); },
      [&] { return plain_comparison(tree); });
  fmt::print("bytes read for them: {:.3f} ({} MiB, {} MiB)\n",
             static_cast<double>(ours.bytes_read) / static_cast<double>(yardstick.bytes_read),
             ours.bytes_read >> 20, yardstick.bytes_read >> 20);
}

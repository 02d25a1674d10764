/*
 * Finds files with equal content by narrowing down in steps, so that few are read whole. The walk
 * gathers candidates, same_sizes() sorts them and cuts them into runs of one size, same_starts()
 * hashes at most the first 64 KiB of each, and same_contents() hashes the rest of those that still
 * agree. The later steps hold spans and pointers into the one vector of candidates, which must
 * therefore stay as it is once it has been sorted. A stop request empties the result of the step
 * it interrupts, and the answer then has no groups.
 */
#include "cleanup/duplicates.h"

#include <algorithm>
#include <limits>
#include <map>
#include <memory>
#include <set>
#include <span>
#include <tuple>

#include "base/hasher.h"
#include "cleanup/search_roots.h"

namespace cleanup {

namespace {

constexpr std::size_t kMostCandidates = 300'000;
constexpr std::size_t kMostGroups = 500;
/// What is read of a file at first.
constexpr uint64_t kStart = 64 * 1024;
constexpr std::size_t kPiece = 1024 * 1024;

struct Candidate {
  std::string path;
  files::Facts facts;
};
/// Of one size, in the order found.
using SameSize = std::span<const Candidate>;

/// A file of which the start was read.
struct Begun {
  // Points into the vector of candidates and doesn't own it.
  const Candidate* file;
  hasher::Sha256 digest;
};

// Built only from lists of two or more files, so front() exists and files.size() - 1 can't wrap
// around.
struct Copies {
  std::string id;
  std::vector<const Candidate*> files;

  uint64_t size() const { return files.front()->facts.size; }
  uint64_t frees() const {
    uint64_t bytes = 0;
    // One copy stays: three files of 10 MiB free 20 MiB. A product beyond 64 bits counts as the
    // largest number, so such a group sorts first instead of wrapping to a small value.
    const bool too_many = __builtin_mul_overflow(files.size() - 1, size(), &bytes);
    return too_many ? std::numeric_limits<uint64_t>::max() : bytes;
  }
  DuplicateGroup group() const {
    DuplicateGroup group{.id = id, .size_bytes = size()};
    for (const Candidate* file : files) {
      group.files.push_back(FoundFile::make(file->path, file->facts.size, file->facts.modified));
    }
    return group;
  }
};

// Runs same_starts() and then same_contents() for one search. It keeps a reference to the terms,
// which must outlive it, and reuses one buffer for all reads, so two threads can't share an
// instance.
class Comparison {
 public:
  explicit Comparison(const SearchTerms& terms) : terms_(terms) {}

  /// Those of each size that begin the same. Other names of a file that is among them are left out.
  std::vector<std::vector<Begun>> same_starts(const std::vector<SameSize>& sizes) {
    Progress progress{.phase = Phase::Comparing};
    for (const SameSize& files : sizes) progress.files_total += files.size();
    std::vector<std::vector<Begun>> found;
    for (const SameSize& files : sizes) {
      std::set<std::pair<uint64_t, uint64_t>> taken;
      std::map<std::string, std::vector<Begun>> by_start;
      for (const Candidate& file : files) {
        if (terms_.stop.stop_requested()) return {};
        ++progress.files;
        terms_.tell(progress);
        if (taken.contains(file.facts.identity)) continue;
        hasher::Sha256 digest;
        if (!read(file, 0, std::min(kStart, file.facts.size), digest)) continue;
        // Noted only after a good read, so that when one name of a file can't be read another name
        // of it still gets its turn.
        taken.insert(file.facts.identity);
        // The hash of the start is the key, while the unfinished digest is kept beside it.
        // read_rest() goes on from there and needn't read the first 64 KiB again.
        std::string start = digest.so_far();
        by_start[std::move(start)].push_back({&file, std::move(digest)});
      }
      for (auto& [start, same] : by_start) {
        if (same.size() > 1) found.push_back(std::move(same));
      }
    }
    return found;
  }

  std::vector<Copies> same_contents(std::vector<std::vector<Begun>> starts) {
    for (const auto& same : starts) {
      const uint64_t size = same.front().file->facts.size;
      // Smaller files were read whole by same_starts() and add nothing to the total.
      if (size > kStart) reading_.bytes_total += size * same.size();
    }
    std::vector<Copies> found;
    for (auto& same : starts) {
      std::map<std::string, std::vector<const Candidate*>> by_content;
      for (Begun& begun : same) {
        // A file that fails here drops out alone, and the others of its group are still compared.
        // The next line tells such a failure from a stop, which read() also answers with false.
        if (read_rest(begun)) by_content[begun.digest.finish()].push_back(begun.file);
        if (terms_.stop.stop_requested()) return {};
      }
      for (auto& [digest, files] : by_content) {
        if (files.size() > 1) found.push_back(copies(digest, std::move(files)));
      }
      // Gives up the digests of this group before the next one is read.
      same.clear();
    }
    return found;
  }

 private:
  bool read_rest(Begun& begun) {
    const uint64_t size = begun.file->facts.size;
    if (size <= kStart) return true;
    // The start is already hashed but is part of bytes_total. For a file of 1 MiB, 65,536 is added
    // here and 983,040 while reading, which makes 1,048,576.
    reading_.bytes_done += kStart;
    return read(*begun.file, kStart, size, begun.digest, [&](std::size_t count) {
      reading_.bytes_done += count;
      terms_.tell(reading_);
    });
  }

  /// False when it can't be read, is no longer what was found, or the search was stopped.
  bool read(
      const Candidate& file, uint64_t from, uint64_t to, hasher::Sha256& digest,
      const std::function<void(std::size_t)>& count_bytes = [](std::size_t) {}) {
    const auto opened = files::open_regular(file.path, files::Links::Refuse);
    if (!opened.ok()) return false;
    while (from < to) {
      if (terms_.stop.stop_requested()) return false;
      // The last piece is cut to what is left, so nothing beyond `to` gets into the digest even
      // when the file has grown.
      const std::span<char> room(piece_.get(), std::min<uint64_t>(kPiece, to - from));
      const auto count = files::read_piece_at(*opened, from, room);
      // Reading 0 bytes before `to` means the file has become shorter. Without this test the loop
      // would never end.
      if (!count.ok() || *count == 0) return false;
      digest.update({room.data(), *count});
      from += *count;
      count_bytes(*count);
    }
    // Asked after the reading and of the opened file itself, so a change since the walk, or during
    // the read, makes the digest worthless and leaves the file out.
    return files::facts(*opened).optional() == file.facts;
  }

  // Puts the oldest file first, then the shorter path, then the alphabet, so the order doesn't
  // depend on how the folders were listed.
  static Copies copies(const std::string& digest, std::vector<const Candidate*> files) {
    std::ranges::sort(files, {}, [](const Candidate* file) {
      return std::tuple(file->facts.modified, file->path.size(), std::string_view(file->path));
    });
    const Candidate& first = *files.front();
    const uint64_t size = first.facts.size;
    constexpr std::size_t kIdLength = 16;
    // Larger files use the start of their content's hash, smaller ones the id of their first file.
    // The size goes in front, as in "2000-" and 16 characters.
    const std::string id = size > kStart ? digest.substr(0, kIdLength)
                                         : FoundFile::make(first.path, size, first.facts.modified).id;
    return {std::to_string(size) + "-" + id, std::move(files)};
  }

  const SearchTerms& terms_;
  const std::unique_ptr<char[]> piece_ = std::make_unique_for_overwrite<char[]>(kPiece);
  Progress reading_{.phase = Phase::Reading};
};

/// The largest first. Whatever has its size for itself has no copy.
std::vector<SameSize> same_sizes(std::vector<Candidate>& candidates) {
  const auto size = [](const Candidate& file) { return file.facts.size; };
  std::ranges::stable_sort(candidates, std::greater(), size);
  std::vector<SameSize> found;
  for (auto first = candidates.begin(); first != candidates.end();) {
    // Equal sizes lie side by side after the sort, so one pass finds the runs: 9, 9, 7, 4, 4 gives
    // the runs of 9 and of 4, and 7 is dropped.
    const auto end =
        std::find_if(first, candidates.end(), [&](const auto& file) { return size(file) != size(*first); });
    if (end - first > 1) found.emplace_back(first, end);
    first = end;
  }
  return found;
}

}  // namespace

Duplicates duplicates(const std::vector<std::filesystem::path>& given, uint64_t min_bytes,
                      const SearchTerms& terms) {
  const std::vector<std::filesystem::path> roots = outermost(given);
  Duplicates found{.roots = {roots.begin(), roots.end()}, .min_bytes = min_bytes};
  std::vector<Candidate> candidates;
  found.counts = walk(roots, terms, [&](const auto& path, const files::Facts& facts) {
    // Empty files are passed over even when min_bytes is 0, as they would all be equal and free
    // nothing.
    if (facts.size < std::max<uint64_t>(min_bytes, 1)) return true;
    // Set only by a further file that would have been taken: exactly 300,000 candidates are not a
    // cut search, and the next one ends the walk.
    found.cut = candidates.size() == kMostCandidates;
    if (!found.cut) candidates.push_back({path, facts});
    return !found.cut;
  });

  Comparison comparison(terms);
  std::vector<Copies> copies = comparison.same_contents(comparison.same_starts(same_sizes(candidates)));
  found.stopped = terms.stop.stop_requested();
  if (found.stopped) return found;
  std::ranges::sort(copies, [](const Copies& a, const Copies& b) {
    // The sides are swapped for the bytes freed, so the most comes first, but not for the id,
    // which settles ties in ascending order.
    return std::tuple(b.frees(), std::string_view(a.id)) < std::tuple(a.frees(), std::string_view(b.id));
  });
  const std::size_t listed = std::min(copies.size(), kMostGroups);
  for (std::size_t at = 0; at < listed; ++at) found.groups.push_back(copies[at].group());
  found.more_groups = copies.size() - listed;
  return found;
}

}  // namespace cleanup

/*
 * Counts how often each of many byte sequences occurs in a text, with an Aho-Corasick tree behind
 * a quick filter. Sequences are collected with add(); prepare() then turns them into a tree in
 * flat arrays, links each node to its longest suffix in the tree and marks the hashed beginnings
 * in a table. count() skips to the next marked place, follows the tree from there and goes back to
 * skipping once too little is matched. All add() calls have to come before prepare(), and count()
 * after it.
 */
#include "engine/pattern_search.h"

#include <algorithm>
#include <cstring>

#include "base/text.h"

namespace engine {

namespace {

constexpr std::size_t kLongestWindow = 4;

// Changes ASCII letters only. count() applies it to the text and add() doesn't to the sequences,
// so these have to come in small letters when case is ignored.
unsigned char small_letter(unsigned char byte) { return byte >= 'A' && byte <= 'Z' ? byte + 32 : byte; }

bool touches_no_word(std::string_view text, std::size_t start, std::size_t end) {
  const bool before = start > 0 && text::is_ascii_letter_or_digit(text[start - 1]);
  const bool behind = end < text.size() && text::is_ascii_letter_or_digit(text[end]);
  return !before && !behind;
}

// A wide letter is a letter or digit with a zero byte behind it. For a sequence at 4 to 8, the
// pairs at 2 and at 8 are looked at; a pair that would reach over the text's edge counts as no
// letter.
bool touches_no_wide_word(std::string_view text, std::size_t start, std::size_t end) {
  const auto is_letter = [&](std::size_t at) {
    return text::is_ascii_letter_or_digit(text[at]) && text[at + 1] == '\0';
  };
  const bool before = start >= 2 && is_letter(start - 2);
  const bool behind = text.size() - end >= 2 && is_letter(end);
  return !before && !behind;
}

}  // namespace

// The same bytes with the same `where` get their first id back. Ids run from 0 without gaps, since
// the map grows only with a new key; count() uses them as places in its result.
PatternSearch::Id PatternSearch::add(std::string bytes, Where where) {
  const auto id = static_cast<Id>(added_.size());
  return added_.try_emplace({std::move(bytes), where}, id).first->second;
}

// The order matters: suffixes need the finished tree, and the beginnings are read from added_,
// which can be emptied only after that.
void PatternSearch::prepare() {
  grow_tree();
  link_suffixes();
  mark_beginnings();
  added_.clear();
}

// Relies on added_ giving its keys in the order of their bytes. Nodes are numbered level by level,
// so a node's children stand side by side and end where the next node's begin: "ab", "ac", "b"
// give the root 0, a 1, b 2, ab 3 and ac 4, and the children of 1 run from 3 to before 5.
void PatternSearch::grow_tree() {
  std::vector<std::string_view> sorted;
  for (const auto& [key, id] : added_) {
    sorted.push_back(key.first);
    sequences_.push_back({static_cast<uint32_t>(key.first.size()), key.second, id});
  }

  // Level by level. The sequences that share a node's beginning stand side by side, the shortest first.
  struct Range {
    uint32_t from, to;
  };
  std::vector<Range> below = {{0, static_cast<uint32_t>(sorted.size())}};
  nodes_.push_back({});
  labels_.push_back(0);
  for (std::size_t at = 0; at < nodes_.size(); ++at) {
    // A copy, and nodes_ is indexed anew each time, since the push_back() calls below may move
    // both vectors.
    auto [from, to] = below[at];
    const uint32_t depth = nodes_[at].depth;
    nodes_[at].first_sequence = from;
    while (from < to && sorted[from].size() == depth) ++from;
    nodes_[at].sequence_count = from - nodes_[at].first_sequence;
    nodes_[at].first_child = static_cast<uint32_t>(nodes_.size());
    while (from < to) {
      const char label = sorted[from][depth];
      const uint32_t first = from;
      while (from < to && sorted[from][depth] == label) ++from;
      below.push_back({first, from});
      labels_.push_back(static_cast<unsigned char>(label));
      nodes_.push_back({.depth = depth + 1});
    }
  }
  nodes_.push_back({.first_child = static_cast<uint32_t>(nodes_.size())});  // ends the last node's children
}

void PatternSearch::link_suffixes() {
  // Has to be filled first, because step() falls back on it at the root.
  for (uint32_t child = nodes_[0].first_child; child < nodes_[1].first_child; ++child)
    first_steps_[labels_[child]] = child;
  for (uint32_t parent = 0; parent < labels_.size(); ++parent) {
    for (uint32_t child = nodes_[parent].first_child; child < nodes_[parent + 1].first_child; ++child) {
      // A suffix is shorter than its node, so going level by level finds its links finished. The
      // root's children are set to 0 by hand, as step() would give them themselves.
      const uint32_t suffix = parent == 0 ? 0 : step(nodes_[parent].suffix, labels_[child]);
      nodes_[child].suffix = suffix;
      // The nearest node along the suffixes, itself included, where a sequence ends; 0 for none.
      // With "abcx" and "bc", the node of "abc" gets that of "bc".
      nodes_[child].ending = nodes_[child].sequence_count > 0 ? child : nodes_[suffix].ending;
    }
  }
}

void PatternSearch::mark_beginnings() {
  std::size_t shortest = kLongestWindow;
  for (const Sequence& sequence : sequences_) shortest = std::min<std::size_t>(shortest, sequence.length);
  // Three bytes with any fourth tell more than three alone.
  window_ = shortest == 3 ? 4 : shortest;
  // Shifting 32 bits by 32 is undefined, so the full window has its own case.
  window_mask_ = window_ == kLongestWindow ? ~0U : (1U << (8 * window_)) - 1;
  for (const auto& [key, id] : added_) {
    const std::string& bytes = key.first;
    char window[kLongestWindow] = {};
    bytes.copy(window, window_);
    // True only for a sequence of three bytes with a window of four: "abc" is marked once with
    // each possible fourth byte.
    const int endings = bytes.size() < window_ ? 256 : 1;
    for (int ending = 0; ending < endings; ++ending) {
      if (endings > 1) window[3] = static_cast<char>(ending);
      beginnings_[slot_of(window)] = 1;
    }
  }
}

/// Letters of both cases share a slot, and now and then other bytes do: the tree looks again.
inline std::size_t PatternSearch::slot_of(const char* window) const {
  // Four bytes are read even for a shorter window, so the caller has to have that many; the mask
  // then drops the surplus.
  uint32_t bytes = 0;
  std::memcpy(&bytes, window, sizeof bytes);
  return (((bytes | 0x20202020U) & window_mask_) * 0x9E3779B1U) >> (32 - kSlotBits);
}

/// The next place where a sequence may begin. The last few bytes always may.
inline std::size_t PatternSearch::next_beginning(std::string_view text, std::size_t at) const {
  const auto may_begin = [&](std::size_t place) { return beginnings_[slot_of(text.data() + place)]; };
  constexpr std::size_t kAtOnce = 4;
  // Joined with | and not ||, so that four places cost one branch.
  while (at + kAtOnce + kLongestWindow <= text.size() &&
         (may_begin(at) | may_begin(at + 1) | may_begin(at + 2) | may_begin(at + 3)) == 0) {
    at += kAtOnce;
  }
  while (at + kLongestWindow <= text.size() && may_begin(at) == 0) ++at;
  return at;
}

inline uint32_t PatternSearch::step(uint32_t node, unsigned char byte) const {
  for (; node != 0; node = nodes_[node].suffix) {
    const auto first = labels_.begin() + nodes_[node].first_child;
    const auto last = labels_.begin() + nodes_[node + 1].first_child;
    // Works because siblings' labels ascend, and a label has the same index as its node.
    const auto found = std::lower_bound(first, last, byte);
    if (found != last && *found == byte) return static_cast<uint32_t>(found - labels_.begin());
  }
  return first_steps_[byte];
}

void PatternSearch::note(uint32_t node, std::string_view text, std::size_t end,
                         std::vector<Tally>& tallies) const {
  // Visits each sequence that ends here, the longest first, by going from one ending to the next
  // shorter one.
  for (node = nodes_[node].ending; node != 0; node = nodes_[nodes_[node].suffix].ending) {
    for (uint32_t i = 0; i < nodes_[node].sequence_count; ++i) {
      const Sequence& sequence = sequences_[nodes_[node].first_sequence + i];
      const std::size_t start = end - sequence.length;
      Tally& tally = tallies[sequence.id];
      // Occurrences of one sequence don't overlap: "aa" in "aaaa" starts at 0, 1 and 2; the first
      // sets the end to 2, which rules out 1 and lets 2 count.
      if (start < tally.end) continue;
      if (sequence.where == Where::WholeWord && !touches_no_word(text, start, end)) continue;
      if (sequence.where == Where::WholeWideWord && !touches_no_wide_word(text, start, end)) continue;
      ++tally.times;
      tally.end = end;
    }
  }
}

std::vector<PatternSearch::Tally> PatternSearch::count(std::string_view text) const {
  std::vector<Tally> tallies(sequences_.size());
  if (sequences_.empty()) return tallies;
  for (std::size_t start = 0; start < text.size();) {
    start = next_beginning(text, start);
    uint32_t node = 0;
    std::size_t at = start;
    // As long as a beginning is longer than the window, it is followed through the tree. Then the window
    // looks again from where the rest began; what is found twice by this is counted once, by its place.
    while (at < text.size() && (at < start + window_ || nodes_[node].depth >= window_)) {
      const auto byte = static_cast<unsigned char>(text[at++]);
      node = step(node, letters_ == Case::Ignore ? small_letter(byte) : byte);
      if (nodes_[node].ending != 0) note(node, text, at, tallies);
    }
    if (at == text.size()) break;
    // The matched bytes may still begin a sequence, so they are looked at again. At least window_
    // bytes were read and fewer are matched, so the new start lies behind the old one.
    start = at - nodes_[node].depth;
  }
  return tallies;
}

}  // namespace engine

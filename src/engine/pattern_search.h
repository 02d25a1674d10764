#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace engine {

/// Finds any number of byte sequences in one pass over a text. First add() them all, then prepare(); from
/// then on count() may be called from any thread.
class PatternSearch {
 public:
  /// The number of an added sequence.
  using Id = uint32_t;

  /// Case::Ignore reads A to Z in the text as a to z; the sequences are given in small letters.
  enum class Case { Exact, Ignore };
  /// Where a sequence counts: anywhere, or only where no ASCII letter or digit touches it, in text of one or
  /// two bytes a character.
  enum class Where { Anywhere, WholeWord, WholeWideWord };

  /// How often a sequence was found, counted without overlap.
  struct Tally {
    uint64_t times = 0;
    /// Behind the last one that was counted.
    std::size_t end = 0;
  };

  explicit PatternSearch(Case letters) : letters_(letters) {}

  /// The same sequence again gives the same number. `bytes` is not empty.
  Id add(std::string bytes, Where where = Where::Anywhere);
  void prepare();

  /// A tally for each Id. The time grows with the text and what is found there, not with the number of
  /// sequences.
  std::vector<Tally> count(std::string_view text) const;

 private:
  struct Sequence {
    uint32_t length = 0;
    Where where = Where::Anywhere;
    Id id = 0;
  };

  /// The sequences as a tree: each node stands for a beginning that some of them share. The children of a
  /// node stand side by side, up to the first child of the next node.
  struct Node {
    uint32_t first_child = 0;
    /// The longest other beginning that this one ends with: there the search goes on.
    uint32_t suffix = 0;
    /// Where sequences end: this node or the next such one on the road of suffixes; 0 for none.
    uint32_t ending = 0;
    uint32_t depth = 0;
    /// The sequences that end here, in sequences_.
    uint32_t first_sequence = 0;
    uint32_t sequence_count = 0;
  };

  void grow_tree();
  void link_suffixes();
  void mark_beginnings();

  uint32_t step(uint32_t node, unsigned char byte) const;
  std::size_t slot_of(const char* window) const;
  std::size_t next_beginning(std::string_view text, std::size_t at) const;
  void note(uint32_t node, std::string_view text, std::size_t end, std::vector<Tally>& tallies) const;

  Case letters_;
  std::map<std::pair<std::string, Where>, Id> added_;

  std::vector<Sequence> sequences_;  // in the order of their bytes
  std::vector<Node> nodes_;
  std::array<uint32_t, 256> first_steps_{};  // the root's children by their byte
  std::vector<unsigned char> labels_;        // the byte that leads to each node

  /// Most places of a text begin no sequence. A look at the next few bytes, four where no sequence is shorter
  /// than three, tells it without the tree.
  static constexpr int kSlotBits = 16;
  std::size_t window_ = 0;
  uint32_t window_mask_ = 0;
  std::vector<uint8_t> beginnings_ = std::vector<uint8_t>(std::size_t{1} << kSlotBits);
};

}  // namespace engine

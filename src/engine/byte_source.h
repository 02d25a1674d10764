#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "base/files.h"

namespace engine {

/// Bytes that a reader of some format wants in small portions from anywhere: an open file's, through a
/// buffer, or memory's. Neither is owned, and the file's position neither matters nor changes.
class ByteSource {
 public:
  ByteSource(const OpenFile& file);
  ByteSource(std::string_view memory) : size_(memory.size()), window_(memory) {}
  ByteSource(ByteSource&&) = default;

  /// 0 for a file whose size can't be told.
  uint64_t size() const { return size_; }

  /// Fills the piece with what stands from `offset` on; fewer bytes at the end, or where reading fails.
  std::size_t read(uint64_t offset, std::span<char> piece);

  /// The little-endian number at `offset`; what lies outside reads as zeros.
  template <class Number>
  Number number(uint64_t offset) {
    std::array<char, sizeof(Number)> bytes{};
    read(offset, bytes);
    Number value = 0;
    for (std::size_t i = 0; i < bytes.size(); ++i)
      value |= static_cast<Number>(static_cast<Number>(static_cast<unsigned char>(bytes[i])) << (8 * i));
    return value;
  }
  /// The bytes at `offset`, at most `size`.
  std::string text(uint64_t offset, std::size_t size) {
    std::string bytes(size, '\0');
    bytes.resize(read(offset, bytes));
    return bytes;
  }

 private:
  const OpenFile* file_ = nullptr;
  uint64_t size_ = 0;
  /// What is in memory now, and where in the source it begins.
  std::string_view window_;
  uint64_t window_at_ = 0;
  std::unique_ptr<char[]> buffer_;
};

}  // namespace engine

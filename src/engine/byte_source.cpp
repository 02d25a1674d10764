/*
 * Serves reads at any offset from a window of bytes: for memory it is the whole source, for a file
 * a block of up to 64 KiB that is replaced when a small read falls outside it.
 */
#include "engine/byte_source.h"

#include <algorithm>

namespace engine {

namespace {
/// Many archives fit in whole, and readers jump between their ends.
constexpr std::size_t kBuffer = 64 * 1024;
}  // namespace

ByteSource::ByteSource(const OpenFile& file)
    : file_(&file), buffer_(std::make_unique_for_overwrite<char[]>(kBuffer)) {
  if (const auto facts = files::facts(file); facts.ok()) size_ = facts->size;
}

std::size_t ByteSource::read(uint64_t offset, std::span<char> piece) {
  std::size_t filled = 0;
  while (filled < piece.size() && offset < size_) {
    const std::span<char> rest = piece.subspan(filled);
    std::size_t count = 0;
    if (offset >= window_at_ && offset - window_at_ < window_.size()) {
      count = window_.copy(rest.data(), rest.size(), offset - window_at_);
    } else if (file_ != nullptr && rest.size() >= kBuffer) {
      count = files::read_piece_at(*file_, offset, rest).value_or(0);
    } else if (file_ != nullptr) {
      // Blocks begin at multiples of 64 KiB: offset 70000 loads from 65536 and is copied from
      // position 4464.
      window_at_ = offset / kBuffer * kBuffer;
      const std::span<char> buffer(buffer_.get(), std::min<uint64_t>(kBuffer, size_ - window_at_));
      window_ = {buffer.data(), files::read_piece_at(*file_, window_at_, buffer).value_or(0)};
      if (offset - window_at_ < window_.size()) continue;
    }
    // A file read that failed or gave nothing ends here; otherwise the loop would never end.
    if (count == 0) break;
    filled += count;
    offset += count;
  }
  return filled;
}

}  // namespace engine

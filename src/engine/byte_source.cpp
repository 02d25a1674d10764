#include "engine/byte_source.h"

#include <algorithm>

namespace engine {

namespace {
constexpr std::size_t kBuffer = 8 * 1024;
}

ByteSource::ByteSource(const OpenFile& file) : file_(&file), buffer_(kBuffer) {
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
      window_ = {buffer_.data(), files::read_piece_at(*file_, offset, buffer_).value_or(0)};
      window_at_ = offset;
      if (!window_.empty()) continue;
    }
    if (count == 0) break;
    filled += count;
    offset += count;
  }
  return filled;
}

}  // namespace engine

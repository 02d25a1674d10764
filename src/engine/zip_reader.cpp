/*
 * Unpacks the entries of a ZIP archive in pieces, stored or deflated. For each entry, next selects
 * it, open resets the state that all entries share, and read is called until it gives 0. A read
 * without a value means that the content can't be unpacked or differs from what the directory
 * states.
 */
#include "engine/zip_reader.h"

#include <algorithm>
#include <unicode/unistr.h>

#include "base/text.h"

namespace engine {

namespace {

/// Old archivers wrote names in the code page of the first PCs.
std::string name_as_text(std::string_view raw) {
  if (text::is_valid_utf8(raw)) return std::string(raw);
  std::string name;
  // For example, the single byte 0x82 is not valid UTF-8 and becomes "é" here.
  icu::UnicodeString(raw.data(), static_cast<int32_t>(raw.size()), "ibm-437").toUTF8String(name);
  return name;
}

}  // namespace

ZipReader::ZipReader(ByteSource source) : source_(std::move(source)) {
  // Negative window bits stand for a raw deflate stream without zlib's header and trailer, which
  // is what ZIP holds.
  inflateInit2(&inflater_, -MAX_WBITS);  // without memory for it, inflating fails
}

ZipReader::~ZipReader() { inflateEnd(&inflater_); }

std::optional<ZipEntry> ZipReader::next() {
  auto listed = directory_.next();
  if (!listed) return std::nullopt;
  entry_ = std::move(*listed);
  // Only a name says what is a folder, and some programs open it as a file.
  const bool is_folder = (entry_.name.ends_with('/') || entry_.name.ends_with('\\')) && entry_.size == 0 &&
                         entry_.packed_size == 0;
  return ZipEntry{name_as_text(entry_.name), is_folder, entry_.size};
}

bool ZipReader::open() {
  if (!entry_.content_at || entry_.is_encrypted()) return false;
  if (entry_.method != 0 && entry_.method != Z_DEFLATED) return false;
  packed_at_ = *entry_.content_at;
  packed_left_ = entry_.packed_size;
  read_ = 0;
  checksum_ = crc32(0, nullptr, 0);
  inflateReset(&inflater_);
  // Drops input left over from an entry that wasn't read to its end; inflateReset doesn't do that.
  inflater_.avail_in = 0;
  is_inflated_ = false;
  return true;
}

/// The entry's next bytes as they stand in the archive; 0 at their end.
std::size_t ZipReader::read_packed(std::span<char> piece) {
  // The limit keeps a read from running into whatever follows the entry's packed content.
  const std::size_t count =
      source_.read(packed_at_, piece.first(std::min<uint64_t>(piece.size(), packed_left_)));
  packed_at_ += count;
  packed_left_ -= count;
  return count;
}

std::optional<std::size_t> ZipReader::read_deflated(std::span<char> piece) {
  inflater_.next_out = reinterpret_cast<Bytef*>(piece.data());
  inflater_.avail_out = static_cast<uInt>(piece.size());
  while (inflater_.avail_out > 0 && !is_inflated_) {
    if (inflater_.avail_in == 0) {
      inflater_.next_in = reinterpret_cast<Bytef*>(packed_.data());
      inflater_.avail_in = static_cast<uInt>(read_packed(packed_));
      // The packed bytes are used up, but the stream hasn't reached its end.
      if (inflater_.avail_in == 0) return std::nullopt;
    }
    const int state = inflate(&inflater_, Z_NO_FLUSH);
    is_inflated_ = state == Z_STREAM_END;
    if (state != Z_OK && !is_inflated_) return std::nullopt;
    // With a packed size of 100 and a stream that ends after 90 bytes, 10 remain, either in the
    // buffer or not read yet; the sum covers both.
    if (is_inflated_ && inflater_.avail_in + packed_left_ > 0) has_bytes_behind_ = true;
  }
  return piece.size() - inflater_.avail_out;
}

std::optional<std::size_t> ZipReader::read(std::span<char> piece) {
  const auto count = entry_.method == Z_DEFLATED ? read_deflated(piece) : read_packed(piece);
  if (!count) return std::nullopt;
  read_ += *count;
  checksum_ = crc32_z(checksum_, reinterpret_cast<const Bytef*>(piece.data()), *count);
  // Too much content is noticed at once: with a stated size of 10, a second piece of 8 bytes makes
  // 16 and fails. Too little, or a wrong checksum, shows only at the end, when the count is 0. An
  // empty `piece` would be taken for that end.
  const bool is_as_stated =
      *count > 0 ? read_ <= entry_.size : read_ == entry_.size && checksum_ == entry_.checksum;
  if (!is_as_stated) return std::nullopt;
  return count;
}

}  // namespace engine

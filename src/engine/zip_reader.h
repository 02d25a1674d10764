#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <zlib.h>

#include "engine/zip_directory.h"

namespace engine {

struct ZipEntry {
  /// Valid UTF-8, whatever the archive says.
  std::string name;
  bool is_folder = false;
  /// As stated. An entry that holds more is damaged, and no more of it is ever given.
  uint64_t size = 0;
};

/// Reads a ZIP archive entry by entry, in the order of its directory, of which it never holds more than one
/// entry.
class ZipReader {
 public:
  explicit ZipReader(ByteSource source);
  ZipReader(const ZipReader&) = delete;
  ~ZipReader();

  /// The next entry; nothing at the directory's end, or where it can't be read.
  std::optional<ZipEntry> next();
  /// After the last entry, once all were read: whether no other program can find anything else in the file.
  /// False for what is no archive.
  bool is_certain() const { return directory_.is_certain() && !has_bytes_behind_; }

  /// Begins with the current entry's content; false when it is encrypted, damaged, or compressed by a method
  /// other than deflate.
  bool open();
  /// The next bytes of the opened entry; 0 at its end, when its size and checksum were right, and nothing
  /// when it is damaged.
  std::optional<std::size_t> read(std::span<char> piece);

 private:
  std::size_t read_packed(std::span<char> piece);
  std::optional<std::size_t> read_deflated(std::span<char> piece);

  ByteSource source_;
  ZipDirectory directory_{source_};
  ListedEntry entry_;
  /// Whether some content's deflated bytes ended before the entry did.
  bool has_bytes_behind_ = false;

  // The opened entry.
  uint64_t packed_at_ = 0;
  uint64_t packed_left_ = 0;
  uint64_t read_ = 0;
  uLong checksum_ = 0;
  z_stream inflater_{};
  std::array<char, 16384> packed_;
  bool is_inflated_ = false;
};

}  // namespace engine

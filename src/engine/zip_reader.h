#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "engine/byte_source.h"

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
  ~ZipReader();

  /// The next entry; nothing at the directory's end, or where it can't be read.
  std::optional<ZipEntry> next();
  /// After the last entry: whether the directory held all that it promised. False for what is no archive.
  bool was_whole() const;

  /// Begins with the current entry's content; false when it is encrypted, damaged, or compressed by a method
  /// other than deflate.
  bool open();
  /// The next bytes of the opened entry; 0 at its end, when its size and checksum were right, and nothing
  /// when it is damaged.
  std::optional<std::size_t> read(std::span<char> piece);

 private:
  struct Library;
  std::unique_ptr<Library> library_;
};

}  // namespace engine

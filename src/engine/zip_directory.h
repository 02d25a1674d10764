#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/byte_source.h"

namespace engine {

/// One entry of a ZIP archive, as the directory at the archive's end lists it.
struct ListedEntry {
  /// The bytes that stand there, in whatever encoding.
  std::string name;
  uint16_t flags = 0;
  uint16_t method = 0;
  uint32_t checksum = 0;
  uint64_t packed_size = 0;
  uint64_t size = 0;
  /// Where the packed content begins; nothing where no entry begins.
  std::optional<uint64_t> content_at;

  bool is_encrypted() const { return (flags & 1) != 0; }
  /// Whether checksum and sizes stand behind the content, since its writer knew them only then.
  bool has_facts_behind() const { return (flags & 8) != 0; }
};

/// Reads the directory of a ZIP archive. Unpackers disagree on where it is, and some go by what stands before
/// each entry instead: whoever wants to can make a file in which each of them finds something else.
class ZipDirectory {
 public:
  /// The source outlives this.
  explicit ZipDirectory(ByteSource& source);

  /// The next entry; nothing behind the last one. Where several records claim to be the archive's end, what
  /// each of them leads to is listed.
  std::optional<ListedEntry> next();

  /// After the last entry: whether no unpacker can find anything else in the file. For that, entry follows
  /// entry from the first byte to the directory, each begins as the directory states, and one end record
  /// ends the file.
  bool is_certain() const { return is_certain_; }

 private:
  void open_directory();
  bool read_extra_fields(uint64_t at, uint64_t end, std::string_view name,
                         std::initializer_list<uint64_t*> numbers);
  bool begins_as_stated(uint64_t header, const ListedEntry& entry);
  bool previous_ends_at(uint64_t place);
  bool may_end_early(const ListedEntry& entry);

  ByteSource& source_;
  /// Where something claims to be the archive's end, the last one last; those not looked at yet.
  std::vector<uint64_t> end_records_;

  // The open directory.
  uint64_t at_ = 0;
  uint64_t begin_ = 0;
  uint64_t end_ = 0;
  uint64_t stated_entries_ = 0;
  uint64_t entries_ = 0;
  /// What the archive's own places are short of, because other bytes stand before it.
  uint64_t shift_ = 0;
  ListedEntry previous_;

  bool is_certain_ = false;
};

}  // namespace engine

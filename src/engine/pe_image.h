#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/byte_source.h"

namespace engine {

struct PeSection {
  /// All eight bytes, with the zeros at their end.
  std::string name;
  uint32_t virtual_size = 0;
  uint32_t address = 0;
  uint32_t raw_size = 0;
  uint32_t raw_offset = 0;
  uint32_t flags = 0;

  static constexpr uint32_t kExecutable = 0x20000000;
  static constexpr uint32_t kWritable = 0x80000000;
};

/// What the headers of a Windows program tell. Every number is as stated in the file: it may be a lie.
struct PeImage {
  bool has_optional_header = false;
  bool is_64_bit = false;
  uint32_t code_size = 0;
  uint32_t entry_point = 0;
  uint32_t headers_size = 0;
  /// In the table's order.
  std::vector<PeSection> sections;
  /// The names of the imported functions, empty for those imported by number; the first 10,000.
  std::vector<std::string> imports;
  uint32_t exports = 0;
  bool has_debug_data = false;
  bool has_thread_local_storage = false;
  bool has_clr_header = false;
};

/// Nothing when it is no Windows program, or one with damaged headers. A damaged import table ends the list
/// of imports.
std::optional<PeImage> read_pe_image(ByteSource& source);

}  // namespace engine

/*
 * Reads the headers, the sections and the imports of a Windows program. The order matters: the
 * optional header gives the alignment, the size of the headers and the place of the tables, and
 * offset_of() needs these and the sections to turn an address into a place in the file, so exports
 * and imports come last. A wrong signature, an unknown optional header or a section table that
 * doesn't fit refuses the file, while a broken import only ends a list. A Reader serves for one
 * read, as its image is moved out at the end.
 */
#include "engine/pe_image.h"

namespace engine {

namespace {

// Files are hostile: more than this is not looked at.
constexpr uint32_t kMostSections = 1024;
// For all libraries together: both import loops test the size of the same list.
constexpr std::size_t kMostImports = 10'000;
// Needed beside the limit on imports, because libraries with empty function lists add nothing to
// that count.
constexpr uint32_t kMostLibraries = 4096;
constexpr std::size_t kLongestName = 512;

constexpr uint64_t kFileHeader = 24;  // with the signature before it
constexpr uint64_t kSectionHeader = 40;
constexpr uint64_t kLibraryEntry = 20;
constexpr uint16_t kOptionalHeader32 = 0x10b;
constexpr uint16_t kOptionalHeader64 = 0x20b;

/// The tables that the optional header can point at, by their number.
enum Table { kExportTable = 0, kImportTable = 1, kDebugTable = 6, kThreadTable = 9, kClrTable = 14 };

struct Place {
  uint32_t address = 0;
  uint32_t size = 0;
  bool is_present() const { return address != 0 || size != 0; }
};

/// Reads one image. Offsets are 64 bits wide, so that sums of the file's own numbers never wrap around.
class Reader {
 public:
  explicit Reader(ByteSource& source) : source_(source) {}

  std::optional<PeImage> read();

 private:
  template <class Number>
  Number number(uint64_t offset) {
    return source_.number<Number>(offset);
  }
  std::string text(uint64_t offset, std::size_t longest);

  bool read_optional_header(uint64_t header);
  bool read_sections(uint64_t table, uint32_t count);
  void read_imports();
  void read_functions(uint64_t table);

  Place table(Table which);
  /// Where in the file stands what the running program has at this address. An absent table's address is 0,
  /// and nothing stands there.
  std::optional<uint64_t> offset_of(uint64_t address) const;

  ByteSource& source_;
  PeImage image_;
  uint32_t section_alignment_ = 0;
  uint32_t table_count_ = 0;
  uint64_t tables_ = 0;
};

// Without a zero, find() gives npos and substr() keeps all the bytes.
std::string Reader::text(uint64_t offset, std::size_t longest) {
  const std::string bytes = source_.text(offset, longest);
  return bytes.substr(0, bytes.find('\0'));
}

std::optional<PeImage> Reader::read() {
  // Numbers are stored low byte first, so 'M' (0x4d) is the lower half.
  if (number<uint16_t>(0) != 0x5a4d) return std::nullopt;  // "MZ"
  const uint64_t header = number<uint32_t>(0x3c);
  if (number<uint32_t>(header) != 0x4550) return std::nullopt;  // "PE" and two zeros
  const uint64_t optional_header = header + kFileHeader;
  const auto optional_size = number<uint16_t>(header + 20);
  // A size of 0 is accepted: has_optional_header stays false, and no table is followed.
  if (optional_size != 0 && !read_optional_header(optional_header)) return std::nullopt;
  // The sections begin where the stated size ends, not at a fixed place: a header at 0x80 puts the
  // optional header at 0x98, and a size of 0xe0 puts the sections at 0x178.
  if (!read_sections(optional_header + optional_size, number<uint16_t>(header + 6))) return std::nullopt;
  if (image_.has_optional_header) {
    const auto exports = offset_of(table(kExportTable).address);
    if (exports) image_.exports = number<uint32_t>(*exports + 20);
    image_.has_debug_data = table(kDebugTable).is_present();
    image_.has_thread_local_storage = table(kThreadTable).is_present();
    image_.has_clr_header = table(kClrTable).is_present();
    read_imports();
  }
  return std::move(image_);
}

bool Reader::read_optional_header(uint64_t header) {
  const auto kind = number<uint16_t>(header);
  if (kind != kOptionalHeader32 && kind != kOptionalHeader64) return false;
  image_.has_optional_header = true;
  image_.is_64_bit = kind == kOptionalHeader64;
  // The offsets read here are the same in both kinds; the fields that differ in width between them
  // come later or cancel out.
  image_.code_size = number<uint32_t>(header + 4);
  image_.entry_point = number<uint32_t>(header + 16);
  section_alignment_ = number<uint32_t>(header + 32);
  image_.headers_size = number<uint32_t>(header + 60);
  // The 64-bit kind has four wider fields before the tables, 16 bytes more. The number of tables
  // stands right before the first one.
  tables_ = header + (image_.is_64_bit ? 112 : 96);
  table_count_ = number<uint32_t>(tables_ - 4);
  return true;
}

Place Reader::table(Table which) {
  // Behind the stated number of tables other data may stand. The empty place has address 0, which
  // offset_of() turns into nothing.
  if (static_cast<uint32_t>(which) >= table_count_) return {};
  const uint64_t entry = tables_ + 8 * static_cast<uint64_t>(which);
  return {number<uint32_t>(entry), number<uint32_t>(entry + 4)};
}

bool Reader::read_sections(uint64_t table, uint32_t count) {
  // A table that ends exactly at the end of the file still fits. Checked first, so that the loop
  // stays within the file.
  if (count > kMostSections || table + count * kSectionHeader > source_.size()) return false;
  for (uint64_t at = table; at < table + count * kSectionHeader; at += kSectionHeader) {
    std::string name(8, '\0');
    source_.read(at, name);
    // Filled by position: the order must stay that of the members of PeSection.
    image_.sections.push_back({std::move(name), number<uint32_t>(at + 8), number<uint32_t>(at + 12),
                               number<uint32_t>(at + 16), number<uint32_t>(at + 20),
                               number<uint32_t>(at + 36)});
  }
  return true;
}

std::optional<uint64_t> Reader::offset_of(uint64_t address) const {
  if (address == 0) return std::nullopt;
  for (const PeSection& section : image_.sections) {
    // The first comparison keeps the subtraction from wrapping. The size in the file decides,
    // since an address beyond it has no bytes there. The first section that fits wins.
    if (address < section.address || address - section.address >= section.raw_size) continue;
    // Windows loads whole disk sectors, unless the program's pages are smaller than the processor's.
    const uint64_t start = section_alignment_ >= 4096 ? section.raw_offset & ~0x1ffU : section.raw_offset;
    // With an alignment of 0x1000, a raw offset of 0x410 becomes 0x400, so address 0x1020 in a
    // section at 0x1000 stands at 0x420.
    return start + (address - section.address);
  }
  // The headers are loaded at the start of the image, so there address and offset agree.
  if (address < image_.headers_size) return address;
  return std::nullopt;
}

void Reader::read_imports() {
  const uint64_t first = table(kImportTable).address;
  for (uint64_t i = 0; i < kMostLibraries && image_.imports.size() < kMostImports; ++i) {
    const auto library = offset_of(first + i * kLibraryEntry);
    if (!library) return;
    const auto names = number<uint32_t>(*library);
    const auto addresses = number<uint32_t>(*library + 16);
    // An entry without a name or without addresses closes the table.
    if (number<uint32_t>(*library + 12) == 0 || addresses == 0) return;
    // The list of names may be absent; in the file, the list of addresses then holds the same
    // entries.
    read_functions(names != 0 ? names : addresses);
  }
}

void Reader::read_functions(uint64_t table) {
  const uint64_t width = image_.is_64_bit ? 8 : 4;
  for (; image_.imports.size() < kMostImports; table += width) {
    const auto entry = offset_of(table);
    if (!entry) return;
    const uint64_t function = image_.is_64_bit ? number<uint64_t>(*entry) : number<uint32_t>(*entry);
    if (function == 0) return;
    // The highest bit marks an import by number: bit 31 of 4 bytes, bit 63 of 8. So 0x80000010 in
    // a 32-bit program is number 16 and has no name to follow.
    const bool by_number = function >> (8 * width - 1) != 0;
    const auto name = by_number ? std::nullopt : offset_of(function + 2);  // behind a hint of two bytes
    // Ends this library's list only; read_imports() goes on with the next.
    if (!by_number && !name) return;
    image_.imports.push_back(name ? text(*name, kLongestName) : "");
  }
}

}  // namespace

std::optional<PeImage> read_pe_image(ByteSource& source) { return Reader(source).read(); }

}  // namespace engine

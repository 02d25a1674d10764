#include "engine/zip_reader.h"

#include <array>
#include <minizip/unzip.h>
#include <unicode/unistr.h>
#include <zlib.h>

#include "base/text.h"

namespace engine {

namespace {

constexpr std::size_t kLongestName = 65535;
/// A directory entry without its name, extra field and comment.
constexpr uint64_t kDirectoryEntry = 46;
constexpr uLong kEncrypted = 1;

/// The library reads through these calls.
struct Stream {
  ByteSource source;
  uint64_t position = 0;
};

Stream& stream(voidpf opaque) { return *static_cast<Stream*>(opaque); }

uLong read_stream(voidpf opaque, voidpf, void* buffer, uLong size) {
  const std::size_t count =
      stream(opaque).source.read(stream(opaque).position, {static_cast<char*>(buffer), size});
  stream(opaque).position += count;
  return count;
}

long seek_stream(voidpf opaque, voidpf, ZPOS64_T offset, int origin) {
  if (origin == ZLIB_FILEFUNC_SEEK_CUR) offset += stream(opaque).position;
  if (origin == ZLIB_FILEFUNC_SEEK_END) offset += stream(opaque).source.size();
  stream(opaque).position = offset;
  return 0;
}

zlib_filefunc64_def calls_to(Stream& input) {
  zlib_filefunc64_def calls{};
  calls.zopen64_file = [](voidpf opaque, const void*, int) { return opaque; };
  calls.zread_file = read_stream;
  calls.ztell64_file = [](voidpf opaque, voidpf) -> ZPOS64_T { return stream(opaque).position; };
  calls.zseek64_file = seek_stream;
  calls.zclose_file = [](voidpf, voidpf) { return 0; };
  calls.zerror_file = [](voidpf, voidpf) { return 0; };
  calls.opaque = &input;
  return calls;
}

/// Old archivers wrote names in the code page of the first PCs.
std::string name_as_text(std::string_view raw) {
  if (text::is_valid_utf8(raw)) return std::string(raw);
  std::string name;
  icu::UnicodeString(raw.data(), static_cast<int32_t>(raw.size()), "ibm-437").toUTF8String(name);
  return name;
}

}  // namespace

struct ZipReader::Library {
  explicit Library(ByteSource source) : input{std::move(source)} {
    zlib_filefunc64_def calls = calls_to(input);
    file = unzOpen2_64("", &calls);
    inflateInit2(&inflater, -MAX_WBITS);  // without memory for it, inflating fails
  }
  ~Library() {
    inflateEnd(&inflater);
    if (file != nullptr) unzClose(file);
  }

  /// Goes on behind the current entry, whatever number of entries the archive states: that number may hide
  /// some from us that other programs unpack.
  bool advance() {
    if (file == nullptr) return false;
    if (entries == 0) return unzGoToFirstFile(file) == UNZ_OK;
    unz64_file_pos place{};
    if (unzGetFilePos64(file, &place) != UNZ_OK) return false;
    place.pos_in_zip_directory +=
        kDirectoryEntry + info.size_filename + info.size_file_extra + info.size_file_comment;
    place.num_of_file = entries;
    return unzGoToFilePos64(file, &place) == UNZ_OK;
  }

  /// The entry's next bytes as they stand in the archive; 0 at their end.
  std::optional<std::size_t> read_packed(std::span<char> piece) {
    const int count = unzReadCurrentFile(file, piece.data(), static_cast<unsigned>(piece.size()));
    if (count < 0) return std::nullopt;
    return static_cast<std::size_t>(count);
  }

  std::optional<std::size_t> read_deflated(std::span<char> piece) {
    inflater.next_out = reinterpret_cast<Bytef*>(piece.data());
    inflater.avail_out = static_cast<uInt>(piece.size());
    while (inflater.avail_out > 0 && !is_inflated) {
      if (inflater.avail_in == 0) {
        const auto count = read_packed(packed);
        if (!count || *count == 0) return std::nullopt;
        inflater.next_in = reinterpret_cast<Bytef*>(packed.data());
        inflater.avail_in = static_cast<uInt>(*count);
      }
      const int state = inflate(&inflater, Z_NO_FLUSH);
      is_inflated = state == Z_STREAM_END;
      if (state != Z_OK && !is_inflated) return std::nullopt;
    }
    return piece.size() - inflater.avail_out;
  }

  Stream input;
  unzFile file = nullptr;
  unz_file_info64 info{};
  std::string raw_name = std::string(kLongestName, '\0');
  uint64_t entries = 0;

  // The opened entry. The library could inflate it too, but would stop at the stated size, behind which other
  // programs unpack more.
  z_stream inflater{};
  std::array<char, 16384> packed;
  bool is_inflated = false;
  uint64_t read = 0;
  uLong checksum = 0;
};

ZipReader::ZipReader(ByteSource source) : library_(std::make_unique<Library>(std::move(source))) {}
ZipReader::~ZipReader() = default;

std::optional<ZipEntry> ZipReader::next() {
  Library& zip = *library_;
  if (!zip.advance()) return std::nullopt;
  if (unzGetCurrentFileInfo64(zip.file, &zip.info, zip.raw_name.data(), zip.raw_name.size(), nullptr, 0,
                              nullptr, 0) != UNZ_OK)
    return std::nullopt;
  ++zip.entries;
  const std::string_view raw = std::string_view(zip.raw_name).substr(0, zip.info.size_filename);
  // Only a name says what is a folder, and some programs open it as a file.
  const bool is_folder = (raw.ends_with('/') || raw.ends_with('\\')) && zip.info.uncompressed_size == 0;
  return ZipEntry{name_as_text(raw), is_folder, zip.info.uncompressed_size};
}

bool ZipReader::was_whole() const {
  unz_global_info64 stated{};
  return library_->file != nullptr && unzGetGlobalInfo64(library_->file, &stated) == UNZ_OK &&
         library_->entries >= stated.number_entry;
}

bool ZipReader::open() {
  Library& zip = *library_;
  if ((zip.info.flag & kEncrypted) != 0) return false;
  if (zip.info.compression_method != 0 && zip.info.compression_method != Z_DEFLATED) return false;
  inflateReset(&zip.inflater);
  zip.inflater.avail_in = 0;
  zip.is_inflated = false;
  zip.read = 0;
  zip.checksum = crc32(0, nullptr, 0);
  constexpr int kAsItIs = 1;
  int method = 0;
  return unzOpenCurrentFile2(zip.file, &method, nullptr, kAsItIs) == UNZ_OK;
}

std::optional<std::size_t> ZipReader::read(std::span<char> piece) {
  Library& zip = *library_;
  const bool is_deflated = zip.info.compression_method == Z_DEFLATED;
  const auto count = is_deflated ? zip.read_deflated(piece) : zip.read_packed(piece);
  if (!count) return std::nullopt;
  zip.read += *count;
  zip.checksum = crc32_z(zip.checksum, reinterpret_cast<const Bytef*>(piece.data()), *count);
  const bool is_as_stated = *count > 0
                                ? zip.read <= zip.info.uncompressed_size
                                : zip.read == zip.info.uncompressed_size && zip.checksum == zip.info.crc;
  if (!is_as_stated) return std::nullopt;
  return count;
}

}  // namespace engine

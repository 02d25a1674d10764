#include "protection/monitors/scrambled_files.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "base/files.h"
#include "engine/entropy.h"

namespace monitors {

namespace {

using namespace std::string_view_literals;

constexpr std::size_t kMostRead = 64 * 1024;
constexpr std::size_t kFewestBytes = 1024;
/// Some ransomware is in a hurry and encrypts no more of a file.
constexpr std::size_t kFirstPiece = 4096;
/// 7.5 of 8 bits a byte.
constexpr float kRandom = 7.5F / 8;

/// Compressed content looks random too, but says what it is. Each needs more than a small number: ransomware
/// writes the length of its key first, or its version.
constexpr std::array kKnownBeginnings = {
    "PK\3\4"sv,              // ZIP, and the documents that are one
    "PK\5\6"sv,              // empty ZIP
    "\x1F\x8B"sv,            // gzip
    "7z\xBC\xAF\x27\x1C"sv,  // 7z
    "Rar!\x1A\x07"sv,        // RAR
    "\xFD"
    "7zXZ\0"sv,            // xz
    "BZh"sv,               // bzip2
    "MSCF"sv,              // cabinet
    "\xFF\xD8\xFF"sv,      // JPEG
    "\x89PNG"sv,           // PNG
    "GIF8"sv,              // GIF
    "RIFF"sv,              // WAV, AVI, WebP
    "\x1A\x45\xDF\xA3"sv,  // Matroska, WebM
    "OggS"sv,              // Ogg
    "fLaC"sv,              // FLAC
    "ID3"sv,               // MP3 with a tag
    "FLV"sv,               // Flash video
    "wvpk"sv,              // WavPack
    "MAC "sv,              // Monkey's Audio
    "FORM"sv,              // AIFF
    "caff"sv,              // Core Audio
    "DSD "sv,              // DSD audio
    "TTA1"sv,              // True Audio
    "MPCK"sv,              // Musepack
    "\x0B\x77"sv,          // AC-3
    "\x7F\xFE\x80\x01"sv,  // DTS
    ".RMF"sv,              // RealMedia
    "\xFF\x0A"sv,          // JPEG XL without boxes
    "\x76\x2F\x31\x01"sv,  // OpenEXR
    "AT&TFORM"sv,          // DjVu
    "\xFF\x4F\xFF\x51"sv,  // JPEG 2000 without boxes
    "\x30\x26\xB2\x75"sv,  // WMA, WMV
    "MZ"sv,                // Windows program
    "\xD0\xCF\x11\xE0"sv,  // older office documents
    "SQLite format 3"sv,   // SQLite
    "BM"sv,                // BMP
    "8BPS"sv,              // Photoshop
    "AC10"sv,              // AutoCAD
    "!BDN"sv,              // Outlook
    "\xE4\x52\x5C\x7B"sv,  // OneNote
    "\x03\xD9\xA2\x9A"sv,  // KeePass
    "II\x2A\0"sv,          // TIFF
    "MM\0\x2A"sv,          // TIFF
    "II+\0"sv,             // BigTIFF
    "MM\0+"sv,             // BigTIFF
    "FUJIFILM"sv,          // raw photos: RAF
    "IIRO"sv,              // ORF
    "IIRS"sv,              // ORF
    "IIU\0"sv,             // RW2
    "FOVb"sv,              // X3F
    "\0\0\1\xBA"sv,        // MPEG program stream
    "\0\0\1\xB3"sv,        // MPEG video
    "PACK"sv,              // git: objects
    "\xFFtOc"sv,           // git: their index
    "DIRC"sv,              // git: what is staged
    "MIDX"sv,              // git: index of several packs
    "CGPH"sv,              // git: commit graph
    "RIDX"sv,              // git: reverse index
    "BITM"sv,              // git: bitmap
    "wOFF"sv,              // WOFF
    "wOF2"sv,              // WOFF2
    "\x28\xB5\x2F\xFD"sv,  // Zstandard
    "\x04\x22\x4D\x18"sv,  // LZ4
    "LZIP"sv,              // lzip
    "\x5D\0\0"sv,          // LZMA
    "!<arch>\n"sv,         // Debian package, library
    "\xED\xAB\xEE\xDB"sv,  // RPM package
    "\x93NUMPY"sv,         // NumPy
    "\x89HDF"sv,           // HDF5
    "PAR1"sv,              // Parquet
    "ARROW1"sv,            // Arrow, Feather
    "ORC"sv,               // ORC
    "Obj\1"sv,             // Avro
    "MATLAB "sv,           // MATLAB
    "CDF\1"sv,             // NetCDF
    "CDF\2"sv,             // NetCDF
    "CDF\5"sv,             // NetCDF
    "GRIB"sv,              // weather
    "SIMPLE  ="sv,         // FITS: astronomy
    "LASF"sv,              // LAS, LAZ: laser scans
    "CRAM"sv,              // genomes
    "TDSm"sv,              // LabVIEW
    "ZISRAWFILE"sv,        // microscopy: Zeiss
    "\xDA\xCE\xBE\x0A"sv,  // microscopy: Nikon
    "$FL2"sv,              // SPSS
    "$FL3"sv,              // SPSS, compressed
    "<stata_dta>"sv,       // Stata
    "\x80\x04\x95"sv,      // Python pickle
    "\x80\x05\x95"sv,      // Python pickle
    "GGUF"sv,              // language models
    "PGDMP"sv,             // PostgreSQL: backup
    "REDIS"sv,             // Redis
    "\x0A\x0D\x0D\x0A"sv,  // recorded network traffic
    "\xD4\xC3\xB2\xA1"sv,  // recorded network traffic
    "gimp xcf"sv,          // GIMP
    "BLENDER"sv,           // Blender
    "Kaydara FBX"sv,       // FBX
    "glTF"sv,              // glTF
    "RF64"sv,              // long WAV
    "FRM8"sv,              // DSD audio
    "#!AMR"sv,             // voice recordings
    "\x06\x0E\x2B\x34"sv,  // MXF: films
    "\0\0\0\1\x09"sv,      // H.264
    "\0\0\0\1\x27"sv,      // H.264
    "\0\0\0\1\x67"sv,      // H.264
    "\0\0\0\1\x40\1"sv,    // H.265
    "\0\0\0\1\x46\1"sv,    // H.265
    "%!PS"sv,              // PostScript
    "\x06\x06\xED\xF5"sv,  // InDesign
    "OTTO"sv,              // OpenType
    "\0\1\0\0Standard"sv,  // Access
    "\x7F"
    "ELF"sv,           // program
    "xar!"sv,          // macOS package
    "hsqs"sv,          // SquashFS: Snap
    "\0GITCRYPT\0"sv,  // git-crypt: a checkout without the key
};

/// These say it further behind.
constexpr std::pair<std::size_t, std::string_view> kKnownLater[] = {
    {8, "DUCK"},       // DuckDB
    {60, "BOOKMOBI"},  // Kindle
    {128, "DICM"},     // DICOM: medical pictures
    {257, "ustar"},    // tar
};

/// Behind the four bytes of their size.
constexpr std::array kFirstBoxes = {"wide"sv, "mdat"sv, "moov"sv, "moof"sv, "free"sv, "skip"sv,
                                    "ftyp"sv, "styp"sv, "sidx"sv, "emsg"sv, "jP  "sv, "JXL "sv};

/// Mails and printers put lines of text before it, and editors a byte order mark. Ransomware may have put its
/// key there, a number or its own name.
bool is_pdf(std::string_view content) {
  const std::size_t at = content.substr(0, 1024).find("%PDF");
  if (at == std::string_view::npos) return false;
  const std::string_view before = content.substr(0, at);
  const auto is_text = [](char byte) {
    return (byte >= ' ' && byte <= '~') ||
           std::string_view("\t\n\f\r\x1B").find(byte) != std::string_view::npos;
  };
  const bool is_whole_lines = before.empty() || before.ends_with('\n') || before.ends_with('\r');
  return before == "\xEF\xBB\xBF" || (is_whole_lines && std::ranges::all_of(before, is_text));
}

bool is_zlib(std::string_view content) {
  const auto byte = [&](std::size_t at) { return static_cast<unsigned char>(content[at]); };
  return byte(0) == 0x78 && (byte(0) * 256 + byte(1)) % 31 == 0;
}

/// Every frame begins with eleven set bits.
bool is_mpeg_audio(std::string_view content) {
  return content[0] == '\xFF' && (static_cast<unsigned char>(content[1]) & 0xE0) == 0xE0;
}

/// Packets of 188 bytes that begin with a "G"; cameras and discs put four bytes before each.
bool is_transport_stream(std::string_view content) {
  const auto is_made_of = [&](std::size_t first, std::size_t packet) {
    for (std::size_t at = first; at < content.size(); at += packet) {
      if (content[at] != 'G') return false;
    }
    return true;
  };
  return is_made_of(0, 188) || is_made_of(4, 192);
}

bool has_known_format(std::string_view content) {
  const auto says_later = [&](const auto& known) {
    return content.substr(known.first).starts_with(known.second);
  };
  return std::ranges::any_of(kKnownBeginnings, [&](auto known) { return content.starts_with(known); }) ||
         std::ranges::any_of(kKnownLater, says_later) || is_pdf(content) || is_zlib(content) ||
         std::ranges::find(kFirstBoxes, content.substr(4, 4)) != kFirstBoxes.end() ||
         is_mpeg_audio(content) || is_transport_stream(content);
}

/// Empty when it can't be read.
std::string beginning(const std::filesystem::path& file) {
  const Result<OpenFile> opened = files::open_regular(file, files::Links::Refuse);
  if (!opened.ok()) return "";
  std::string content(kMostRead, '\0');
  content.resize(files::read_piece(*opened, content).value_or(0));
  return content;
}

/// As a whole, or at its beginning.
bool is_random(std::string_view content) {
  engine::ByteSource source(content);
  const std::array<engine::ByteRange, 2> ranges = {
      {{0, content.size()}, {0, std::min(content.size(), kFirstPiece)}}};
  return std::ranges::max(engine::entropies(source, ranges).value()) >= kRandom;
}

}  // namespace

std::optional<bool> is_scrambled(const std::filesystem::path& file) {
  const std::string content = beginning(file);
  if (content.size() < kFewestBytes) return std::nullopt;
  return !has_known_format(content) && is_random(content);
}

std::optional<bool> looks_random(const std::filesystem::path& file) {
  const std::string content = beginning(file);
  if (content.size() < kFewestBytes) return std::nullopt;
  return is_random(content);
}

}  // namespace monitors

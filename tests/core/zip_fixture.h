#pragma once

#include <string>
#include <vector>
#include <zlib.h>

#include "little_endian.h"

/// One entry of an archive that a test puts together, sound or not.
struct ZipFixtureEntry {
  std::string name;
  std::string content;
  /// How often the directory lists it: bombs list the same packed bytes many times.
  int listed = 1;
  bool says_encrypted = false;
  bool has_wrong_checksum = false;
  /// Added to the stated size.
  int wrong_size = 0;
  /// Stands behind the content, but neither the stated size nor the checksum counts it.
  std::string hidden = {};
  int method = Z_DEFLATED;
};

inline std::string deflated(const std::string& content) {
  z_stream stream{};
  deflateInit2(&stream, 1, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
  std::string packed(deflateBound(&stream, content.size()), '\0');
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(content.data()));
  stream.avail_in = static_cast<uInt>(content.size());
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = static_cast<uInt>(packed.size());
  deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

/// The archive's bytes. `stated_entries` is the number at its end when that isn't the true one.
inline std::string zip_fixture(const std::vector<ZipFixtureEntry>& entries, int stated_entries = -1) {
  std::string archive;
  std::string directory;
  int listed = 0;
  for (const ZipFixtureEntry& entry : entries) {
    const std::string whole = entry.content + entry.hidden;
    const std::string packed = entry.method == Z_DEFLATED ? deflated(whole) : whole;
    const auto checksum = crc32(0, reinterpret_cast<const Bytef*>(entry.content.data()),
                                static_cast<uInt>(entry.content.size()));
    // Version, flags, method, time, date, checksum, sizes and the length of the name: the same in both
    // places.
    const std::string facts =
        little_endian(20, 2) + little_endian(entry.says_encrypted ? 1 : 0, 2) +
        little_endian(static_cast<uint64_t>(entry.method), 2) + little_endian(0, 4) +
        little_endian(entry.has_wrong_checksum ? ~checksum : checksum, 4) + little_endian(packed.size(), 4) +
        little_endian(entry.content.size() + static_cast<uint64_t>(entry.wrong_size), 4) +
        little_endian(entry.name.size(), 2);
    const std::string listing = "PK\1\2" + little_endian(20, 2) + facts + little_endian(0, 12) +
                                little_endian(archive.size(), 4) + entry.name;
    for (int i = 0; i < entry.listed; ++i) directory += listing;
    listed += entry.listed;
    archive += "PK\3\4" + facts + little_endian(0, 2) + entry.name + packed;
  }
  const auto count = little_endian(static_cast<uint64_t>(stated_entries >= 0 ? stated_entries : listed), 2);
  const std::string end = "PK\5\6" + little_endian(0, 4) + count + count +
                          little_endian(directory.size(), 4) + little_endian(archive.size(), 4) +
                          little_endian(0, 2);
  return archive + directory + end;
}

/*
 * Builds the bytes of a Windows program from a few plain fields, for tests of code that reads such
 * files. The imports are first turned into one more section behind the caller's, so that the table
 * of sections and the contents treat them all alike. Then come the headers, the table of sections
 * and the padded contents, in the order in which they stand in the file. Addresses in memory and
 * places on disk are counted separately.
 */
#pragma once

#include <string>
#include <vector>

#include "little_endian.h"

/// A Windows program that a test puts together: headers, sections and imports, but nothing that runs.
struct ProgramFixture {
  struct Section {
    std::string name;
    std::string content;
    uint32_t flags = 0x60000020;  ///< code that can be read and executed
  };

  std::vector<Section> sections;
  std::vector<std::string> imports;
  /// In memory the sections stand at 0x10000, 0x20000, …, and the imports behind them.
  uint32_t entry_point = 0x10000;
  bool is_64_bit = true;
  bool is_dotnet = false;

  std::string bytes() const;
};

inline std::string ProgramFixture::bytes() const {
  constexpr std::size_t kDisk = 512;
  constexpr uint32_t kMemory = 0x10000;
  const auto padded = [](std::string text, std::size_t unit) {
    // Rounds up to whole units: with 512, a text of 513 bytes grows to 1024, while 0 and 512 stay
    // as they are.
    text.resize((text.size() + unit - 1) / unit * unit, '\0');
    return text;
  };
  const int width = is_64_bit ? 8 : 4;
  std::vector<Section> all = sections;
  // One step behind the last section: with two sections the imports stand at 0x30000.
  const uint64_t imports_at = (all.size() + 1) * kMemory;
  if (!imports.empty()) {
    // The library's entry and an empty one, the list of functions, their names.
    const uint64_t functions = 40;
    std::string list;
    std::string names;
    // The names follow the list and its closing zero: two imports at 8 bytes each give 40 + 3 * 8
    // = 64.
    const uint64_t names_at = functions + (imports.size() + 1) * static_cast<uint64_t>(width);
    for (const std::string& import : imports) {
      list += little_endian(imports_at + names_at + names.size(), width);
      names += little_endian(0, 2) + import + '\0';
    }
    list += little_endian(0, width);
    const auto list_at = little_endian(imports_at + functions, 4);
    const std::string library =
        list_at + little_endian(0, 8) + little_endian(imports_at + names_at, 4) + list_at;
    all.push_back({".idata", library + std::string(20, '\0') + list + names, 0x40000040});
  }

  std::string tables(16 * 8, '\0');
  if (!imports.empty()) tables.replace(8, 8, little_endian(imports_at, 4) + little_endian(40, 4));
  // Table 14 points at the first section, so the caller's content there serves as the .NET header.
  if (is_dotnet) tables.replace(14 * 8, 8, little_endian(kMemory, 4) + little_endian(72, 4));
  std::string header = little_endian(is_64_bit ? 0x20b : 0x10b, 2) + little_endian(0, 2) +
                       little_endian(kDisk, 4) + little_endian(0, 8) + little_endian(entry_point, 4) +
                       little_endian(0, 12) + little_endian(4096, 4) + little_endian(kDisk, 4) +
                       little_endian(0, 20) + little_endian(1024, 4);
  // The number of tables stands at byte 108 of the 64-bit header and at byte 92 of the 32-bit one.
  header.resize(is_64_bit ? 108 : 92, '\0');
  header += little_endian(16, 4) + tables;

  // Byte 60 holds the place of the PE mark, 64. The mark is given its length, or it would end at
  // its first zero.
  std::string file = "MZ" + std::string(58, '\0') + little_endian(64, 4) + std::string("PE\0\0", 4) +
                     little_endian(is_64_bit ? 0x8664 : 0x14c, 2) + little_endian(all.size(), 2) +
                     little_endian(0, 12) + little_endian(header.size(), 2) + little_endian(2, 2) + header;
  // The table takes 40 bytes a section and is not written yet: 64-bit with one section makes 328 +
  // 40 = 368, so contents begin at 512.
  std::size_t content_at = padded(file + std::string(40 * all.size(), '\0'), kDisk).size();
  uint32_t address = kMemory;
  for (const Section& section : all) {
    const std::size_t size = padded(section.content, kDisk).size();
    std::string name = section.name;
    name.resize(8, '\0');
    file += name + little_endian(section.content.size(), 4) + little_endian(address, 4) +
            little_endian(size, 4) + little_endian(content_at, 4) + little_endian(0, 12) +
            little_endian(section.flags, 4);
    content_at += size;
    // A content of more than 0x10000 bytes would reach into the next section's addresses.
    address += kMemory;
  }
  file = padded(file, kDisk);
  for (const Section& section : all) file += padded(section.content, kDisk);
  return file;
}

/*
 * Turns a Windows program into the fixed row of numbers that a model takes. Cheap refusals come
 * first: tiny files and Linux boot images are turned away, then read_pe_image must accept the
 * headers, and only then are the entropies worked out. These come as one list, the whole file
 * first and the sections behind it, and the extraction relies on that order. Counts and stated
 * sizes are divided by a whole and capped at 1, so that a false number in the file can't leave the
 * range.
 */
#include "engine/pe_features.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/text.h"
#include "engine/entropy.h"
#include "engine/pe_image.h"

namespace engine {

namespace {

// Compared with the start of a lowered name, so the entries must be in small letters.
constexpr std::array<std::string_view, 9> kUsualNames{".text",  ".data",  ".rdata", ".bss",  ".rsrc",
                                                      ".reloc", ".idata", ".edata", ".pdata"};

// Looked for anywhere in an import's name, with the case as written: "CreateService" also matches
// "CreateServiceA" and "CreateServiceW".
constexpr std::string_view kSuspiciousNames[] = {
    "VirtualAlloc",         "VirtualProtect",
    "WriteProcessMemory",   "CreateRemoteThread",
    "NtUnmapViewOfSection", "SetWindowsHookEx",
    "GetAsyncKeyState",     "InternetOpen",
    "URLDownloadToFile",    "WinExec",
    "ShellExecute",         "RegSetValueEx",
    "CryptEncrypt",         "IsDebuggerPresent",
    "GetTickCount",         "OpenProcess",
    "ReadProcessMemory",    "AdjustTokenPrivileges",
    "LookupPrivilegeValue", "CreateService",
};

/// The part of the file that a section fills.
ByteRange range_in_file(const PeSection& section, uint64_t file_size) {
  // Such a section still gets a range, so that the list of entropies stays in step with the
  // sections.
  if (section.raw_size == 0 || section.raw_offset >= file_size) return {};
  // The sum is made in 64 bits, as two large 32-bit numbers would wrap around. In a file of 1000
  // bytes, offset 800 and size 512 give 800 to 1000.
  return {section.raw_offset, std::min(file_size, uint64_t{section.raw_offset} + section.raw_size)};
}

/// Of the whole file first, then of each section; nothing when the file can't be read.
std::optional<std::vector<float>> entropies_of(const PeImage& image, ByteSource& source) {
  std::vector<ByteRange> ranges{{0, source.size()}};
  for (const PeSection& section : image.sections) ranges.push_back(range_in_file(section, source.size()));
  return entropies(source, ranges);
}

/// Boot images of Linux are valid Windows programs too; these marks tell them apart.
bool is_linux_kernel(ByteSource& source) {
  const auto has = [&](uint64_t offset, std::string_view mark) {
    std::array<char, 4> bytes{};
    // A read cut short by the end of the file counts as no mark.
    return source.read(offset, bytes) == 4 && std::string_view(bytes.data(), 4) == mark;
  };
  return has(514, "HdrS") || has(56, "ARMd");
}

bool has_usual_name(const PeSection& section) {
  // The name still has its zeros at the end, so a test for equality would fail on ".text". By its
  // start, ".text2" passes too.
  const std::string name = text::ascii_lower(section.name);
  return std::ranges::any_of(kUsualNames, [&](std::string_view usual) { return name.starts_with(usual); });
}

bool is_suspicious(const std::string& import) {
  return std::ranges::any_of(kSuspiciousNames,
                             [&](std::string_view name) { return import.find(name) != std::string::npos; });
}

float flag(bool is_set) { return is_set ? 1.0F : 0.0F; }

/// A share of the whole, at most 1.
float share(uint64_t part, uint64_t whole) {
  // `whole` must not be 0, since 0 / 0 is no number and std::min would let it through.
  return std::min(static_cast<float>(part) / static_cast<float>(whole), 1.0F);
}

}  // namespace

std::optional<PeFeatures> extract_pe_features(ByteSource source) {
  const uint64_t size = source.size();
  // The smallest size also keeps the logarithm and the shares of the file's size below from
  // meeting a 0.
  if (size < 64 || is_linux_kernel(source)) return std::nullopt;
  const auto image = read_pe_image(source);
  if (!image) return std::nullopt;
  const auto entropy = entropies_of(*image, source);
  if (!entropy) return std::nullopt;

  const std::vector<PeSection>& sections = image->sections;
  const auto sections_that = [&](auto test) {
    return static_cast<uint64_t>(std::ranges::count_if(sections, test));
  };
  const auto is_named = [](std::string_view part) {
    return [part](const PeSection& section) { return section.name.find(part) != std::string::npos; };
  };

  PeFeatures features{.has_clr_header = image->has_clr_header};
  auto& values = features.values;
  using enum PeFeatures::Index;
  // The natural logarithm: 1 MiB gives 13.86 / 25, about 0.55. The cap is reached near 72 GB.
  values[kFileSize] = std::min(std::log(static_cast<float>(size)) / 25.0F, 1.0F);
  values[kFileEntropy] = entropy->front();
  values[kSections] = share(sections.size(), 20);
  // Without sections this stays 1, while the highest and the mean stay 0.
  values[kLowestEntropy] = 1;
  if (!sections.empty()) {
    // Leaves out the whole file's entropy, so that one value for each section remains and the mean
    // can divide by their number.
    const std::span<const float> of_sections = std::span(*entropy).subspan(1);
    float sum = 0;
    for (const float one : of_sections) sum += one;
    values[kLowestEntropy] = std::clamp(std::ranges::min(of_sections), 0.0F, 1.0F);
    values[kHighestEntropy] = std::clamp(std::ranges::max(of_sections), 0.0F, 1.0F);
    values[kMeanEntropy] = sum / static_cast<float>(sections.size());
  }
  values[kImports] = share(image->imports.size(), 500);
  values[kExports] = share(image->exports, 100);
  values[kIs64Bit] = flag(image->is_64_bit);
  values[kHasDebugData] = flag(image->has_debug_data);
  values[kHasThreadLocalStorage] = flag(image->has_thread_local_storage);
  values[kHasRelocations] = flag(std::ranges::any_of(sections, is_named(".reloc")));
  values[kHasOptionalHeader] = flag(image->has_optional_header);
  values[kHeaderShare] = share(image->headers_size, size);
  values[kCodeShare] = share(image->code_size, size);
  // Both flags must be set on the same section. One such section gives 0.2, five or more give 1.
  values[kWritableCode] = share(sections_that([](const PeSection& section) {
                                  return (section.flags & PeSection::kExecutable) != 0 &&
                                         (section.flags & PeSection::kWritable) != 0;
                                }),
                                5);
  // An import counts once, however many of the names it contains; three such imports give 0.3.
  values[kSuspiciousImports] =
      share(static_cast<uint64_t>(std::ranges::count_if(image->imports, is_suspicious)), 10);
  // Without sections this is 0 / 1 rather than 0 / 0. One unusual name among four sections gives
  // 0.25.
  values[kUnusualSectionNames] =
      share(sections.size() - sections_that(has_usual_name), std::max<uint64_t>(sections.size(), 1));
  // Adds up sizes as stated, which together may exceed the file; share() caps the result.
  uint64_t resources = 0;
  for (const PeSection& section : sections)
    if (is_named(".rsrc")(section)) resources += section.raw_size;
  values[kResourceShare] = share(resources, size);
  if (image->has_optional_header && !sections.empty()) {
    // The end is the first address behind the section: with address 0x1000 and size 0x500, an
    // entry point of 0x14ff gives 0 and 0x1500 gives 1.
    const uint64_t first_end = uint64_t{sections.front().address} + sections.front().virtual_size;
    values[kStartsOutsideFirstSection] = flag(image->entry_point >= first_end);
  }
  return features;
}

}  // namespace engine

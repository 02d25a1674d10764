#include "engine/zip_directory.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace engine {

namespace {

using namespace std::string_view_literals;

constexpr std::string_view kEnd = "PK\5\6";
constexpr uint32_t kBeginning = 0x04034b50;
constexpr uint32_t kFactsBehind = 0x08074b50;
constexpr uint32_t kListed = 0x02014b50;
constexpr uint32_t kWideEnd = 0x06064b50;
constexpr uint32_t kWideEndPointer = 0x07064b50;

// Sizes without names, extra fields and comments.
constexpr uint64_t kBeginningSize = 30;
constexpr uint64_t kListedSize = 46;
constexpr uint64_t kEndSize = 22;
constexpr uint64_t kWideEndSize = 56;
constexpr uint64_t kWideEndPointerSize = 20;
constexpr uint64_t kLongestComment = 65535;

/// Stands for a number that has no room in its place.
constexpr uint64_t kTooLarge = 0xFFFFFFFF;

constexpr uint16_t kWideNumbers = 0x0001;
constexpr uint16_t kUnicodeName = 0x7075;

/// The end record's: this part's number, that of the directory's part, entries in this part and in all, the
/// directory's size and place.
using EndNumbers = std::array<uint64_t, 6>;
constexpr EndNumbers kTooLargeAtEnd = {0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, kTooLarge, kTooLarge};

EndNumbers numbers_at_end(ByteSource& source, uint64_t record) {
  return {source.number<uint16_t>(record + 4),  source.number<uint16_t>(record + 6),
          source.number<uint16_t>(record + 8),  source.number<uint16_t>(record + 10),
          source.number<uint32_t>(record + 12), source.number<uint32_t>(record + 16)};
}

EndNumbers wide_numbers_at_end(ByteSource& source, uint64_t record) {
  return {source.number<uint32_t>(record + 16), source.number<uint32_t>(record + 20),
          source.number<uint64_t>(record + 24), source.number<uint64_t>(record + 32),
          source.number<uint64_t>(record + 40), source.number<uint64_t>(record + 48)};
}

bool agree(const EndNumbers& narrow, const EndNumbers& wide) {
  for (std::size_t i = 0; i < narrow.size(); ++i) {
    if (narrow[i] != wide[i] && narrow[i] != kTooLargeAtEnd[i]) return false;
  }
  return true;
}

/// What decides how a file is treated.
std::string_view ending(std::string_view name) { return name.substr(std::min(name.rfind('.'), name.size())); }

/// Some programs leave characters out of a name, or end it at its first zero: another kind of file comes out.
bool may_be_shortened(std::string_view name) {
  const std::string_view end = ending(name);
  const auto is_left_out = [](char c) {
    const auto code = static_cast<unsigned char>(c);
    return code < ' ' || code == 0x7F || code == 0xFF || c == ';';
  };
  return name.find('\0') != std::string_view::npos || std::ranges::any_of(end, is_left_out) ||
         end.ends_with('.') || end.ends_with(' ');
}

/// Some programs go by what stands further behind first: the sum in a tape archive's header, or the mark of a
/// disk image. Both have room in an entry's extra field.
bool is_another_kind_too(ByteSource& source) {
  constexpr std::size_t kSumAt = 148;
  constexpr std::size_t kSumSize = 8;
  std::string header = source.text(0, 512);
  header.resize(512);
  const std::string number = header.substr(kSumAt, kSumSize);
  const bool is_number = number.find_first_not_of("01234567 \0"sv) == std::string::npos;
  const uint64_t stated = std::strtoull(number.c_str(), nullptr, 8);
  header.replace(kSumAt, kSumSize, kSumSize, ' ');
  uint64_t sum = 0;
  uint64_t signed_sum = 0;  // as some old programs count
  for (const char c : header) {
    sum += static_cast<unsigned char>(c);
    signed_sum += static_cast<uint64_t>(static_cast<signed char>(c));
  }
  return (is_number && (stated == sum || stated == signed_sum)) || source.text(32769, 5) == "CD001";
}

}  // namespace

ZipDirectory::ZipDirectory(ByteSource& source) : source_(source) {
  const uint64_t tail_at = source.size() - std::min(source.size(), kEndSize + kLongestComment);
  const std::string tail = source.text(tail_at, source.size() - tail_at);
  for (std::size_t at = tail.find(kEnd); at != std::string::npos; at = tail.find(kEnd, at + 1))
    end_records_.push_back(tail_at + at);
  if (end_records_.empty()) return;
  const uint64_t last = end_records_.back();
  is_certain_ =
      last + kEndSize + source.number<uint16_t>(last + 20) == source.size() && !is_another_kind_too(source);
  open_directory();
}

void ZipDirectory::open_directory() {
  end_ = end_records_.back();
  end_records_.pop_back();
  EndNumbers numbers = numbers_at_end(source_, end_);
  const uint64_t pointer = end_ - kWideEndPointerSize;
  if (source_.number<uint32_t>(pointer) == kWideEndPointer) {
    end_ = pointer - kWideEndSize;
    const EndNumbers wide = wide_numbers_at_end(source_, end_);
    is_certain_ = is_certain_ && source_.number<uint32_t>(end_) == kWideEnd &&
                  source_.number<uint64_t>(end_ + 4) == kWideEndSize - 12 &&
                  source_.number<uint64_t>(pointer + 8) == end_ && agree(numbers, wide);
    numbers = wide;
  }
  const auto [part, directory_part, entries_here, entries, size, place] = numbers;
  is_certain_ = is_certain_ && part == 0 && directory_part == 0 && entries_here == entries && place <= end_ &&
                size == end_ - place;
  begin_ = end_ - size;
  if (source_.number<uint32_t>(begin_) != kListed) begin_ = place;
  shift_ = begin_ - place;
  at_ = begin_;
  stated_entries_ = entries;
  entries_ = 0;
  previous_ = {.content_at = 0};
}

std::optional<ListedEntry> ZipDirectory::next() {
  // Not only as many as stated: that number may hide some from us that other programs unpack.
  while (source_.number<uint32_t>(at_) != kListed) {
    // An end record in an entry's comment is the right one to programs that take the first of several.
    const bool has_other_end = !end_records_.empty() && end_records_.back() >= begin_;
    is_certain_ = is_certain_ && !has_other_end && entries_ == stated_entries_ && at_ == end_ &&
                  previous_ends_at(begin_);
    if (is_certain_ || end_records_.empty()) return std::nullopt;
    open_directory();
  }
  ++entries_;
  const uint64_t name_at = at_ + kListedSize;
  const uint64_t extra_at = name_at + source_.number<uint16_t>(at_ + 28);
  const uint64_t comment_at = extra_at + source_.number<uint16_t>(at_ + 30);
  ListedEntry entry{.name = source_.text(name_at, extra_at - name_at),
                    .flags = source_.number<uint16_t>(at_ + 8),
                    .method = source_.number<uint16_t>(at_ + 10),
                    .checksum = source_.number<uint32_t>(at_ + 16),
                    .packed_size = source_.number<uint32_t>(at_ + 20),
                    .size = source_.number<uint32_t>(at_ + 24)};
  uint64_t header = source_.number<uint32_t>(at_ + 42);
  const bool is_in_first_part = source_.number<uint16_t>(at_ + 34) == 0;
  is_certain_ =
      read_extra_fields(extra_at, comment_at, entry.name, {&entry.size, &entry.packed_size, &header}) &&
      is_certain_ && is_in_first_part;
  at_ = comment_at + source_.number<uint16_t>(at_ + 32);
  header += shift_;
  if (source_.number<uint32_t>(header) == kBeginning) {
    entry.content_at = header + kBeginningSize + source_.number<uint16_t>(header + 26) +
                       source_.number<uint16_t>(header + 28);
  }
  is_certain_ =
      is_certain_ && previous_ends_at(header) && begins_as_stated(header, entry) && !may_end_early(entry);
  previous_ = entry;
  return entry;
}

/// Puts in what `numbers` had no room for. False when a field is cut, or gives the entry a name that another
/// kind of file has.
bool ZipDirectory::read_extra_fields(uint64_t at, uint64_t end, std::string_view name,
                                     std::initializer_list<uint64_t*> numbers) {
  const std::string_view stated_ending = ending(name);
  bool is_clear = true;
  while (at + 4 <= end) {
    const auto kind = source_.number<uint16_t>(at);
    const uint64_t content = at + 4;
    at = content + source_.number<uint16_t>(at + 2);
    if (at > end) return false;
    uint64_t wide = content;
    for (uint64_t* number : numbers) {
      if (kind != kWideNumbers || *number != kTooLarge || wide + 8 > at) continue;
      *number = source_.number<uint64_t>(wide);
      wide += 8;
    }
    constexpr uint64_t kBeforeName = 5;
    if (kind == kUnicodeName && at >= content + kBeforeName) {
      const std::string other = source_.text(content + kBeforeName, at - content - kBeforeName);
      if (ending(other) != stated_ending || may_be_shortened(other)) is_clear = false;
    }
  }
  return is_clear;
}

bool ZipDirectory::begins_as_stated(uint64_t header, const ListedEntry& entry) {
  if (!entry.content_at || may_be_shortened(entry.name)) return false;
  const uint64_t name_at = header + kBeginningSize;
  const uint64_t extra_at = name_at + source_.number<uint16_t>(header + 26);
  uint64_t packed_size = source_.number<uint32_t>(header + 18);
  uint64_t size = source_.number<uint32_t>(header + 22);
  if (!read_extra_fields(extra_at, *entry.content_at, entry.name, {&size, &packed_size})) return false;
  const auto is_as_stated = [&](uint64_t here, uint64_t stated) {
    return here == stated || (here == 0 && entry.has_facts_behind());
  };
  return source_.number<uint16_t>(header + 6) == entry.flags &&
         source_.number<uint16_t>(header + 8) == entry.method &&
         is_as_stated(source_.number<uint32_t>(header + 14), entry.checksum) &&
         is_as_stated(packed_size, entry.packed_size) && is_as_stated(size, entry.size) &&
         source_.text(name_at, extra_at - name_at) == entry.name;
}

/// Whether the entry read last, with the facts behind it, ends at `place`.
bool ZipDirectory::previous_ends_at(uint64_t place) {
  if (!previous_.content_at || previous_.packed_size > source_.size()) return false;
  uint64_t at = *previous_.content_at + previous_.packed_size;
  if (!previous_.has_facts_behind()) return at == place;
  // They come with a signature or without, and the sizes in four bytes or in eight.
  const uint64_t length = place - at;
  if (length != 12 && length != 16 && length != 20 && length != 24) return false;
  const bool has_signature = length % 8 == 0;
  if (has_signature && source_.number<uint32_t>(at) != kFactsBehind) return false;
  if (has_signature) at += 4;
  if (source_.number<uint32_t>(at) != previous_.checksum) return false;
  return length >= 20 ? source_.number<uint64_t>(at + 4) == previous_.packed_size &&
                            source_.number<uint64_t>(at + 12) == previous_.size
                      : source_.number<uint32_t>(at + 4) == previous_.packed_size &&
                            source_.number<uint32_t>(at + 8) == previous_.size;
}

/// What is stored as it is may hold what looks like the facts behind it, where some programs end it.
bool ZipDirectory::may_end_early(const ListedEntry& entry) {
  if (entry.method != 0 || !entry.has_facts_behind()) return false;
  constexpr std::string_view kSignature = "PK\7\10";
  constexpr uint64_t kPiece = 64 * 1024;
  const uint64_t end = std::min(*entry.content_at + entry.packed_size, source_.size());
  for (uint64_t at = *entry.content_at; at < end; at += kPiece) {
    const uint64_t size = std::min(kPiece + kSignature.size() - 1, end - at);
    if (source_.text(at, size).find(kSignature) != std::string::npos) return true;
  }
  return false;
}

}  // namespace engine

#include "db/stored_pages.h"

#include <algorithm>
#include <bit>
#include <vector>

namespace db {

namespace {

constexpr std::size_t kFileHead = 100;
constexpr uint64_t kLogHead = 32;
constexpr uint64_t kFrameHead = 24;

uint32_t number_at(std::string_view bytes, std::size_t offset) {
  return static_cast<uint32_t>(big_endian(bytes.substr(offset, 4)));
}

/// Fewer bytes, or none, where the file ends or can't be read.
std::string read_at(const OpenFile& file, uint64_t offset, std::size_t size) {
  std::string bytes(size, '\0');
  bytes.resize(files::read_piece_at(file, offset, bytes).value_or(0));
  return bytes;
}

/// As the file's first page tells it; 1 stands for what its two bytes can't hold.
uint32_t page_size_in(std::string_view head) {
  const auto size = static_cast<uint32_t>(big_endian(head.substr(16, 2)));
  return size == 1 ? 65536 : size;
}

bool is_page_size(uint32_t size) { return std::has_single_bit(size) && size >= 512 && size <= 65536; }

/// Whether the first bytes of the file are such as SQLite writes them for us.
bool is_sound_head(std::string_view head) {
  if (head.size() < kFileHead) return false;
  const auto is_version = [&](std::size_t offset) { return head[offset] == 1 || head[offset] == 2; };
  return head.starts_with(std::string_view("SQLite format 3\0", 16)) && is_page_size(page_size_in(head)) &&
         is_version(18) && is_version(19) && head.substr(20, 4) == std::string_view("\0\x40\x20\x20", 4) &&
         number_at(head, 44) <= 4 &&  // the schema's format
         number_at(head, 52) == 0 &&  // pages stay where they are
         number_at(head, 56) <= 1;    // texts are UTF-8
}

/// The log's running checksum.
struct Checksum {
  uint32_t first = 0, second = 0;
  friend bool operator==(const Checksum&, const Checksum&) = default;

  void add(std::string_view bytes, bool highest_first) {
    const auto next = [&](std::size_t offset) {
      const uint32_t number = number_at(bytes, offset);
      return highest_first ? number : __builtin_bswap32(number);
    };
    for (std::size_t offset = 0; offset + 8 <= bytes.size(); offset += 8) {
      first += next(offset) + second;
      second += next(offset + 4) + first;
    }
  }
  static Checksum at(std::string_view bytes, std::size_t offset) {
    return {number_at(bytes, offset), number_at(bytes, offset + 4)};
  }
};

/// One page in the log.
struct Frame {
  uint32_t page = 0;
  /// How many pages the store has after it, where a change ends here; 0 elsewhere.
  uint32_t count_after = 0;
  /// Where in the log.
  uint64_t content = 0;
  /// Whether it is as it was written behind the one before.
  bool follows = false;

  bool ends_change() const { return count_after > 0; }
};

/// Without those from before the log began anew, which have other marks than the first. What can't be read
/// doesn't end the log.
std::vector<Frame> read_frames(const OpenFile& log, uint64_t size_of_log, Checksum sum, bool highest_first,
                               uint32_t page_size, std::string marks) {
  std::vector<Frame> frames;
  const uint64_t step = kFrameHead + page_size;
  for (uint64_t offset = kLogHead; offset + step <= size_of_log; offset += step) {
    const std::string head = read_at(log, offset, kFrameHead);
    if (head.size() < kFrameHead) continue;
    if (marks.empty()) marks = head.substr(8, 8);
    if (head.compare(8, 8, marks) == 0) {
      sum.add(std::string_view(head).substr(0, 8), highest_first);
      sum.add(read_at(log, offset + kFrameHead, page_size), highest_first);
      const bool follows = sum == Checksum::at(head, 16);
      frames.push_back({number_at(head, 0), number_at(head, 4), offset + kFrameHead, follows});
    }
    sum = Checksum::at(head, 16);
  }
  return frames;
}

}  // namespace

uint64_t big_endian(std::string_view bytes) {
  uint64_t number = 0;
  for (const char byte : bytes) number = number << 8 | static_cast<unsigned char>(byte);
  return number;
}

Result<StoredPages> StoredPages::open(const std::filesystem::path& file) {
  std::filesystem::path log = file;
  log += "-wal";
  StoredPages pages(TRY(files::open_regular(file)), files::open_regular(log).value_or(OpenFile()));
  const std::string head = read_at(pages.file_, 0, kFileHead);
  if (is_sound_head(head)) pages.page_size_ = page_size_in(head);
  pages.size_of_file_ = TRY(files::facts(pages.file_)).size;
  pages.read_log();
  return pages;
}

void StoredPages::read_log() {
  const uint64_t size_of_log = files::facts(log_).value_or({}).size;
  std::vector<Frame> frames;
  if (size_of_log > kLogHead) {
    std::string head = read_at(log_, 0, kLogHead);
    head.resize(kLogHead);  // where it can't be read, the pages behind it may be
    const uint32_t magic = number_at(head, 0);
    const bool highest_first = (magic & 1) != 0;
    Checksum sum;
    sum.add(std::string_view(head).substr(0, 24), highest_first);
    const uint32_t size = number_at(head, 8);
    const bool is_sound = (magic & ~1u) == 0x377f0682 && sum == Checksum::at(head, 24) && is_page_size(size);
    if (is_sound) page_size_ = size;
    frames =
        read_frames(log_, size_of_log, sum, highest_first, page_size_, is_sound ? head.substr(16, 8) : "");
  }
  // SQLite takes the changes before the first damaged page. What a power cut broke off is the last one, since
  // nobody writes behind a change before it is safe: more behind it means that a page was damaged later.
  auto end = std::ranges::find(frames, false, &Frame::follows);
  const auto end_of_damaged =
      std::find_if(end, frames.end(), [](const Frame& frame) { return frame.ends_change(); });
  has_lost_changes_ =
      end_of_damaged != frames.end() &&
      std::any_of(end_of_damaged + 1, frames.end(), [](const Frame& frame) { return frame.follows; });
  if (has_lost_changes_) end = frames.end();
  while (end != frames.begin() && !std::prev(end)->ends_change()) --end;
  for (auto frame = frames.begin(); frame != end; ++frame) in_log_[frame->page] = frame->content;

  const uint64_t in_file = size_of_file_ / page_size_;
  const uint64_t last = end == frames.begin() ? in_file : std::prev(end)->count_after;
  for (uint32_t page = 1; page <= std::min(last, in_file); ++page) numbers_.push_back(page);
  for (const auto& [page, content] : in_log_) {
    if (page > in_file && page <= last) numbers_.push_back(page);
  }
}

bool StoredPages::are_trusted() const {
  if (has_lost_changes_) return false;
  // It is new, where SQLite would delete a log beside it, or it can't be read, and SQLite would fail.
  if (read_at(file_, 0, 1).empty()) return size_of_file_ == 0 && in_log_.empty();
  const std::string first = page(1);
  return is_sound_head(first) && page_size_in(first) == page_size_;
}

std::string StoredPages::page(uint32_t number) const {
  const auto newest = in_log_.find(number);
  std::string bytes = newest != in_log_.end()
                          ? read_at(log_, newest->second, page_size_)
                          : read_at(file_, (uint64_t{number} - 1) * page_size_, page_size_);
  return bytes.size() == page_size_ ? std::move(bytes) : std::string();
}

}  // namespace db

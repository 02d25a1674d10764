#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/files.h"

namespace db {

/// The number in these bytes, the highest first, as SQLite writes all of its own.
uint64_t big_endian(std::string_view bytes);

/// The pages of a store's file, each as it was written last: in the file, or in the log of changes beside it.
/// For a file that SQLite may refuse, so nothing in it is taken for granted. Reading here takes away this
/// process's locks on the file: only for before the store is open.
class StoredPages {
 public:
  static Result<StoredPages> open(const std::filesystem::path& file);

  /// Whether SQLite would read all of it, as far as it can't tell itself: a damaged page in the middle of the
  /// log makes it drop, without a word, whatever was changed later, and some damage to the file's head
  /// makes it misread the rest.
  bool are_trusted() const;

  /// Of all that are there; the file may have lost its end, and the log what lies between.
  const std::vector<uint32_t>& numbers() const { return numbers_; }
  uint32_t size() const { return page_size_; }
  /// Empty for one that can't be read.
  std::string page(uint32_t number) const;

 private:
  StoredPages(OpenFile file, OpenFile log) : file_(std::move(file)), log_(std::move(log)) {}
  void read_log();

  OpenFile file_, log_;
  uint64_t size_of_file_ = 0;
  uint32_t page_size_ = 4096;
  std::vector<uint32_t> numbers_;
  /// Where in the log the newest state of a page is.
  std::unordered_map<uint32_t, uint64_t> in_log_;
  bool has_lost_changes_ = false;
};

}  // namespace db

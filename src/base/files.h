#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <utility>

#include "base/result.h"

/// An open file's number, closed with its owner.
class OpenFile {
 public:
  explicit OpenFile(int number = -1) : number_(number) {}
  OpenFile(OpenFile&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
  OpenFile& operator=(OpenFile&& other) noexcept {
    std::swap(number_, other.number_);
    return *this;
  }
  ~OpenFile();
  int number() const { return number_; }

 private:
  int number_;
};

/// Every failure is an Io error with the system's text.
namespace files {

/// Replaces the file whole: a new file beside it, flushed, then renamed over it. After a crash there is the
/// old content or the new one, never a part. Only the owner may read it.
Result<> replace(const std::filesystem::path& path, std::string_view content);

/// Reads a regular file of at most `limit` bytes; a larger one is an Io error (EFBIG).
Result<std::string> read(const std::filesystem::path& path, uint64_t limit);

/// Opens a regular file for reading and never waits: a pipe, a device or a folder is an Io error. A symbolic
/// link is followed only when asked.
enum class Links { Follow, Refuse };
Result<OpenFile> open_regular(const std::filesystem::path& path, Links links = Links::Follow);

/// Creates the folder with missing parents; the folder itself is its owner's alone (0700), also when it was
/// there.
Result<> create_private_folder(const std::filesystem::path& path);

}  // namespace files

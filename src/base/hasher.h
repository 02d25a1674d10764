#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

#include "base/files.h"

/// Every digest of the program is written, stored, compared and sent as lower-case hexadecimal text.
namespace hasher {

/// Both digests of the same bytes.
struct FileHashes {
  std::string sha256;
  std::string md5;
  friend bool operator==(const FileHashes&, const FileHashes&) = default;
};

std::string hex_lower(std::string_view bytes);
std::string sha256_bytes(std::string_view bytes);
std::string md5_bytes(std::string_view bytes);
FileHashes hash_bytes(std::string_view bytes);

/// Reads the file once, from where it stands to its end. A read that fails, or more than `limit` bytes
/// (EFBIG), is an Io error.
Result<FileHashes> hash_file(const OpenFile& file, uint64_t limit);
/// Of a regular file of any size, where nobody asks for the slow MD5.
Result<std::string> sha256_file(const std::filesystem::path& path);

/// The SHA-256 of content that comes in pieces, where nobody asks for the slow MD5.
class Sha256 {
 public:
  Sha256();
  void update(std::string_view piece);
  /// The digest of what came until now; more may follow.
  std::string so_far() const;
  /// Ends it; the next piece begins a new digest.
  std::string finish();

 private:
  struct Free {
    void operator()(void* context) const;
  };
  std::unique_ptr<void, Free> context_;
};

/// Both digests of content that comes in pieces, or without the slow MD5: then that stays empty.
class Digester {
 public:
  explicit Digester(bool with_md5 = true);
  void update(std::string_view piece);
  /// Ends it; the next piece begins a new digest.
  FileHashes finish();

 private:
  struct Free {
    void operator()(void* context) const;
  };
  Sha256 sha256_;
  std::unique_ptr<void, Free> md5_;
};

}  // namespace hasher

#pragma once

#include <filesystem>
#include <optional>
#include <span>
#include <string_view>

#include "base/files.h"
#include "engine/byte_source.h"
#include "engine/scan_file.h"

namespace engine {

/// One file on its way through a scan. In this order: begin(); its digests, from the cache with
/// finds_digests(), or of its content with digest(), or with read_into() and take_digests(); then examine().
/// Whichever says that it was all leaves the rest out. The path and the examiners live longer.
class Examination {
 public:
  Examination(const std::filesystem::path& path, const Examiners& with) : path_(path), with_(with) {}

  /// Opens the file, also a program that its owner may only run. False when that was all: for one that is
  /// excluded, too large or can't be read.
  bool begin();

  /// Whether the cache knows the digests.
  bool finds_digests();
  /// Computes the digests while it reads the file piece by piece. False when it can't be read to its end.
  bool digest();

  const OpenFile& file() const { return file_; }
  uint64_t size() const { return facts_.size; }
  /// Instead of digest(): reads the whole file into the room's beginning, and closes it. The digests of
  /// content() are then somebody else's work. False when the file changes meanwhile, or has no size: then
  /// there may be something in it all the same.
  bool read_into(std::span<char> room);
  std::string_view content() const { return *content_; }
  void take_digests(hasher::FileHashes hashes);

  /// Asks one examiner after the other, until one of them finds something.
  void examine();

  FileScanResult result() { return std::move(result_); }

 private:
  const hasher::FileHashes& hashes() const { return *result_.hashes; }
  ByteSource source() const { return content_ ? ByteSource(*content_) : ByteSource(file_); }

  bool open();
  Result<OpenFile> open_unreadable() const;
  bool may_keep_digests() const;
  bool is_unchanged() const;
  Result<hasher::FileHashes> read_whole();
  /// What rules look at; read now when the digests came from the cache.
  Result<std::string_view> beginning();

  bool ask_known_malware();
  bool ask_engines();
  bool look_into_archive();
  bool ask_rules();
  bool ask_classifier();
  bool is_windows_program() const;
  /// Notes the threat. True, for whoever found it to return.
  bool found(std::string name, std::string severity, std::string threat_type, types::Verdict verdict);

  const std::filesystem::path& path_;
  const Examiners& with_;
  OpenFile file_;
  files::Facts facts_;
  /// The whole file, where it was read into somebody's room.
  std::optional<std::string_view> content_;
  std::optional<std::string_view> beginning_;
  bool may_keep_ = false;
  /// Whether the digests are those of what stands there.
  bool is_whole_ = true;
  FileScanResult result_;
};

}  // namespace engine

#pragma once

#include <filesystem>
#include <memory>
#include <mutex>

#include "base/files.h"
#include "base/logging.h"
#include "base/result.h"

namespace app {

/// The program's log: one record a line, at most 1,000,000 bytes. A record that would go beyond them finds
/// the file emptied.
class LogFile {
 public:
  /// Creates the folder and the file where they are missing.
  static Result<std::shared_ptr<LogFile>> open(const std::filesystem::path& folder);

  /// A record that can't be written is lost; the next one is tried anew. A log that somebody deleted begins
  /// anew.
  void write(const logging::Record& record);

 private:
  explicit LogFile(std::filesystem::path path) : path_(std::move(path)) {}
  Result<> open();

  std::filesystem::path path_;
  std::mutex mutex_;
  OpenFile file_;
  off_t size_ = 0;
};

}  // namespace app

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

  /// A record that can't be written is lost; the next one is tried anew.
  void write(const logging::Record& record);

 private:
  LogFile(OpenFile file, off_t size) : file_(std::move(file)), size_(size) {}

  std::mutex mutex_;
  OpenFile file_;
  off_t size_;
};

}  // namespace app

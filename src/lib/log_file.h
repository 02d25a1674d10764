#pragma once

#include <filesystem>
#include <fstream>
#include <memory>
#include <mutex>

#include "base/logging.h"
#include "base/result.h"

namespace lib {

/// The program's log: one record a line, at most 1,000,000 bytes. A record that would go beyond them begins a
/// new file in the old one's place.
class LogFile {
 public:
  /// Creates the folder and the file where they are missing.
  static Result<std::shared_ptr<LogFile>> open(const std::filesystem::path& folder);

  void write(const logging::Record& record);

 private:
  explicit LogFile(std::filesystem::path path) : path_(std::move(path)) {}

  std::filesystem::path path_;
  std::mutex mutex_;
  std::ofstream file_;
  uintmax_t size_ = 0;
};

}  // namespace lib

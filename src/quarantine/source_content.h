#pragma once

#include <chrono>
#include <memory>
#include <span>

#include "base/files.h"

namespace quarantine {

/// What is in a file that goes into quarantine. Another computer, or a program such as one for WebDAV, may
/// have to answer for it, and fall silent at any moment. Every other file waits meanwhile, so this gives up
/// after some seconds.
class SourceContent {
 public:
  SourceContent(OpenFile file, bool is_distant,
                std::chrono::milliseconds longest_wait = std::chrono::seconds(5))
      : file_(std::make_shared<OpenFile>(std::move(file))),
        is_distant_(is_distant),
        longest_wait_(longest_wait) {}

  const OpenFile& file() const { return *file_; }
  /// As files::read_piece().
  Result<std::size_t> read(std::span<char> piece) const;

 private:
  /// Whoever still waits for an answer closes it: that, too, may take for ever.
  std::shared_ptr<const OpenFile> file_;
  bool is_distant_;
  std::chrono::milliseconds longest_wait_;
};

}  // namespace quarantine

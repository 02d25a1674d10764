#pragma once

#include <filesystem>

#include "base/result.h"

/// What lies directly in a folder, to be gone over once:
///
///   for (const auto& entry : FolderEntries(folder)) …
///
/// What each entry is comes with the list, without a question to the disk. A folder that can't be read has
/// none, and one that can't be read to its end has fewer; listed() tells.
class FolderEntries {
 public:
  explicit FolderEntries(const std::filesystem::path& folder) : next_(folder, failure_) {}

  /// Before the loop: whether the folder could be opened. Behind it: whether that was all.
  Result<> listed() const { return failure_ ? Result<>(error::io(failure_.value())) : Result<>(); }

  struct End {};
  class Position {
   public:
    explicit Position(FolderEntries& entries) : entries_(&entries) {}
    const std::filesystem::directory_entry& operator*() const { return *entries_->next_; }
    Position& operator++() {
      entries_->next_.increment(entries_->failure_);
      return *this;
    }
    bool operator==(End) const {
      return entries_->failure_ || entries_->next_ == std::filesystem::directory_iterator();
    }

   private:
    FolderEntries* entries_;
  };
  Position begin() { return Position(*this); }
  End end() const { return {}; }

 private:
  std::error_code failure_;
  std::filesystem::directory_iterator next_;
};

#pragma once

#include <cstdint>
#include <filesystem>

#include "platform/accounts.h"
#include "platform/file_rights.h"

namespace engine {

/// Another account can give a harmful file names by the million, where nobody else may remove them. Each
/// finding takes room in the store, and time, so only so many are told. What can go into quarantine always
/// does.
class FindingsOfOthers {
 public:
  /// Whether this one is passed over.
  bool is_one_too_many(const std::filesystem::path& file, bool is_malicious) {
    if (!platform::may_be_another_accounts(file)) return false;
    if (is_malicious && platform::may_replace(file).ok()) return false;
    return ++count_ > kMost;
  }
  uint64_t passed_over() const { return count_ > kMost ? count_ - kMost : 0; }

 private:
  static constexpr uint64_t kMost = 1000;

  uint64_t count_ = 0;
};

}  // namespace engine

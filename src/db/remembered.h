#pragma once

#include <memory>
#include <optional>
#include <string>

#include "db/database.h"

namespace db {

/// A setting in which one loop remembers what it has done, and which nobody else writes. It stays in memory
/// too, so that on a full disk nothing is done again and again.
class Remembered {
 public:
  Remembered(std::shared_ptr<Database> store, std::string key)
      : store_(std::move(store)), key_(std::move(key)) {}

  /// Nothing when it was never written. Fails with the store, until that could be read once.
  Result<std::optional<std::string>> recall();
  /// Writes only what the store doesn't hold yet. What it refuses now, the next call writes.
  void remember(std::string text);

 private:
  std::shared_ptr<Database> store_;
  std::string key_;
  bool is_read_ = false;
  bool is_stored_ = true;
  std::optional<std::string> text_;
};

}  // namespace db

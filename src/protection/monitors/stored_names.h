#pragma once

#include <functional>
#include <set>
#include <string>

#include "db/database.h"

namespace monitors {

/// Names that a person chose, kept as a list in one setting. The store alone knows them, so no change is ever
/// made to an outdated list. From any thread; waits for the disk.
class StoredNames {
 public:
  StoredNames(db::Database& store, std::string setting) : store_(store), setting_(std::move(setting)) {}

  Result<std::set<std::string>> all() const;
  /// A name that is there already stays there once.
  Result<> add(const std::string& name) const;
  /// An unknown name is no failure.
  Result<> remove(const std::string& name) const;
  /// `change` must not use the store.
  Result<> change(const std::function<void(std::set<std::string>&)>& change) const;

 private:
  db::Database& store_;
  const std::string setting_;
};

}  // namespace monitors

#pragma once

#include <map>
#include <mutex>
#include <string>

#include "base/locked.h"

/// A lock for each name, such as a mount's. Whoever holds one keeps only those waiting who want the same.
class NamedLocks {
 public:
  /// It lives as long as this object.
  std::mutex& of(const std::string& name) { return (*all_.lock_anyway())[name]; }

 private:
  Locked<std::map<std::string, std::mutex>> all_;
};

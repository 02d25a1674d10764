#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

/// Deleting files so that the person can take them back, and what must never be deleted.
namespace recycle {

/// Locations that lose no file: the system's, those of programs and our own. Paths are compared as texts,
/// whatever their letters' case and separators.
class Protected {
 public:
  /// Texts shorter than a folder on a drive protect nothing.
  explicit Protected(const std::vector<std::string>& locations);
  static Protected this_computer();

  /// Whether the path is such a location, lies below one, or has our own name among its folders.
  bool holds(std::string_view path) const;

 private:
  /// In lower case, with backslashes, one of them at the end.
  std::vector<std::string> locations_;
};

/// Fails with a sentence for the person when the file may not be deleted, or may not be the one that was
/// found.
Result<> deletable(const std::string& path, std::string_view detected_at, const Protected& kept);

/// This system's edition refuses it.
Result<> move_to_recycle_bin(const std::string& path);

}  // namespace recycle

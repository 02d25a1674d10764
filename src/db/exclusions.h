#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"

namespace db {

/// What a person took out of scanning: a file by its exact content, or a folder with everything below it.
struct Exclusion {
  std::string id;
  /// "file" or "folder"
  std::string kind;
  std::string path;
  std::optional<std::string> sha256;
  std::string added_at;

  static constexpr auto fields =
      record::fields(record::field("id", &Exclusion::id), record::field("kind", &Exclusion::kind),
                     record::field("path", &Exclusion::path), record::field("sha256", &Exclusion::sha256),
                     record::field("added_at", &Exclusion::added_at));
};

/// Answers from memory, for every file of a scan, without allocating. Never changed; a new set takes the
/// place of the old one.
class ExclusionSet {
 public:
  ExclusionSet() = default;
  explicit ExclusionSet(const std::vector<Exclusion>& rows);

  /// Whether this path lies below an excluded folder. Letter case counts.
  bool covers(std::string_view path) const;
  /// Whether this SHA-256, in hexadecimal, belongs to a file marked safe.
  bool trusts(std::string_view digest) const;

 private:
  bool covers_text(std::string_view path) const;

  /// Sorted, each with a slash at its end, and none below another.
  std::vector<std::string> folders_;
  /// Sorted, whatever their letters' case.
  std::vector<std::string> digests_;
};

}  // namespace db

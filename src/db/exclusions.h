#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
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

/// Answers from memory, for every file of a scan. Never changed; a new set takes the place of the old one.
class ExclusionSet {
 public:
  ExclusionSet() = default;
  explicit ExclusionSet(const std::vector<Exclusion>& rows);

  /// Whether an excluded folder covers this path. Letter case counts.
  bool covers(std::string_view path) const;
  /// Whether this SHA-256, in hexadecimal, belongs to a file marked safe.
  bool trusts(std::string_view digest) const;

 private:
  std::vector<std::string> folders_;  // each ends with a slash
  std::unordered_set<std::string> digests_;
};

}  // namespace db

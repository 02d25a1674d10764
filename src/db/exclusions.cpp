#include "db/exclusions.h"

#include <algorithm>

#include "base/text.h"
#include "db/database.h"

namespace db {

namespace {

Result<std::vector<Exclusion>> read_exclusions(Sqlite& writer) {
  std::vector<Exclusion> exclusions;
  TRY(writer.query(
      "SELECT id, kind, path, sha256, added_at FROM exclusions ORDER BY added_at DESC", [&](const Row& row) {
        const auto id = row.text(0), kind = row.text(1), path = row.text(2), added_at = row.text(4);
        if (!id || !kind || !path || !added_at) return;
        exclusions.push_back({*id, *kind, *path, row.text(3), *added_at});
      }));
  return exclusions;
}

}  // namespace

ExclusionSet::ExclusionSet(const std::vector<Exclusion>& rows) {
  for (const Exclusion& row : rows) {
    if (row.kind == "folder") {
      folders_.push_back(row.path.ends_with('/') ? row.path : row.path + "/");
    } else if (row.kind == "file" && row.sha256) {
      digests_.insert(text::ascii_lower(*row.sha256));
    }
  }
}

bool ExclusionSet::covers(std::string_view path) const {
  return std::any_of(folders_.begin(), folders_.end(),
                     [&](const auto& folder) { return path.starts_with(folder); });
}

bool ExclusionSet::trusts(std::string_view digest) const {
  return !digests_.empty() && digests_.contains(text::ascii_lower(digest));
}

Result<std::vector<Exclusion>> Database::list_exclusions() { return read_exclusions(*TRY(conn())); }

Result<> Database::load_exclusions() {
  // Held until the set is in place, so that of two changes at once the older rows never come last.
  const auto writer = TRY(conn());
  auto loaded = std::make_shared<const ExclusionSet>(TRY(read_exclusions(*writer)));
  *exclusions_.lock_anyway() = std::move(loaded);
  return {};
}

std::shared_ptr<const ExclusionSet> Database::exclusions() const { return *exclusions_.lock_anyway(); }

}  // namespace db

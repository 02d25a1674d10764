/*
 * Keeps what is left out of scanning in a table and answers from a sorted copy in memory whether a
 * path or digest is covered. Loading, adding and removing all end by building a new ExclusionSet
 * from the whole table and putting it in place of the old one, so the questions themselves run no
 * query. Stored rows count only once a load has taken place.
 */
#include "db/exclusions.h"

#include <algorithm>

#include "base/ids.h"
#include "base/text.h"
#include "base/times.h"
#include "db/database.h"
#include "state/detection.h"

namespace db {

namespace {

// The digest is selected last and read apart because folders have none; a row lacking one of the
// four other texts gives no exclusion.
std::optional<Exclusion> read_exclusion(const Row& row) {
  auto texts = row.texts<4>();
  if (!texts) return std::nullopt;
  auto& [id, kind, path, added_at] = *texts;
  return Exclusion{std::move(id), std::move(kind), std::move(path), row.text(4), std::move(added_at)};
}

Result<std::vector<Exclusion>> read_exclusions(Sqlite& writer) {
  return writer.list(
      "SELECT id, kind, path, added_at, sha256 FROM exclusions ORDER BY added_at DESC, rowid DESC",
      read_exclusion);
}

bool before_ignoring_case(std::string_view a, std::string_view b) {
  return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(), [](char left, char right) {
    return text::ascii_lower(left) < text::ascii_lower(right);
  });
}

}  // namespace

ExclusionSet::ExclusionSet(const std::vector<Exclusion>& rows) {
  std::vector<std::string> folders;
  for (const Exclusion& row : rows) {
    // The slash at the end keeps "/a" from covering "/ab/x".
    if (row.kind == "folder") folders.push_back(row.path.ends_with('/') ? row.path : row.path + "/");
    else if (row.kind == "file" && row.sha256) digests_.push_back(*row.sha256);
  }
  std::sort(digests_.begin(), digests_.end(), before_ignoring_case);
  std::sort(folders.begin(), folders.end());
  // Sorting puts a folder before what lies below it, so asking the list built so far is enough:
  // after "/a/", both "/a/b/" and a second "/a/" are dropped. covers_text() relies on this.
  for (std::string& folder : folders) {
    if (!covers_text(folder)) folders_.push_back(std::move(folder));
  }
}

bool ExclusionSet::covers(std::string_view path) const {
  if (folders_.empty()) return false;
  // Older stores hold such a folder with "\uFFFD" in place of what is no valid text.
  return covers_text(path) || (!text::is_valid_utf8(path) && covers_text(text::valid_utf8(path)));
}

bool ExclusionSet::covers_text(std::string_view path) const {
  // Whatever sorts between a folder and a path below it lies below that folder too, and is left out of the
  // list.
  const auto behind = std::upper_bound(folders_.begin(), folders_.end(), path);
  return behind != folders_.begin() && path.starts_with(*std::prev(behind));
}

bool ExclusionSet::trusts(std::string_view digest) const {
  // Must use the same order as the sort in the constructor, or the search misses entries.
  return std::binary_search(digests_.begin(), digests_.end(), digest, before_ignoring_case);
}

Result<std::vector<Exclusion>> Database::list_exclusions() { return read_exclusions(*TRY(conn())); }

Result<> Database::load_exclusions() { return load_exclusions(*TRY(conn())); }

Result<> Database::load_exclusions(Sqlite& writer) {
  // The set is complete before it is swapped in; when reading fails, the old one stays in use.
  exclusions_.replace(std::make_shared<ExclusionSet>(TRY(read_exclusions(writer))));
  return {};
}

Result<Exclusion> Database::add_exclusion(std::string_view kind, std::string_view path,
                                          const std::optional<std::string>& sha256) {
  Exclusion added{ids::uuid(), std::string(kind), std::string(path), sha256, times::rfc3339(times::now())};
  const auto writer = TRY(conn());
  TRY(writer->change("INSERT INTO exclusions (id, kind, path, sha256, added_at) VALUES (?1, ?2, ?3, ?4, ?5)",
                     added.id, added.kind, added.path, added.sha256, added.added_at));
  TRY(load_exclusions(*writer));
  return added;
}

Result<Exclusion> Database::exclude_folder(std::string_view path) {
  // True for an empty path as well as for "/" or "//", since none has a character other than a
  // slash.
  if (path.find_first_not_of('/') == std::string_view::npos) {
    return error::config("A whole drive cannot be excluded. Choose a folder on it.");
  }
  return add_exclusion("folder", path, std::nullopt);
}

Result<> Database::remove_exclusion(std::string_view id) {
  const auto writer = TRY(conn());
  TRY(writer->change("DELETE FROM exclusions WHERE id = ?1", id));
  return load_exclusions(*writer);
}

bool Database::is_excluded_path(const std::filesystem::path& path) const {
  return exclusions_.get().covers(path.native());
}

bool Database::is_trusted(std::string_view digest) const { return exclusions_.get().trusts(digest); }

bool Database::allows(const types::Detection& found) const {
  // Either is enough: a file marked safe stays allowed by its content after it has moved.
  return is_excluded_path(found.file) || is_trusted(found.sha256);
}

}  // namespace db

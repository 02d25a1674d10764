#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "db/database.h"
#include "db/exclusions.h"
#include "state/app_state.h"

/// What a person decides on threats that the latest scan found and left in their place. Quarantining one is
/// in quarantine/quarantine.h.
namespace reported_threats {

/// A reported threat in the hands of one decision: meanwhile nobody else can decide on it, and no lock is
/// held. Unless it was settled, it is open again at the end.
class Deciding {
 public:
  /// Fails for a threat that the latest scan doesn't report, that was decided on already, or whose report has
  /// followed the file to another name.
  static Result<Deciding> on(state::AppState& state, db::Database& store, std::string_view id);
  Deciding(Deciding&& other) noexcept;
  ~Deciding();

  const types::Detection& detection() const { return taken_.mapped(); }
  /// Who found it, for the threat log: "scan:" and the scan's type.
  const std::string& source() const { return source_; }

  void settled() { taken_ = {}; }
  /// The same, and the scan shows it as quarantined.
  void quarantined();
  /// The file is not what was found any more. What there is to decide on tells only a new look at it, for
  /// which it waits.
  void has_changed(db::Database& store);

 private:
  using Reviewable = decltype(state::ScanState::reviewable_ids);
  Deciding(state::AppState& state, state::ScanState& scan, Reviewable::node_type taken);

  state::AppState& state_;
  std::stop_source run_;
  std::string source_;
  Reviewable::node_type taken_;
};

/// Marks the file safe, by its content as it was scanned. Known malware is refused, and so is what has
/// changed since. Waits for the disk, but only for a while where another computer has to answer for the file.
Result<db::Exclusion> trust(std::string_view id, state::AppState& state, db::Database& store);

struct FolderExcluded {
  db::Exclusion exclusion;
  /// The ids of all threats that this settled.
  std::vector<std::string> cleared;

  static constexpr auto fields = record::fields(record::field("exclusion", &FolderExcluded::exclusion),
                                                record::field("cleared", &FolderExcluded::cleared));
};
/// Leaves the file's folder out of every scan, and settles all reported threats that are excluded by now.
Result<FolderExcluded> exclude_folder(std::string_view id, state::AppState& state, db::Database& store);

}  // namespace reported_threats

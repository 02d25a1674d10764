#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "db/database.h"

/// When the protection service takes the work over, the membership moves there too.
namespace fleet {

/// The membership, for the protection service alone: it holds the token.
struct FleetHandOver {
  std::string token;
  std::optional<std::string> organization;
  std::optional<std::string> device_id;
  std::optional<std::string> enrolled_at;
  std::optional<std::string> last_report;
  /// Where the token was found. It stays here.
  db::Database::Unchanged stored;

  static constexpr auto fields = record::fields(record::field("token", &FleetHandOver::token),
                                                record::field("organization", &FleetHandOver::organization),
                                                record::field("device_id", &FleetHandOver::device_id),
                                                record::field("enrolled_at", &FleetHandOver::enrolled_at),
                                                record::field("last_report", &FleetHandOver::last_report));
};

/// What became of it there. The application forgets its own copy, unless the service did not keep it.
enum class TakenOver { Held, SameCompany, OtherCompany, Left, NotKept };
constexpr std::array<std::pair<TakenOver, std::string_view>, 5> names(TakenOver) {
  return {{{TakenOver::Held, "held"},
           {TakenOver::SameCompany, "same_company"},
           {TakenOver::OtherCompany, "other_company"},
           {TakenOver::Left, "left"},
           {TakenOver::NotKept, "not_kept"}}};
}

/// Nothing when this computer is in no company, or its token doesn't open.
Result<std::optional<FleetHandOver>> hand_over(db::Database& store);

/// Ends on this side the membership that was handed over. False, and nothing changed, when it has left or
/// joined another company meanwhile.
Result<bool> forget_enrollment(db::Database& store, const FleetHandOver& handed_over);

}  // namespace fleet

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "db/database.h"
#include "protection_service/link.h"

namespace fleet {

/// How this computer stands with the company, or the person's own workspace, that it reports to.
struct FleetStatus {
  bool enrolled = false;
  std::optional<std::string> organization;
  std::optional<std::string> last_report_at;
  std::optional<std::string> last_error;
  /// What a member shares, one entry an item; also told to those who might join.
  std::vector<std::string> shared;
  /// Nothing while this computer is no member.
  std::optional<bool> programs_shared;
  /// The workspace is the person's own.
  bool own = false;
  /// Whether the person was told that the console sees What's Watching; nothing where it doesn't.
  std::optional<bool> watching_told;

  static constexpr auto fields = record::fields(
      record::field("enrolled", &FleetStatus::enrolled),
      record::field("organization", &FleetStatus::organization),
      record::field("last_report_at", &FleetStatus::last_report_at),
      record::field("last_error", &FleetStatus::last_error), record::field("shared", &FleetStatus::shared),
      record::field("programs_shared", &FleetStatus::programs_shared),
      record::or_default("own", &FleetStatus::own),
      record::field("watching_told", &FleetStatus::watching_told));
};

/// As the store tells it; a setting that can't be read counts as missing. A member's token is opened for it,
/// which may take seconds: never on the main thread.
FleetStatus status_for(db::Database& store);

/// The same from whoever holds the membership: the protection service, while it carries the work. Fails like
/// a call of the service.
Result<FleetStatus> current_status(db::Database& store, protection_service::ServiceLink& link);

}  // namespace fleet

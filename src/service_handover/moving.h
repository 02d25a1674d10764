#pragma once

#include <string>

#include "protection_service/transport.h"
#include "quarantine/vault.h"
#include "scans/schedule/scan_schedule.h"

namespace service_handover {

/// What the move works with. All of it outlives the move.
struct Belongings {
  db::Database& store;
  quarantine::QuarantineVault& vault;
  schedule::ScanSchedule& schedule;
};

struct Moved {
  /// Quarantined files that the service took.
  uint64_t items = 0;
  /// What it did not take, counted in files and rows.
  uint64_t left_behind = 0;
  bool finished = false;

  std::string describe() const;
};

/// Hands the person's records to the protection service: files in quarantine, threats, scans, the schedule,
/// the company's membership and the figures. Nothing is deleted here but the membership, which one side alone
/// may hold. A move that was cut off starts over; once finished, it sends nothing any more. What the service
/// refuses is left behind, and after three such moves the move counts as finished all the same. Fails when
/// the service does not answer. For one caller at a time.
Result<Moved> move_across(const Belongings& mine, protection_service::Ipc& service);

}  // namespace service_handover

#pragma once

#include <memory>

#include "base/clock.h"
#include "base/locked.h"
#include "db/database.h"
#include "protection_service/link.h"
#include "scans/schedule/config.h"

namespace schedule {

/// The schedule in the local store, and up to when its runs are settled. Every call reads both afresh, so
/// what the person changes holds at once. From any thread.
class ScanSchedule {
 public:
  explicit ScanSchedule(std::shared_ptr<db::Database> store, const Clock& clock = system_clock())
      : store_(std::move(store)), clock_(clock) {}

  /// Checks and stores it; its first run is the next one from now. Fails with a sentence for the person.
  Result<> save(const ScheduleConfig& schedule);

  /// Fails when what is stored can't be read.
  Result<ScheduleView> view();

  /// Whether its scans are this program's to make, and not the protection service's: that makes them while it
  /// carries the work and once it took the schedule over.
  bool runs_here(protection_service::ServiceLink& link);
  Result<> note_taken_over(bool taken);
  /// Whether anything was noted yet.
  bool was_offered() { return !store_->setting_or(kTakenOver, "").empty(); }

  /// The schedule when a run is owed now. The first look ever only settles what was before it.
  std::optional<ScheduleConfig> due_now();

  /// Every run up to now is made, or was never wanted. Holds for this run of the program even when the store
  /// can't be written; otherwise a full disk would start the same scan every minute.
  void settle();

 private:
  static constexpr std::string_view kTakenOver = "service.schedule_taken_over";

  /// Nothing when nothing was ever settled.
  Result<std::optional<times::Time>> settled_until();

  const std::shared_ptr<db::Database> store_;
  const Clock& clock_;
  Locked<std::optional<times::Time>> not_written_;
};

}  // namespace schedule

#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/record.h"

namespace schedule {

/// When a scan runs by itself, as the person set it. The defaults hold until somebody sets one.
struct ScheduleConfig {
  bool enabled = true;
  /// "quick" or "full"
  std::string scan_type = "quick";
  /// "daily", "weekly" or "monthly", which means on the 1st
  std::string frequency = "weekly";
  /// On the wall clock, such as "02:00".
  std::string time = "12:00";
  /// For "weekly" alone: 0 is Sunday; Monday when it isn't set.
  std::optional<uint8_t> day_of_week = 1;

  static constexpr const char* only_objects = "struct ScheduleConfig";
  static constexpr auto fields = record::fields(record::field("enabled", &ScheduleConfig::enabled),
                                                record::field("scan_type", &ScheduleConfig::scan_type),
                                                record::field("frequency", &ScheduleConfig::frequency),
                                                record::field("time", &ScheduleConfig::time),
                                                record::field("day_of_week", &ScheduleConfig::day_of_week));
};

/// The same for the page.
struct ScheduleView {
  ScheduleConfig config;
  /// False while the defaults hold.
  bool saved = false;
  /// Nothing while the schedule is off or a run is owed.
  std::optional<std::string> next_run;
  /// A run is due and was not made yet.
  bool owed = false;

  static constexpr const char* only_objects = "struct ScheduleView";
  static constexpr auto fields = record::fields(
      record::flattened(&ScheduleView::config), record::or_default("saved", &ScheduleView::saved),
      record::field("next_run", &ScheduleView::next_run), record::or_default("owed", &ScheduleView::owed));
};

}  // namespace schedule

#pragma once

#include "device_health/verdict.h"

namespace device_health {

struct BatteryReading {
  std::optional<uint32_t> design_capacity;
  std::optional<uint32_t> full_charge_capacity;
  /// The two are in the battery's own units, not in mWh.
  bool relative = false;
  /// How much of its design charge it still holds.
  std::optional<uint32_t> health_percent;
  /// Nothing when the battery doesn't count them.
  std::optional<uint32_t> cycle_count;
  HealthStatus status = HealthStatus::NotAvailable;

  static constexpr auto fields =
      record::fields(record::field("design_capacity", &BatteryReading::design_capacity),
                     record::field("full_charge_capacity", &BatteryReading::full_charge_capacity),
                     record::field("relative", &BatteryReading::relative),
                     record::field("health_percent", &BatteryReading::health_percent),
                     record::field("cycle_count", &BatteryReading::cycle_count),
                     record::field("status", &BatteryReading::status));
};

struct Battery {
  Verdict verdict;
  std::optional<bool> present;
  std::vector<BatteryReading> batteries;

  static constexpr auto fields =
      record::fields(record::flattened(&Battery::verdict), record::field("present", &Battery::present),
                     record::field("batteries", &Battery::batteries));
};

}  // namespace device_health

#pragma once

#include <cstdint>
#include <functional>
#include <stop_token>
#include <string>

#include "base/clock.h"
#include "base/locked.h"
#include "base/record.h"
#include "performance/processor_usage.h"

namespace performance {

/// The computer's figures. Percentages and sizes in GiB carry one decimal.
struct SystemHealth {
  double cpu_usage = 0;
  double cpu_window_secs = 0;
  double memory_usage = 0;
  double memory_total_gb = 0;
  double memory_used_gb = 0;
  double disk_usage = 0;
  double disk_total_gb = 0;
  double disk_used_gb = 0;
  std::string disk_drive;
  uint64_t disk_total_bytes = 0;
  uint64_t disk_used_bytes = 0;

  static constexpr auto fields =
      record::fields(record::field("cpu_usage", &SystemHealth::cpu_usage),
                     record::field("cpu_window_secs", &SystemHealth::cpu_window_secs),
                     record::field("memory_usage", &SystemHealth::memory_usage),
                     record::field("memory_total_gb", &SystemHealth::memory_total_gb),
                     record::field("memory_used_gb", &SystemHealth::memory_used_gb),
                     record::field("disk_usage", &SystemHealth::disk_usage),
                     record::field("disk_total_gb", &SystemHealth::disk_total_gb),
                     record::field("disk_used_gb", &SystemHealth::disk_used_gb),
                     record::field("disk_drive", &SystemHealth::disk_drive),
                     record::field("disk_total_bytes", &SystemHealth::disk_total_bytes),
                     record::field("disk_used_bytes", &SystemHealth::disk_used_bytes));
};

/// Measures the figures, for pages that look again and again.
class HealthSampler {
 public:
  explicit HealthSampler(std::function<platform::ProcessorTime()> processor_time = platform::processor_time,
                         const Clock& clock = system_clock())
      : processor_time_(std::move(processor_time)), clock_(clock) {}

  /// Takes half a second unless somebody asked from 0.2 to 12 seconds ago, and less when the program ends.
  SystemHealth measure(const std::stop_token& stop);

 private:
  const std::function<platform::ProcessorTime()> processor_time_;
  const Clock& clock_;
  Locked<ProcessorUsage> processors_;
};

}  // namespace performance

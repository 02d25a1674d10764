/*
 * Measures processor, memory and disk figures for one page. Processor load needs two looks some
 * time apart, which callers share through one locked ProcessorUsage; memory and disk are read
 * afresh each time, without the lock.
 */
#include "performance/system_health.h"

#include <cmath>

#include "platform/mounts.h"

namespace performance {

namespace {

// 12.34 becomes 123.4, then 123, then 12.3.
double to_one_decimal(double value) { return std::round(value * 10) / 10; }
double gigabytes(uint64_t bytes) {
  return to_one_decimal(static_cast<double>(bytes) / (1024.0 * 1024 * 1024));
}
double share(uint64_t part, uint64_t all) {
  return to_one_decimal(percent_of(static_cast<double>(part), static_cast<double>(all)));
}

}  // namespace

SystemHealth HealthSampler::measure(const std::stop_token& stop) {
  // The lock ends with this block, so nobody is kept out during the wait below. Another caller may
  // look meanwhile, which is why the window is reported as measured.
  const bool ready = [&] {
    const auto processors = processors_.lock_anyway();
    if (processors->is_ready(clock_.now())) return true;
    processors->look(clock_.now(), processor_time_());
    return false;
  }();
  if (!ready) clock_.wait(stop, ProcessorUsage::kWindow);

  SystemHealth health;
  {
    const auto processors = processors_.lock_anyway();
    processors->look(clock_.now(), processor_time_());
    health.cpu_usage = to_one_decimal(processors->percent());
    health.cpu_window_secs = to_one_decimal(processors->window().count());
  }
  const platform::Memory memory = platform::memory();
  health.memory_usage = share(memory.used, memory.total);
  health.memory_total_gb = gigabytes(memory.total);
  health.memory_used_gb = gigabytes(memory.used);

  health.disk_drive = "/";
  // Where the system gives no answer, both sizes stay 0.
  if (const auto space = platform::drive_space(health.disk_drive)) {
    health.disk_total_bytes = space->total;
    health.disk_used_bytes = space->used();
  }
  // Taken from the bytes, since the rounded sizes would blur it.
  health.disk_usage = share(health.disk_used_bytes, health.disk_total_bytes);
  health.disk_total_gb = gigabytes(health.disk_total_bytes);
  health.disk_used_gb = gigabytes(health.disk_used_bytes);
  return health;
}

}  // namespace performance

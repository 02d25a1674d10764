#pragma once

#include "base/record.h"
#include "protection_service/link.h"

namespace device_health {

/// The system's own test of the memory, which runs while the computer restarts.
struct MemoryTest {
  std::optional<bool> available;
  /// It is set for the next restart.
  std::optional<bool> scheduled;
  /// Quelvane can set or clear it.
  bool can_schedule = false;
  std::string message;

  static constexpr auto fields = record::fields(record::field("available", &MemoryTest::available),
                                                record::field("scheduled", &MemoryTest::scheduled),
                                                record::field("can_schedule", &MemoryTest::can_schedule),
                                                record::field("message", &MemoryTest::message));
};

/// Sets the test for the next restart or clears it, which only the protection service can; nothing only asks
/// how it stands.
Result<MemoryTest> memory_test(protection_service::ServiceLink& link, std::optional<bool> schedule);

}  // namespace device_health

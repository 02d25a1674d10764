#pragma once

#include "base/times.h"
#include "device_health/verdict.h"

namespace device_health {

struct Memory {
  Verdict verdict;
  /// How many errors the system logged; nothing when no log was read.
  std::optional<uint32_t> fatal_errors;
  std::optional<uint32_t> corrected_errors;
  /// Otherwise there may be more of them.
  bool counted_all = false;
  std::optional<std::string> last_error_at;
  /// How the last memory test ended: "no_errors", "errors", "cancelled" or "incomplete".
  std::optional<std::string> diagnostic;
  std::optional<std::string> diagnostic_at;
  std::optional<std::string> log_since;

  static constexpr auto fields = record::fields(
      record::flattened(&Memory::verdict), record::field("fatal_errors", &Memory::fatal_errors),
      record::field("corrected_errors", &Memory::corrected_errors),
      record::field("counted_all", &Memory::counted_all),
      record::field("last_error_at", &Memory::last_error_at),
      record::field("diagnostic", &Memory::diagnostic),
      record::field("diagnostic_at", &Memory::diagnostic_at), record::field("log_since", &Memory::log_since));
};

/// What the system's log holds of the memory.
struct MemoryLog {
  struct TestResult {
    uint16_t event = 0;
    times::Time at;
  };

  /// When errors were logged, the newest first.
  std::vector<times::Time> fatal_times;
  std::vector<times::Time> corrected_times;
  std::optional<TestResult> test_result;
  std::optional<times::Time> log_start;
  /// Counting stopped before the log's end.
  bool capped = false;
};

/// Nothing stands for a log that could not be read.
Memory memory_verdict(const std::optional<MemoryLog>& log);

}  // namespace device_health

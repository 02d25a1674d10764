/*
 * Turns the memory events of the system's log into counts, dates and a verdict. `memory_verdict`
 * fills the record first, the memory test's result included, because `judge` needs that result in
 * words. `judge` then goes from the gravest finding to the mildest and stops at the first. Both
 * rely on the error times being sorted with the newest first.
 */
#include "device_health/memory.h"

#include <fmt/format.h>

#include "base/wall_clock.h"

namespace device_health {

namespace {

std::string day(times::Time time) { return wall_clock::day(std::chrono::floor<std::chrono::seconds>(time)); }

// An event that isn't listed counts as an incomplete test, so an unfamiliar number is never told
// as a pass or as errors.
std::string kind_of_result(uint16_t event) {
  switch (event) {
    case 1102:
    case 1202: return "errors";
    case 1101:
    case 1201: return "no_errors";
    case 1103: return "cancelled";
    default: return "incomplete";
  }
}

/// "at least 3 memory errors"
std::string counted(const std::vector<times::Time>& errors, bool capped) {
  // One error gives "1 memory error"; a capped count is only a lower bound, hence "at least".
  return fmt::format("{}{} memory error{}", capped ? "at least " : "", errors.size(),
                     errors.size() == 1 ? "" : "s");
}

Verdict judge(const MemoryLog& log, const std::optional<std::string>& diagnostic) {
  const std::string since = log.log_start ? " since " + day(*log.log_start) : "";
  // Errors that couldn't be corrected outweigh the test: they give Failing even if a later test
  // found none.
  if (!log.fatal_times.empty()) {
    return {HealthStatus::Failing,
            fmt::format("Windows logged {} it could not correct, the last on {}",
                        counted(log.fatal_times, log.capped), day(log.fatal_times.front())),
            "Save your work often and have the memory checked by the computer's maker or a repair shop: it "
            "may need replacing."};
  }
  // An empty `diagnostic` equals no text, and it is set only along with `test_result`, so the
  // result can be read here. A caller must keep the two together.
  if (diagnostic == "errors") {
    return {HealthStatus::Failing,
            "Windows Memory Diagnostic found errors in this computer's memory on " + day(log.test_result->at),
            "Have the memory checked by the computer's maker or a repair shop: it may need replacing."};
  }
  if (!log.corrected_times.empty()) {
    return {HealthStatus::Warning,
            fmt::format("Windows corrected {}{}, the last on {}", counted(log.corrected_times, log.capped),
                        since, day(log.corrected_times.front())),
            "A corrected error does no harm by itself, but many can mean memory starting to fail. Windows "
            "Memory Diagnostic (in the Start menu) can test it."};
  }
  // Cancelled and incomplete tests aren't mentioned in the summary; they show only in the record's
  // `diagnostic`.
  std::string summary = "No memory errors logged" + since;
  if (diagnostic == "no_errors")
    summary += ". Windows Memory Diagnostic found no errors on " + day(log.test_result->at);
  return {HealthStatus::Ok, std::move(summary), std::nullopt};
}

// Looks only at the front of each list, which is its newest. With a fatal error on the 3rd and a
// corrected one on the 5th, it gives the 5th; with both lists empty, nothing.
std::optional<times::Time> newest_error(const MemoryLog& log) {
  std::optional<times::Time> newest;
  for (const auto* errors : {&log.fatal_times, &log.corrected_times}) {
    if (!errors->empty()) newest = std::max(newest.value_or(errors->front()), errors->front());
  }
  return newest;
}

std::optional<std::string> written(const std::optional<times::Time>& time) {
  return time ? std::optional(times::rfc3339(*time)) : std::nullopt;
}

}  // namespace

Memory memory_verdict(const std::optional<MemoryLog>& log) {
  // A log that couldn't be read must not look like one without errors, so the counts stay empty
  // instead of 0.
  if (!log) return not_read<Memory>("This computer did not say: its System log could not be read");
  Memory memory{.fatal_errors = log->fatal_times.size(),
                .corrected_errors = log->corrected_times.size(),
                .counted_all = !log->capped,
                .last_error_at = written(newest_error(*log)),
                .log_since = written(log->log_start)};
  if (log->test_result) {
    memory.diagnostic = kind_of_result(log->test_result->event);
    memory.diagnostic_at = written(log->test_result->at);
  }
  memory.verdict = judge(*log, memory.diagnostic);
  return memory;
}

}  // namespace device_health

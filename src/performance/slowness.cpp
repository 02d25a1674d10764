/*
 * Works out the load of the processors, the memory and single processes, and turns finished
 * figures into sentences. Processor load is the difference between two looks, so the sampler keeps
 * the last one behind a lock and measure() compares a new one with it. issues() works on its own
 * and reads a startup_count that measure() leaves at 0, so that must be filled in before.
 */
#include "performance/slowness.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/shown_name.h"
#include "performance/ending_processes.h"
#include "platform/load.h"

namespace performance {

namespace {

// Sorts its own copy, so both lists can come from the same processes. Equal ones keep their order,
// and fewer than ten stay as many as they are.
std::vector<ProcessInfo> first_ten(std::vector<ProcessInfo> processes, const auto& order) {
  std::ranges::stable_sort(processes, std::greater(), order);
  processes.resize(std::min<std::size_t>(processes.size(), 10));
  return processes;
}

}  // namespace

void LoadSampler::look(Looks& looks) const {
  // Must run before the new list replaces the old one, whose times it saves. The start time is in
  // the key because the system reuses process numbers.
  looks.worked_before.clear();
  for (const platform::Process& process : looks.processes) {
    looks.worked_before[{process.id, process.started}] = process.processor_time;
  }
  looks.processors.look(clock_.now(), system_.processor_time());
  looks.processes = system_.processes();
}

SlownessDiagnostics LoadSampler::measure(const std::stop_token& stop) {
  const auto looks = looks_.lock_anyway();
  // Without a usable earlier look, this takes one and waits, so that the next has something to
  // compare with. The lock is held meanwhile.
  if (!looks->processors.is_ready(clock_.now())) {
    look(*looks);
    clock_.wait(stop, ProcessorUsage::kWindow);
  }
  look(*looks);

  const MayEnd may_end(looks->processes);
  const auto all_worked = static_cast<double>(looks->processors.passed().count());
  std::vector<ProcessInfo> processes;
  // A process that the earlier look lacks gets zero from the map, so all its time so far counts.
  // Processes are read just after the processors, so a share might pass 100 without the clamp.
  for (const platform::Process& process : looks->processes) {
    // Nothing for one that was not there yet.
    const auto worked = process.processor_time - looks->worked_before[{process.id, process.started}];
    processes.push_back(
        {.name = process.name,
         .pid = process.id,
         .cpu_percent = std::clamp(percent_of(static_cast<double>(worked.count()), all_worked), 0.0, 100.0),
         .memory_bytes = process.memory_bytes,
         .started_at = start_in_seconds(process),
         .can_end = may_end(process)});
  }
  const platform::Memory memory = platform::memory();
  return {
      .cpu_usage_percent = looks->processors.percent(),
      .memory_usage_percent = percent_of(static_cast<double>(memory.used), static_cast<double>(memory.total)),
      .memory_total_bytes = memory.total,
      .memory_used_bytes = memory.used,
      .top_cpu_processes = first_ten(processes, &ProcessInfo::cpu_percent),
      .top_memory_processes = first_ten(processes, &ProcessInfo::memory_bytes)};
}

std::vector<std::string> issues(const SlownessDiagnostics& figures,
                                const std::vector<cleanup::DiskUsage>& drives) {
  std::vector<std::string> found;
  // The limits themselves raise nothing, and the comparison comes before the rounding: 80.4 is
  // reported, as "80%".
  if (figures.cpu_usage_percent > 80) {
    found.push_back(
        fmt::format("High CPU usage: {:.0f}% — heavy processes are running", figures.cpu_usage_percent));
  }
  if (figures.memory_usage_percent > 85) {
    found.push_back(fmt::format("High memory usage: {:.0f}% — consider closing unused apps",
                                figures.memory_usage_percent));
  }
  if (figures.startup_count > 10) {
    found.push_back(fmt::format("{} startup programs — too many slow down boot time", figures.startup_count));
  }
  for (const cleanup::DiskUsage& drive : drives) {
    if (drive.usage_percent <= 90) continue;
    found.push_back(fmt::format("Disk {} is {:.0f}% full — low disk space slows performance",
                                text::shown_name(drive.drive), drive.usage_percent));
  }
  if (found.empty()) found.push_back("System looks healthy — no significant bottlenecks detected");
  return found;
}

}  // namespace performance

#pragma once

#include <functional>
#include <map>
#include <stop_token>
#include <string>
#include <vector>

#include "base/clock.h"
#include "base/locked.h"
#include "base/record.h"
#include "cleanup/drives.h"
#include "performance/processor_usage.h"
#include "platform/processes.h"

namespace performance {

struct ProcessInfo {
  std::string name;
  int pid = 0;
  /// Of all processors together.
  double cpu_percent = 0;
  uint64_t memory_bytes = 0;
  /// In seconds since 1970.
  uint64_t started_at = 0;
  /// Whether a person may end it from here.
  bool can_end = false;

  static constexpr auto fields = record::fields(
      record::field("name", &ProcessInfo::name), record::field("pid", &ProcessInfo::pid),
      record::field("cpu_percent", &ProcessInfo::cpu_percent),
      record::field("memory_bytes", &ProcessInfo::memory_bytes),
      record::field("started_at", &ProcessInfo::started_at), record::field("can_end", &ProcessInfo::can_end));
};

struct SlownessDiagnostics {
  double cpu_usage_percent = 0;
  double memory_usage_percent = 0;
  uint64_t memory_total_bytes = 0;
  uint64_t memory_used_bytes = 0;
  /// The ten that need most, most first.
  std::vector<ProcessInfo> top_cpu_processes;
  std::vector<ProcessInfo> top_memory_processes;
  uint64_t startup_count = 0;
  /// A sentence for each thing that slows the computer down, or one that says that nothing does.
  std::vector<std::string> issues;

  static constexpr auto fields =
      record::fields(record::field("cpu_usage_percent", &SlownessDiagnostics::cpu_usage_percent),
                     record::field("memory_usage_percent", &SlownessDiagnostics::memory_usage_percent),
                     record::field("memory_total_bytes", &SlownessDiagnostics::memory_total_bytes),
                     record::field("memory_used_bytes", &SlownessDiagnostics::memory_used_bytes),
                     record::field("top_cpu_processes", &SlownessDiagnostics::top_cpu_processes),
                     record::field("top_memory_processes", &SlownessDiagnostics::top_memory_processes),
                     record::field("startup_count", &SlownessDiagnostics::startup_count),
                     record::field("issues", &SlownessDiagnostics::issues));
};

/// How a sampler asks the system; a test answers itself.
struct AskedSystem {
  std::function<platform::ProcessorTime()> processor_time = platform::processor_time;
  std::function<std::vector<platform::Process>()> processes = platform::running_processes;
};

/// Tells how busy the computer and its processes are, for a page that looks again and again.
class LoadSampler {
 public:
  explicit LoadSampler(AskedSystem system = {}, const Clock& clock = system_clock())
      : system_(std::move(system)), clock_(clock) {}

  /// All but what starts by itself and the issues. Takes half a second unless somebody asked from 0.2 to 12
  /// seconds ago; of two who ask at once, one waits for the other.
  SlownessDiagnostics measure(const std::stop_token& stop);

 private:
  struct Looks {
    ProcessorUsage processors;
    std::vector<platform::Process> processes;
    /// What the processors had worked for each at the look before.
    std::map<std::pair<int, times::Time>, std::chrono::nanoseconds> worked_before;
  };
  void look(Looks& looks) const;

  const AskedSystem system_;
  const Clock& clock_;
  Locked<Looks> looks_;
};

/// The sentences for these figures.
std::vector<std::string> issues(const SlownessDiagnostics& figures,
                                const std::vector<cleanup::DiskUsage>& drives);

}  // namespace performance

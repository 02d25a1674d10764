/*
 * Works out what to tell someone who asks to end a process, without ending it. end_process takes
 * one snapshot of the running processes and returns at the first check that applies: gone,
 * replaced by another, or protected according to MayEnd. What passes them all is "refused".
 */
#include "performance/ending_processes.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/shown_name.h"

namespace performance {

MayEnd::MayEnd(const std::vector<platform::Process>& processes, int own_id) : own_id_(own_id) {
  for (const platform::Process& process : processes) parents_[process.id] = process.parent;
}

bool MayEnd::operator()(const platform::Process& process) const {
  // The first ones carry the system.
  constexpr int kFirstOfPrograms = 5;
  // The walk up the parents comes last, so it runs only for processes that pass the simple checks.
  return process.id >= kFirstOfPrograms && process.executable && process.id != own_id_ &&
         !is_started_by_us(process.id);
}

// Climbs from parent to parent. With own id 500, process 700 started by 600 and 600 by 500, the
// second step finds 500. The limit of eight steps also ends the climb if the ids form a ring.
bool MayEnd::is_started_by_us(int id) const {
  constexpr int kGenerations = 8;
  for (int generation = 0; generation < kGenerations; ++generation) {
    const auto parent = parents_.find(id);
    if (parent == parents_.end() || parent->second == 0 || parent->second == id) return false;
    if (parent->second == own_id_) return true;
    id = parent->second;
  }
  return false;
}

EndProcessOutcome end_process(int id, std::string_view name, uint64_t started_at) {
  // For the messages only; the comparison below uses the name as it was passed in.
  const std::string shown = text::shown_name(name);
  const std::vector<platform::Process> processes = platform::running_processes();
  const auto process = std::ranges::find(processes, id, &platform::Process::id);
  if (process == processes.end()) return {"gone", fmt::format("{} has already closed.", shown)};
  if (process->name != name || start_in_seconds(*process) != started_at) {
    return {"changed",
            fmt::format("{} has closed, and another program now has its number. Nothing was ended.", shown)};
  }
  if (!MayEnd(processes)(*process)) {
    return {"protected",
            fmt::format("{} is part of the system or of Quelvane, so Quelvane does not end it.", shown)};
  }
  return {"refused",
          fmt::format("This computer did not let Quelvane end {}. It may belong to the system or to "
                      "another account, which needs an administrator.",
                      shown)};
}

// Drops the fraction of a second. A start time handed to end_process must have been made the same
// way, or it won't match.
uint64_t start_in_seconds(const platform::Process& process) {
  return static_cast<uint64_t>(times::unix_seconds(process.started));
}

}  // namespace performance

#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/times.h"

namespace platform {

struct Process {
  int id = 0;
  /// Of the program or script that runs, whole, and always valid text.
  std::string name;
  /// Nothing where the system does not tell: its own processes, and those of other people.
  std::optional<std::filesystem::path> executable;
  /// Ids are given again. The id and this time together name one process for as long as we run.
  times::Time started;
  /// The one that started it; 0 for none.
  int parent = 0;
  /// What all processors together have worked for it so far.
  std::chrono::nanoseconds processor_time{0};
  /// Of the computer's memory, shared pages too.
  uint64_t memory_bytes = 0;
};

/// Everything that runs now, in no order. Empty when the system doesn't tell.
std::vector<Process> running_processes();

int own_process_id();
/// Also when it is another person's.
bool is_running(int process_id);

}  // namespace platform

#pragma once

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
};

/// Everything that runs now, in no order. Empty when the system doesn't tell.
std::vector<Process> running_processes();

}  // namespace platform

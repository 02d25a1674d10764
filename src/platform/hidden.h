#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <vector>

/// Runs small tools of the system out of sight.
namespace hidden {

struct Command {
  std::string program;
  std::vector<std::string> arguments;
  /// What the program reads.
  std::string input = {};
  /// Whether what it says of errors counts as output, too.
  bool with_errors = false;
};

struct Output {
  /// As waitpid reports it: an exit code, or the signal that ended the program.
  int exit_status = 0;
  std::string standard_output;
};

/// Runs the program and returns what it wrote, byte for byte, whatever its exit status. Nothing
/// when it can't be started, takes longer than `limit` or writes more than 64 MiB; it is then killed with all
/// that it started. Waits that long, so never on the main thread.
std::optional<Output> output_within(const Command& command, std::chrono::nanoseconds limit);

}  // namespace hidden

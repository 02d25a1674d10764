#pragma once

#include <chrono>
#include <cstdint>

/// How busy the computer is as a whole.
namespace platform {

/// Of all processors together, since the computer started. Both are 0 when the system doesn't tell.
struct ProcessorTime {
  std::chrono::nanoseconds passed{0};
  std::chrono::nanoseconds worked{0};
};
ProcessorTime processor_time();
/// How long processors worked for the calling thread.
std::chrono::nanoseconds time_worked_by_this_thread();
/// By this, other threads can tell the same of the calling one, as long as it runs.
using ThreadClock = int;
ThreadClock clock_of_this_thread();
std::chrono::nanoseconds time_worked(ThreadClock thread);

/// In bytes. What the system would give to a program that asks for it is not in use, whatever it holds now.
struct Memory {
  uint64_t total = 0;
  uint64_t used = 0;
};
/// All 0 when the system doesn't tell.
Memory memory();

}  // namespace platform

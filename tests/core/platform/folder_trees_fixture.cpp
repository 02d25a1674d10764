#include "platform/folder_trees_fixture.h"

#include <sys/syscall.h>
#include <unistd.h>

std::atomic<time_t> clock_ahead = 0;

/// Stands in for the system library's own function in the whole test program.
extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept {
  const long result = ::syscall(SYS_clock_gettime, clock, time);
  if (clock == CLOCK_REALTIME) time->tv_sec += clock_ahead;
  return static_cast<int>(result);
}

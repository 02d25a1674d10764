/*
 * Reads processor, thread and memory figures from Linux, as text out of /proc and from the clocks
 * of threads. The processor times are sums since the system started, so a load comes only from the
 * difference between two calls. Nothing is kept from one call to the next.
 */
#include "platform/load.h"

#include <algorithm>
#include <array>
#include <ctime>
#include <fstream>
#include <limits>
#include <numeric>
#include <pthread.h>
#include <string>

#include "platform/linux/ticks.h"

namespace platform {

ProcessorTime processor_time() {
  // Behind these come the guests' times, which programs' time contains.
  enum {
    kPrograms,
    kNicePrograms,
    kSystem,
    kIdle,
    kWaitingForDisks,
    kInterrupts,
    kSoftInterrupts,
    kStolen,
    kAll
  };
  std::array<int64_t, kAll> times{};
  std::ifstream stat("/proc/stat");
  std::string all_processors;
  stat >> all_processors;
  for (int64_t& time : times) stat >> time;
  if (!stat) return {};
  const int64_t passed = std::accumulate(times.begin(), times.end(), int64_t{0});
  // Of 100 ticks passed with 70 idle and 10 waiting for disks, 20 count as worked. Stolen time
  // counts as worked too.
  return {.passed = ticks(passed), .worked = ticks(passed - times[kIdle] - times[kWaitingForDisks])};
}

std::chrono::nanoseconds time_worked_by_this_thread() { return time_worked(CLOCK_THREAD_CPUTIME_ID); }

// Unlike CLOCK_THREAD_CPUTIME_ID, which means whichever thread asks, this clock can be handed to
// another thread and still measures this one.
ThreadClock clock_of_this_thread() {
  ThreadClock clock = CLOCK_THREAD_CPUTIME_ID;
  ::pthread_getcpuclockid(::pthread_self(), &clock);
  return clock;
}

std::chrono::nanoseconds time_worked(ThreadClock thread) {
  timespec worked{};
  ::clock_gettime(thread, &worked);
  return std::chrono::seconds(worked.tv_sec) + std::chrono::nanoseconds(worked.tv_nsec);
}

Memory memory() {
  std::ifstream lines("/proc/meminfo");
  uint64_t total = 0;
  uint64_t available = 0;
  uint64_t kilobytes = 0;
  for (std::string name; lines >> name >> kilobytes;) {
    if (name == "MemTotal:") total = kilobytes * 1024;
    if (name == "MemAvailable:") available = kilobytes * 1024;
    lines.ignore(std::numeric_limits<std::streamsize>::max(), '\n');
  }
  // `min` keeps the unsigned difference from wrapping round if more is available than there is in
  // total.
  return {.total = total, .used = total - std::min(available, total)};
}

}  // namespace platform

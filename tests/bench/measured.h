/*
 * Runs a piece of work in a forked child and hands back its time, peak memory and bytes read. The
 * child writes time and bytes into a shared mapping, and the parent adds the memory once the child
 * has ended. Callers start from kNotMeasured and fold each round in with best_of().
 */
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <fmt/format.h>
#include <fstream>
#include <new>
#include <string>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

struct Measured {
  double seconds = 0;
  double mebibytes = 0;  ///< peak memory
  uint64_t bytes_read = 0;
};

inline uint64_t bytes_read_by_this_process() {
  std::ifstream facts("/proc/self/io");
  std::string name;
  uint64_t bytes = 0;
  // The first line counts the bytes that read calls returned, also those from the page cache.
  facts >> name >> bytes;
  return bytes;
}

/// In a process of its own, for its peak memory. `work` gives the seconds that count.
template <class Work>
Measured measure(Work work) {
  // In a private mapping, the child's results would stay in its own copy.
  void* const shared =
      ::mmap(nullptr, sizeof(Measured), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  auto* const measured = new (shared) Measured;
  const pid_t child = ::fork();
  if (child == 0) {
    const uint64_t before = bytes_read_by_this_process();
    measured->seconds = work();
    measured->bytes_read = bytes_read_by_this_process() - before;
    ::_exit(0);
  }
  rusage used{};
  int status = 0;
  ::wait4(child, &status, 0, &used);
  if (status != 0) {
    fmt::print(stderr, "a measured process failed\n");
    std::exit(1);
  }
  // Linux gives ru_maxrss in KiB.
  measured->mebibytes = static_cast<double>(used.ru_maxrss) / 1024;
  return *measured;
}

template <class Work>
double seconds_of(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

/// The fastest run counts, since others on this computer only slow it down.
inline Measured best_of(const Measured& a, const Measured& b) {
  // Only the time takes the better round; memory and bytes keep the higher one.
  return {std::min(a.seconds, b.seconds), std::max(a.mebibytes, b.mebibytes),
          std::max(a.bytes_read, b.bytes_read)};
}
inline constexpr Measured kNotMeasured{1e9, 0, 0};

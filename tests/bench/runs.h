#pragma once

#include <algorithm>
#include <chrono>
#include <fmt/format.h>
#include <sys/resource.h>
#include <vector>

template <class Work>
double milliseconds(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

inline double median(std::vector<double> runs) {
  const auto middle = runs.begin() + static_cast<std::ptrdiff_t>(runs.size() / 2);
  std::nth_element(runs.begin(), middle, runs.end());
  return *middle;
}

/// Other programs only ever make a run slower.
inline double fastest(const std::vector<double>& runs) { return *std::min_element(runs.begin(), runs.end()); }

/// Prints the most memory that this process has had, against the most that it should have.
inline void print_memory(double most_mebibytes) {
  rusage used{};
  ::getrusage(RUSAGE_SELF, &used);
  const double peak = static_cast<double>(used.ru_maxrss) / 1024;
  fmt::print("memory for it: {:.2f} ({:.0f} MiB, {:.0f} MiB)\n", peak / most_mebibytes, peak, most_mebibytes);
}

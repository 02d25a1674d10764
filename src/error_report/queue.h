#pragma once

#include "base/times.h"
#include "error_report/error_report.h"

namespace error_report {

/// A problem waits this long at most.
constexpr std::chrono::days kLongestWait{7};

/// The problems that wait to be sent, also as their file holds them. There are at most 30; the same problem
/// again joins the one that waits, and any other that finds the queue full is only counted.
struct Queue {
  std::vector<Problem> problems;
  uint64_t suppressed = 0;

  static constexpr auto fields = record::fields(record::field("problems", &Queue::problems),
                                                record::field("suppressed", &Queue::suppressed));

  void add(Problem problem);
  /// Puts what was queued earlier in front of what is queued now.
  void put_in_front(Queue earlier);
  /// Drops what last happened before the cutoff, or at a time that can't be read.
  void drop_old(times::Time cutoff);
  /// Takes out everything that one version of the program wrote, the version of the first problem.
  std::optional<Batch> take();
};

/// Whether a problem is only the previous version's complaint that the protection service did not answer
/// while the update replaced it.
bool is_the_update_itself(const Problem& problem, times::Time now);

}  // namespace error_report

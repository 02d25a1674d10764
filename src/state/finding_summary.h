#pragma once

#include <cstdint>

#include "base/record.h"

namespace types {

/// How many files were found, by what became of them, and how much of it waits for a look.
struct FindingSummary {
  uint32_t total = 0;
  uint32_t quarantined = 0;
  uint32_t needs_action = 0;
  uint32_t marked_safe = 0;
  uint32_t restored = 0;
  uint32_t gone = 0;
  uint32_t cleared = 0;
  uint32_t blocked_by_windows = 0;
  uint32_t alerts_to_review = 0;
  uint32_t to_check = 0;

  static constexpr auto fields = record::fields(
      record::field("total", &FindingSummary::total),
      record::field("quarantined", &FindingSummary::quarantined),
      record::field("needs_action", &FindingSummary::needs_action),
      record::field("marked_safe", &FindingSummary::marked_safe),
      record::field("restored", &FindingSummary::restored), record::field("gone", &FindingSummary::gone),
      record::field("cleared", &FindingSummary::cleared),
      record::field("blocked_by_windows", &FindingSummary::blocked_by_windows),
      record::field("alerts_to_review", &FindingSummary::alerts_to_review),
      record::field("to_check", &FindingSummary::to_check));
};

}  // namespace types

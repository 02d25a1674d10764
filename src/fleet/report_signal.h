#pragma once

#include "base/clock.h"

namespace fleet {

/// How features reach the loops that speak to the company's console, which stand above them.
struct ReportSignal {
  /// Has the report loop report at once.
  WakeUp report_now;
  /// Has it report what became of the console's orders: at once, but not over and over.
  WakeUp orders_answered;
  /// Has the installed programs listed anew, where they are shared, and then the report loop report at once:
  /// the first report after joining brings them along.
  WakeUp list_programs;
};

}  // namespace fleet

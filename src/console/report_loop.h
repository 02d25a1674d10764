#pragma once

#include <functional>

#include "api/client.h"
#include "console/effort.h"
#include "console/report.h"
#include "fleet/membership.h"
#include "fleet/report_signal.h"
#include "protection_service/link.h"

namespace console {

/// What the report loop works with.
struct Reporting {
  db::Database& store;
  protection_service::ServiceLink& link;
  const api::ApiClient& client;
  fleet::ReportSignal& signal;
  std::function<FleetReport()> build_report;
  /// Gets new orders and the membership that they belong to, and returns at once.
  std::function<void(std::vector<ConsoleAction>, const fleet::Membership&)> carry_out;
  const Clock& clock;
  Effort& effort;
};

/// Tells the company's console how this computer stands: as often as it wishes, and at once when the signal
/// or an alert of the store asks for it. Without a membership, and while the protection service reports, it
/// only looks again now and then. Returns when `stop` is requested.
void keep_reporting(const Reporting& with, const std::stop_token& stop);

}  // namespace console

#pragma once

#include "console/orders.h"
#include "fleet/calls.h"
#include "uninstall_lock/company_lock.h"
#include "web_protection/company_decision.h"

namespace console {

/// The alerts that people still have to look through at the console.
struct AlertsWaiting {
  uint32_t count = 0;
  std::vector<std::string> refs;

  static constexpr auto fields = record::fields(record::or_default("count", &AlertsWaiting::count),
                                                record::or_default("refs", &AlertsWaiting::refs));
};

/// What the console says to a report.
struct ReportAck {
  fleet::OrganizationName organization;
  uint64_t report_interval_seconds = 0;
  /// This and the decision on web protection are for the protection service.
  std::optional<uninstall_lock::CompanyLock> uninstall_lock;
  std::optional<std::string> member_since;
  /// For read_actions(): what is wrong with one must not cost the answer.
  std::vector<Json> actions;
  std::optional<web_protection::CompanyDecision> web_protection;
  std::optional<AlertsWaiting> alerts_waiting;

  static constexpr auto fields =
      record::fields(record::field("organization", &ReportAck::organization),
                     record::field("report_interval_seconds", &ReportAck::report_interval_seconds),
                     record::field("uninstall_lock", &ReportAck::uninstall_lock),
                     record::field("member_since", &ReportAck::member_since),
                     record::or_default("actions", &ReportAck::actions),
                     record::field("web_protection", &ReportAck::web_protection),
                     record::field("alerts_waiting", &ReportAck::alerts_waiting));
};

}  // namespace console

#pragma once

#include "alerts/seen_findings.h"
#include "protection_service/link.h"
#include "shell/notify.h"

namespace alerts {

/// Turns what was found, and what a company's console changed here, into notifications, each once. It is
/// shown first and noted then: a program that is killed in between may repeat itself, but swallows nothing.
class Notifier {
 public:
  Notifier(std::shared_ptr<db::Database> store, std::shared_ptr<protection_service::ServiceLink> link,
           notify::Show show);

  /// One look at everything. May wait for the protection service.
  void look(times::Time now);

 private:
  /// The protection service hears of the ransomware alerts that were raised here, since it keeps the log.
  void forward_own_alerts(times::Time now);
  void tell_console_changes(bool delegated);
  /// The store was damaged and mended at a start.
  void tell_mended_store();
  /// With all news among them.
  Result<std::vector<db::ThreatLogEntry>> newest_findings(bool delegated, times::Time now);
  void tell_findings(bool delegated, times::Time now);

  std::shared_ptr<db::Database> store_;
  std::shared_ptr<protection_service::ServiceLink> link_;
  notify::Show show_;
  db::Remembered forwarded_;
  db::Remembered console_told_;
  db::Remembered mended_;
  SeenFindings seen_;
  /// Whether the last look held findings back, for the alert of an attack.
  bool has_waited_ = false;
};

}  // namespace alerts

#pragma once

#include <stop_token>

#include "base/clock.h"
#include "console/program_reports.h"
#include "fleet/report_signal.h"
#include "fleet/status.h"

/// A person may let the company's console see which programs are installed.
namespace console {

struct SharedPrograms {
  /// Whether somebody agreed, for this computer.
  bool agreed = false;
  /// Nothing until they were listed, and when no list can be read.
  std::optional<std::vector<ProgramReport>> programs;
};
SharedPrograms shared_programs(db::Database& store);

/// False for a list that the console acknowledged less than a day ago.
bool is_news(const std::vector<ProgramReport>& programs, db::Database& store, times::Time now);
Result<> remember_programs_sent(db::SettingsInHand& settings, const std::vector<ProgramReport>& sent,
                                times::Time now);

/// The person agrees to share them, or ends it. Whoever holds the membership notes it, and has the console
/// hear of it at once. Fails with a message for the person; then nothing has changed.
Result<fleet::FleetStatus> share_programs(bool share, db::Database& store,
                                          protection_service::ServiceLink& link, fleet::ReportSignal& signal);

/// Lists them anew every 6 hours, and whenever the signal asks for it, as long as they are shared. Has them
/// reported at once when it was asked. Returns when `stop` is requested.
void keep_programs_listed(db::Database& store, protection_service::ServiceLink& link,
                          fleet::ReportSignal& signal, const Clock& clock, const std::stop_token& stop);

}  // namespace console

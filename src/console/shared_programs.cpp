/*
 * Keeps the list of installed programs that the console may see, and the agreement that allows it.
 * Agreeing is noted in the settings first, then the programs are listed and a report is asked for;
 * a loop lists them again later. Reports read the kept lists back as one, and a hash with a time,
 * noted once a report was acknowledged, decides whether that list is sent again. While the link is
 * delegated, agreement and list go to the service instead of this store.
 */
#include "console/shared_programs.h"

#include <algorithm>

#include "base/hasher.h"
#include "base/logging.h"
#include "fleet/membership.h"
#include "fleet/settings.h"
#include "software/installed_programs.h"

namespace console {

namespace {

using namespace std::chrono_literals;
using protection_service::ServiceLink;
using Names = std::vector<std::string>;
using fleet::settings::kJoinedBy;
using fleet::settings::kProgramsBy;
using fleet::settings::kProgramsOf;
using fleet::settings::kProgramsSent;

/// The name under which the computer's own membership agrees.
constexpr const char* kThisComputer = "";

bool has(const Names& names, std::string_view name) { return std::ranges::find(names, name) != names.end(); }

// Erasing before adding keeps the name there once, however often the person agrees. Ending it also
// clears the mark of what was sent, so that agreeing again within a day has even an unchanged list
// reported.
Result<> note_agreement(db::SettingsInHand& settings, bool share) {
  if (!share) {
    TRY(settings.set(std::string(kProgramsOf) + kThisComputer, ""));
    TRY(settings.set(kProgramsSent, ""));
  }
  return settings.change_list<std::string>(kProgramsBy, [&](Names& agreed) {
    std::erase(agreed, kThisComputer);
    if (share) agreed.push_back(kThisComputer);
  });
}

/// Only while they are shared: the agreement may end at any time.
Result<> keep(db::Database& store, const std::vector<ProgramReport>& programs) {
  // The programs were listed before this, so the agreement is looked up in the same change that
  // writes them. Otherwise a list could come back after note_agreement() had cleared it.
  TRY(fleet::change_membership(store, [&](db::SettingsInHand& settings) -> Result<> {
    if (!has(TRY(settings.get_list<std::string>(kProgramsBy)), kThisComputer)) return {};
    return settings.set(std::string(kProgramsOf) + kThisComputer, record::write(programs));
  }));
  return {};
}

void list_programs(db::Database& store, ServiceLink& link) {
  const auto programs =
      program_reports(software::installed_programs(), software::read(store, "software_check"), times::now());
  const Result<> kept = link.delegated()
                            ? link.call({"fleet_programs", {{"programs", record::to_json(programs)}}})
                            : keep(store, programs);
  if (kept.ok()) return;
  logging::warn("Installed programs not {}: {}", link.delegated() ? "handed to the service" : "kept",
                kept.error().for_person());
}

}  // namespace

SharedPrograms shared_programs(db::Database& store) {
  const Names agreed = store.get_list<std::string>(kProgramsBy).value_or({});
  const Names joined = store.get_list<std::string>(kJoinedBy).value_or({});
  SharedPrograms shared;
  std::vector<std::vector<ProgramReport>> lists;
  // Other names count only while they are also among those that joined. One whose list can't be
  // read still sets `agreed`, but adds no programs.
  for (const std::string& name : agreed) {
    if (name != kThisComputer && !has(joined, name)) continue;
    shared.agreed = true;
    auto list = record::read<std::vector<ProgramReport>>(store.setting_or(kProgramsOf + name, ""));
    if (list.ok()) lists.push_back(std::move(*list));
  }
  if (!lists.empty()) shared.programs = merge_programs(lists);
  return shared;
}

// An unchanged list acknowledged at 10:00 is held back until 10:00 the next day. A time that lies
// ahead counts as news, so a clock that was set back doesn't keep the list from being told.
bool is_news(const std::vector<ProgramReport>& programs, db::Database& store, times::Time now) {
  const auto sent = record::read<std::pair<std::string, std::string>>(store.setting_or(kProgramsSent, ""));
  if (!sent.ok() || sent->first != hasher::sha256_bytes(record::write(programs))) return true;
  const auto at = times::parse_rfc3339(sent->second);
  return !at || *at > now || now - *at >= 24h;
}

Result<> remember_programs_sent(db::SettingsInHand& settings, const std::vector<ProgramReport>& sent,
                                times::Time now) {
  // Who ended it meanwhile and agrees again later has them told anew.
  if (TRY(settings.get_list<std::string>(kProgramsBy)).empty()) return {};
  const std::pair hash_and_time(hasher::sha256_bytes(record::write(sent)), times::rfc3339(now));
  return settings.set(kProgramsSent, record::write(hash_and_time));
}

Result<fleet::FleetStatus> share_programs(bool share, db::Database& store, ServiceLink& link,
                                          fleet::ReportSignal& signal) {
  if (link.delegated()) {
    auto status = TRY(link.call<fleet::FleetStatus>({"fleet_share_programs", {{"share", share}}}));
    if (share) list_programs(store, link);
    return status;
  }
  TRY(fleet::change_membership(
      store, [&](db::SettingsInHand& settings) { return note_agreement(settings, share); }));
  // Only after the agreement is noted, since keep() drops a list without one, and before the
  // signal, so that the report finds it.
  if (share) list_programs(store, link);
  signal.report_now.raise();
  return fleet::status_for(store);
}

void keep_programs_listed(db::Database& store, ServiceLink& link, fleet::ReportSignal& signal,
                          const Clock& clock, const std::stop_token& stop) {
  std::chrono::seconds pause = 90s;
  while (const Woken woken = clock.wait(stop, pause, {&signal.list_programs})) {
    const auto status = fleet::current_status(store, link);
    if (status.ok() && status->programs_shared == true) list_programs(store, link);
    // Nothing is raised when merely the pause ran out: that list waits for the next regular
    // report.
    if (woken.by != nullptr) signal.report_now.raise();
    pause = 6h;
  }
}

}  // namespace console

#include "console/commands.h"

#include <algorithm>

#include "console/shared_programs.h"
#include "fleet/membership.h"
#include "fleet/settings.h"

namespace console {

namespace {

using protection_service::ServiceLink;

/// The person has read that the console sees What's Watching.
Result<fleet::FleetStatus> note_watching_told(db::Database& store, ServiceLink& link) {
  if (link.delegated()) return link.call<fleet::FleetStatus>({"fleet_watching_told"});
  TRY(fleet::change_membership(store, [](db::SettingsInHand& settings) {
    return settings.change_list<std::string>(fleet::settings::kWatchingTold,
                                             [](std::vector<std::string>& told) {
                                               if (std::ranges::find(told, "") == told.end())
                                                 told.emplace_back();
                                             });
  }));
  return fleet::status_for(store);
}

}  // namespace

void add_console_commands(shell::Commands& commands) {
  using Store = Service<db::Database>;
  using Link = Service<ServiceLink>;
  commands.add("fleet_share_programs",
               [](Arg<"share", bool> share, Store store, Link link, Service<fleet::ReportSignal> signal) {
                 return share_programs(share, *store, *link, *signal);
               });
  commands.add("fleet_watching_told",
               [](Store store, Link link) { return note_watching_told(*store, *link); });
}

}  // namespace console

/*
 * Adds the commands behind the What's Watching page and does the work that ties them to the app.
 * look_at_watchers reads the marks kept in the store, makes the report, remembers what it listed
 * and, where the person was told, shares a copy in the background. Marks written by
 * set_watcher_known therefore count from the next look on. Ids given to a command pass is_id
 * before any removal, undo or change of marks.
 */
#include "watching/commands.h"

#include <algorithm>

#include "api/client.h"
#include "base/keep_last.h"
#include "base/text.h"
#include "fleet/membership.h"
#include "fleet/settings.h"
#include "fleet/status.h"
#include "platform/folders.h"
#include "shell/app.h"
#include "shell/reveal.h"
#include "watching/console_reading.h"
#include "watching/look.h"
#include "watching/removal.h"
#include "watching/seen.h"

namespace watching {

namespace {

using protection_service::ServiceLink;
using Ids = std::vector<std::string>;

constexpr std::string_view kKnown = "watching_known";

// Only lower-case letters, digits and four marks pass, in 1 to 120 characters: "run:app-1" does,
// "run:App" and "a/b" don't.
bool is_id(const std::string& id) {
  constexpr std::size_t kLongest = 120;
  return !id.empty() && id.size() <= kLongest && std::ranges::all_of(id, [](char c) {
    return (c >= 'a' && c <= 'z') || text::is_ascii_digit(c) || c == '-' || c == '.' || c == ':' || c == '_';
  });
}

Result<> check(const std::string& id) {
  if (is_id(id)) return {};
  return error::config("That is not an item on this page.");
}

// One bad id refuses the whole list, as does an empty list or one of more than 50, so a removal
// never starts on part of it.
Result<> check(const Ids& ids) {
  constexpr std::size_t kMost = 50;
  if (!ids.empty() && ids.size() <= kMost && std::ranges::all_of(ids, is_id)) return {};
  return error::config("Those are not items on this page.");
}

// Only the path is made here. The list of removed items and the undo both take it from here, so
// they name the same file.
Result<std::filesystem::path> undo_file(shell::App& app) {
  const auto folder = platform::data_folder(app.context().identifier);
  if (folder.ok()) return *folder / "watching_removed.json";
  return error::config("The app's data folder is unknown: " + folder.error().display());
}

/// A company that can't be asked for counts as none.
ThisApp this_app(const std::optional<fleet::FleetStatus>& status, const api::ApiClient& client) {
  ThisApp app{.signed_in = client.is_authenticated()};
  if (!status || !status->enrolled) return app;
  app.shared = status->shared;
  app.organization = status->organization.value_or("");
  if (app.organization->empty()) app.organization = status->own ? "your workspace" : "your organisation";
  return app;
}

KnownIds known_ids(db::Database& store) {
  // A list that can't be read counts as empty, so nothing is marked as known.
  const auto known = store.get_list<std::string>(kKnown).value_or({});
  return {known.begin(), known.end()};
}

/// Lets the company's console see what was found, if the person was told that it does. Nobody waits for it.
void share(const fleet::FleetStatus& status, WatchReport report, shell::App& app) {
  if (!status.enrolled || status.watching_told != true) return;
  // The task owns its report, as the caller may be done before it runs. The app is held by
  // reference and must outlive the task, and the link is looked up only when the task runs.
  const auto task = [&app, report = std::move(report)] { hand_over(report, *app.find<ServiceLink>()); };
  app.tasks().run(task).ignore();  // the next look shares it
}

WatchReport look_at_watchers(shell::App& app, db::Database& store, ServiceLink& link,
                             const api::ApiClient& client) {
  // A failed status becomes none: the page still gets its report, but nothing is shared.
  const auto status = fleet::current_status(store, link).optional();
  WatchReport report = look(this_app(status, client), known_ids(store));

  reveal::Listed paths;
  const auto list = [&](const auto& items) {
    for (const auto& item : items) {
      if (item.path) paths[item.id] = *item.path;
    }
  };
  list(report.watchers);
  list(report.leftovers);
  reveal::remember("watching", std::move(paths));
  seen::remember(report.watchers);
  // share takes its own copy, so the report is still whole for the caller.
  if (status) share(*status, report, app);
  return report;
}

/// The person has read that the console sees this page.
Result<fleet::FleetStatus> note_told(shell::App& app, db::Database& store, ServiceLink& link) {
  if (link.delegated()) {
    auto status = TRY(link.call<fleet::FleetStatus>({"fleet_watching_told"}));
    // This needs the status that the service just returned, since share does nothing unless
    // watching_told is true. The empty ThisApp is no loss: the console's report leaves out that
    // area.
    share(status, look({}, known_ids(store)), app);
    return status;
  }
  const std::string this_computer = record::write(Ids{""});
  TRY(fleet::change_membership(store, [&](db::SettingsInHand& settings) {
    return settings.set(fleet::settings::kWatchingTold, this_computer);
  }));
  return fleet::status_for(store);
}

/// The oldest marks make room for new ones.
Result<> set_watcher_known(db::Database& store, const std::string& id, bool known) {
  constexpr std::size_t kMost = 500;
  if (!is_id(id)) return error::config("Not an item on this page");
  return store.change_list<std::string>(kKnown, [&](Ids& ids) {
    // Taking the id out first keeps it from standing twice and moves a renewed mark to the end:
    // marking a in [a, b, c] gives [b, c, a]. With known false, the id is only taken out.
    std::erase(ids, id);
    if (known) ids.push_back(id);
    keep_last(ids, kMost);
  });
}

}  // namespace

void add_watching_commands(shell::Commands& commands) {
  commands.add("look_at_watchers",
               [](shell::App& app, Shared<db::Database> store, Shared<ServiceLink> link,
                  Shared<api::ApiClient> client) { return look_at_watchers(app, *store, *link, *client); });
  commands.add("fleet_watching_told", [](shell::App& app, Shared<db::Database> store,
                                         Shared<ServiceLink> link) { return note_told(app, *store, *link); });
  commands.add("set_watcher_known",
               [](Shared<db::Database> store, Arg<"id", std::string> id, Arg<"knownNow", bool> known) {
                 return set_watcher_known(*store, id, known);
               });
  // A well-formed id gets an error too, and nothing is closed.
  commands.add("close_watcher", [](Arg<"id", std::string> id) -> Result<std::string> {
    TRY(check(*id));
    return error::config("What's Watching closes programs on Windows only.");
  });
  commands.add(
      "remove_watchers",
      [](Shared<db::Database> store, Shared<ServiceLink> link, Arg<"ids", Ids> ids) -> Result<Removing> {
        TRY(check(*ids));
        // Only Windows' settings can be read, so there are none now.
        return remove_watchers(*store, *link, ids, {});
      });
  commands.add("remove_leftovers", [](Arg<"ids", Ids> ids) -> Result<Removing> {
    TRY(check(*ids));
    return remove_leftovers(ids);
  });
  commands.add("removed_leftovers",
               [](shell::App& app, Shared<ServiceLink> link) -> Result<std::vector<RemovedView>> {
                 return removed_items(*link, TRY(undo_file(app)));
               });
  commands.add("undo_leftover_removal",
               [](shell::App& app, Shared<db::Database> store, Shared<ServiceLink> link,
                  Arg<"id", std::string> id) -> Result<RemovedView> {
                 TRY(check(*id));
                 return put_back(*store, *link, TRY(undo_file(app)), id);
               });
}

}  // namespace watching

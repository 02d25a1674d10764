/*
 * Manages what scans leave out. While link.delegated() holds, listing, adding, removing and
 * trusting go to the protection service; otherwise they work on the application's own store. A
 * folder is excluded in one command, or in two: choose_folder_to_exclude keeps the chosen path in
 * a shared slot and gives the page its name, and add_excluded_folder takes the path out when that
 * name comes back. The carried-over commands list the entries left in the store after the service
 * took over, hand them on in batches, or delete them.
 */
#include "findings/exclusions.h"

#include <algorithm>

#include "base/locked.h"
#include "base/text.h"
#include "db/database.h"
#include "engine/path_rules.h"
#include "findings/reported_threats.h"
#include "platform/answering.h"
#include "protection_service/batches.h"
#include "protection_service/link.h"
#include "protection_service/settings.h"
#include "shell/folder_dialog.h"

namespace findings {

namespace {

using db::Exclusion;
using protection_service::ServiceLink;
using protection_service::settings::has_moved_across;
using reported_threats::FolderExcluded;

/// The folder that the person chose last. Its name may be no text, so no page could hand it back.
using Chosen = Locked<std::optional<std::filesystem::path>>;

/// By where links lead, as scans and monitors name files. Nothing when the person chose none.
Result<std::optional<std::filesystem::path>> choose_folder(shell::App& app, ServiceLink& link) {
  const auto chosen = ask_for_folder(app, "Choose a folder to exclude from scanning");
  if (!chosen) return chosen;
  if (!chosen->is_absolute()) return error::config("That location is not a folder on this PC.");
  std::error_code unreadable;
  // answers() comes first, so is_directory doesn't touch a place that gives no answer, such as a
  // network drive that is away. The error_code form makes a failed look count as no folder instead
  // of throwing.
  if (!platform::answers(*chosen) || !std::filesystem::is_directory(*chosen, unreadable)) {
    return error::config(chosen->native() + " is not a folder.");
  }
  // Links are resolved before the test below, so a link that leads to a system folder is refused
  // as well.
  std::filesystem::path folder = platform::real_place(*chosen);
  if (!link.delegated() && engine::is_operating_system_path(folder.native() + "/")) {
    return error::config("The system's folders cannot be excluded.");
  }
  return std::optional(std::move(folder));
}

Result<std::optional<std::string>> choose_folder_to_exclude(shell::App& app, ServiceLink& link,
                                                            Chosen& chosen) {
  auto folder = TRY(choose_folder(app, link));
  // The name is made before the path is moved away. A cancelled dialog gives no name and also
  // clears an earlier choice, while an error leaves the earlier choice in place.
  const auto name = folder ? std::optional(text::valid_utf8(folder->native())) : std::nullopt;
  *chosen.lock_anyway() = std::move(folder);
  return name;
}

/// The person agreed to exclude the folder of this name.
Result<std::filesystem::path> take_chosen(Chosen& chosen, const std::string& name) {
  // The choice is used up even when the name doesn't match, so one choice allows one exclusion at
  // most, and a second call has to ask again. The names are compared as valid UTF-8, the form in
  // which the page got its own; the path returned keeps its original bytes.
  auto folder = std::exchange(*chosen.lock_anyway(), std::nullopt);
  if (!folder || text::valid_utf8(folder->native()) != name) return error::config("Choose the folder again.");
  return *std::move(folder);
}

/// Without a name the person is asked for a folder.
Result<std::optional<Exclusion>> add_excluded_folder(shell::App& app, db::Database& store, ServiceLink& link,
                                                     Chosen& chosen, const std::optional<std::string>& name) {
  const auto folder = name ? std::optional(TRY(take_chosen(chosen, *name))) : TRY(choose_folder(app, link));
  // Closing the dialog is no error: the page gets an empty result.
  if (!folder) return std::optional<Exclusion>();
  if (link.delegated()) {
    return std::optional(TRY(link.call<Exclusion>({"exclude_folder", {{"folder", folder->native()}}})));
  }
  return std::optional(TRY(store.exclude_folder(folder->native())));
}

/// What it covered waits for a decision again, unless another exclusion covers it too.
Result<> remove_exclusion(db::Database& store, ServiceLink& link, const std::string& id) {
  if (link.delegated()) return link.call({"remove_exclusion", {{"id", id}}});
  // Read before the removal, since afterwards the list no longer holds the entry that
  // reopen_findings needs. An id that is not in the list reopens nothing.
  const std::vector<Exclusion> all = TRY(store.list_exclusions());
  const auto removed = std::ranges::find(all, id, &Exclusion::id);
  TRY(store.remove_exclusion(id));
  return removed == all.end() ? Result<>() : store.reopen_findings(*removed);
}

/// The application's own exclusions, which are not in force any more once the protection service has taken
/// over.
Result<std::vector<Exclusion>> carried_over_exclusions(db::Database& store, ServiceLink& link) {
  if (!link.delegated() || !has_moved_across(store)) return std::vector<Exclusion>();
  return store.list_exclusions();
}

Result<> remove_all(db::Database& store, const std::vector<Exclusion>& exclusions) {
  // Stops at the first failure; what was removed before it stays removed, so a later call goes on
  // with the rest.
  for (const Exclusion& exclusion : exclusions) TRY(store.remove_exclusion(exclusion.id));
  return {};
}

/// Hands the first of them to the service; the page lists what is left, and asks again.
Result<uint32_t> keep_carried_over_exclusions(db::Database& store, ServiceLink& link) {
  const auto batches = protection_service::batches(TRY(store.list_exclusions()));
  if (batches.empty()) return 0;
  const std::vector<Exclusion>& batch = batches.front();
  const auto kept = TRY(link.call<uint32_t>({"import_exclusions", {{"exclusions", record::to_json(batch)}}}));
  // Only after the service has taken the batch: if its call fails, TRY returns and the entries are
  // still here. If a removal fails, the entries that are left are handed over again by a later
  // call.
  TRY(remove_all(store, batch));
  return kept;
}

Result<Exclusion> trust_reported_threat(state::AppState& state, db::Database& store, ServiceLink& link,
                                        const std::string& id) {
  if (link.delegated()) return link.call<Exclusion>({"reported_trust", {{"threat_id", id}}});
  return reported_threats::trust(id, state, store);
}

Result<FolderExcluded> exclude_reported_threat_folder(state::AppState& state, db::Database& store,
                                                      ServiceLink& link, const std::string& id) {
  if (link.delegated()) return link.call<FolderExcluded>({"reported_exclude", {{"threat_id", id}}});
  return reported_threats::exclude_folder(id, state, store);
}

}  // namespace

Result<std::vector<Exclusion>> list_exclusions(db::Database& store, ServiceLink& link) {
  if (link.delegated()) return link.call<std::vector<Exclusion>>({"exclusions"});
  return store.list_exclusions();
}

void add_exclusion_commands(shell::Commands& commands) {
  using State = Shared<state::AppState>;
  using Store = Shared<db::Database>;
  using Link = Shared<ServiceLink>;
  // Shared by the two commands that capture it, and kept alive by them after this function
  // returns.
  const auto chosen = std::make_shared<Chosen>();
  commands.add("choose_folder_to_exclude", [chosen](shell::App& app, Link link) {
    return choose_folder_to_exclude(app, *link, *chosen);
  });
  commands.add("add_excluded_folder",
               [chosen](Arg<"folder", std::optional<std::string>> folder, shell::App& app, Store store,
                        Link link) { return add_excluded_folder(app, *store, *link, *chosen, folder); });
  commands.add("remove_exclusion", [](Store store, Link link, Arg<"id", std::string> id) {
    return remove_exclusion(*store, *link, id);
  });
  commands.add("list_exclusions", [](Store store, Link link) { return list_exclusions(*store, *link); });
  commands.add("trust_reported_threat",
               [](State state, Store store, Link link, Arg<"threatId", std::string> id) {
                 return trust_reported_threat(*state, *store, *link, id);
               });
  commands.add("exclude_reported_threat_folder",
               [](State state, Store store, Link link, Arg<"threatId", std::string> id) {
                 return exclude_reported_threat_folder(*state, *store, *link, id);
               });
  commands.add("carried_over_exclusions",
               [](Store store, Link link) { return carried_over_exclusions(*store, *link); });
  commands.add("keep_carried_over_exclusions",
               [](Store store, Link link) { return keep_carried_over_exclusions(*store, *link); });
  commands.add("forget_carried_over_exclusions",
               [](Store store) -> Result<> { return remove_all(*store, TRY(store->list_exclusions())); });
}

}  // namespace findings

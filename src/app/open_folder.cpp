/*
 * Adds the command that shows the folder of an item listed on a page. The page sends only a kind
 * and an id; the kind selects a list, the id is looked up in it, and the path found there is
 * handed on to be shown. A failed lookup travels back as an error, while an empty path means that
 * the item was not found.
 */
#include "app/open_folder.h"

#include <algorithm>
#include <array>

#include "backups/backups.h"
#include "findings/detections.h"
#include "findings/exclusions.h"
#include "performance/startup_items.h"
#include "quarantine/commands.h"
#include "shell/app.h"
#include "shell/reveal.h"

namespace app {

namespace {

using protection_service::ServiceLink;
using Path = std::optional<std::string>;

/// Kinds whose pages' lists are remembered when they are shown.
constexpr std::array<std::string_view, 6> kRemembered = {"disk",  "large_files", "duplicate_files",
                                                         "usage", "watching",    "firewall"};

/// Where items are looked up again.
struct Lists {
  // These are references only, gathered for a single command call, so the struct must not be kept
  // beyond it.
  const shell::App& app;
  db::Database& store;
  const quarantine::QuarantineVault& vault;
  ServiceLink& link;
  backups::Backups& backups;
};

/// The path of the one with this id.
template <class Item>
Path path_in(const std::vector<Item>& items, const std::string& id, std::string Item::*path,
             std::string Item::*id_of = &Item::id) {
  // Compares the id with the member that id_of points to. The first match wins, and no match gives
  // an empty path rather than an error.
  const auto found = std::ranges::find(items, id, id_of);
  return found == items.end() ? std::nullopt : Path((*found).*path);
}

/// Looks the item up again: a page's word for a path is never taken.
Result<Path> find_path(const Lists& lists, const std::string& kind, const std::string& id) {
  if (kind == "detection") return Path(TRY(findings::detection_row(lists.store, lists.link, id)).path);
  if (kind == "quarantine") {
    return path_in(TRY(quarantine::get_quarantine_items(lists.store, lists.vault, lists.link)), id,
                   &db::QuarantineItem::original_path);
  }
  if (kind == "exclusion")
    return path_in(TRY(findings::list_exclusions(lists.store, lists.link)), id, &db::Exclusion::path);
  if (kind == "startup") return performance::startup_item_path(lists.app.context().identifier, id);
  if (kind == "backup") {
    using backups::BackupEntry;
    // A backup has no separate id here: its original path serves as both id and result. The search
    // still matters, since it yields only a path that the list contains.
    return path_in(TRY(lists.backups.list()), id, &BackupEntry::original_path, &BackupEntry::original_path);
  }
  // These kinds are not read anew; the answer comes from what was remembered when their lists were
  // shown.
  if (std::ranges::count(kRemembered, kind) > 0) return reveal::listed(kind, id);
  return error::config("Open folder does not know that kind of item.");
}

Result<> open_folder(const Lists& lists, const std::string& kind, const std::string& id) {
  constexpr std::size_t kLongestId = 2048;
  // Checked before any lookup. The length counts bytes, so 2048 pass and 2049 are refused; for a
  // backup the id is a whole path.
  if (id.empty() || id.size() > kLongestId) return error::config("That is not an item on this page.");
  const Path path = TRY(find_path(lists, kind, id));
  if (!path) return error::config("That item is no longer listed. Check again, then open its folder.");
  // Only start entries are written with variables; a file's own name may hold a "%".
  return reveal::open(kind == "startup" ? reveal::expand_variables(*path) : *path);
}

}  // namespace

void add_open_folder_commands(shell::Commands& commands) {
  commands.add("open_folder",
               [](shell::App& app, Shared<db::Database> store, Shared<quarantine::QuarantineVault> vault,
                  Shared<ServiceLink> link, Shared<backups::Backups> backups, Arg<"kind", std::string> kind,
                  Arg<"id", std::string> id) {
                 // The braces fill the struct by position, so their order must follow its members.
                 return open_folder({app, *store, *vault, *link, *backups}, kind, id);
               });
}

}  // namespace app

/*
 * Offers the quarantine to the shell as commands and decides on each call whether the protection
 * service or this app's own vault and store does the work. The choice rests on
 * ServiceLink::delegated(). While the service does the work, the own vault may still hold files,
 * so listing merges both sides, restoring finds out which side has the file, and deleting goes to
 * both.
 */
#include "quarantine/commands.h"

#include <algorithm>
#include <unordered_set>

#include "base/logging.h"
#include "quarantine/quarantine.h"

namespace quarantine {

namespace {

using db::QuarantineItem;
using protection_service::ServiceLink;

Result<QuarantineItem> quarantine_reported_threat(state::AppState& state, db::Database& store,
                                                  QuarantineVault& vault, ServiceLink& link,
                                                  const std::string& id) {
  if (link.delegated()) return link.call<QuarantineItem>({"reported_quarantine", {{"threat_id", id}}});
  return quarantine_reported(id, state, store, vault);
}

Result<> restore_quarantine_item(db::Database& store, QuarantineVault& vault, ServiceLink& link,
                                 const std::string& id) {
  if (!link.delegated()) return restore_item(id, store, vault);
  const auto from_service = TRY(link.call<std::vector<QuarantineItem>>({"quarantine_list"}));
  // Only a file that the service doesn't list and the own vault has is restored here. An id that
  // neither side knows still goes to the service, whose answer then tells the person.
  const bool is_in_service = std::ranges::count(from_service, id, &QuarantineItem::id) > 0;
  if (!is_in_service && vault.has_file(id)) return restore_item(id, store, vault);
  TRY(link.call({"quarantine_restore", {{"id", id}}}));
  if (!vault.has_file(id)) return {};
  // The service has put the file back by now. A copy left here under the same id would show up in
  // the list again as soon as the service no longer names it. Failing to drop it is only logged,
  // because the restore itself has succeeded.
  const Result<> dropped = delete_item(id, store, vault);
  if (!dropped.ok()) {
    logging::warn("This app's copy of a quarantined file stays: {}", dropped.error().display());
  }
  return {};
}

Result<> delete_quarantine_item(db::Database& store, QuarantineVault& vault, ServiceLink& link,
                                const std::string& id) {
  // The service goes first: if it fails, the call ends here and the own copy and its entry stay
  // untouched.
  if (link.delegated()) TRY(link.call({"quarantine_delete", {{"id", id}}}));
  return delete_item(id, store, vault);
}

}  // namespace

Result<std::vector<QuarantineItem>> get_quarantine_items(db::Database& store, const QuarantineVault& vault,
                                                         ServiceLink& link) {
  if (!link.delegated()) return items(store, vault);
  // If either list can't be read the whole call fails, so nobody takes half a list for the full
  // one.
  auto from_service = TRY(link.call<std::vector<QuarantineItem>>({"quarantine_list"}));
  return beside_the_services(std::move(from_service), TRY(items(store, vault)), vault);
}

std::vector<QuarantineItem> beside_the_services(std::vector<QuarantineItem> from_service,
                                                std::vector<QuarantineItem> own,
                                                const QuarantineVault& vault) {
  std::unordered_set<std::string> known;
  for (const QuarantineItem& item : from_service) known.insert(item.id);
  for (QuarantineItem& item : own) {
    // The service's entry wins over an own one with the same id. With a and b from the service and
    // b, c and d of our own, where the vault has no file for d, the result is a, b and c.
    if (!known.contains(item.id) && vault.has_file(item.id)) from_service.push_back(std::move(item));
  }
  // Stable, so that of two items with the same time the service's stays ahead of ours.
  std::ranges::stable_sort(from_service, std::greater(), &QuarantineItem::quarantined_at);
  return from_service;
}

void add_quarantine_commands(shell::Commands& commands) {
  using Store = Shared<db::Database>;
  using Vault = Shared<QuarantineVault>;
  using Link = Shared<ServiceLink>;
  commands.add("get_quarantine_items", [](Store store, Vault vault, Link link) {
    return get_quarantine_items(*store, *vault, *link);
  });
  commands.add("quarantine_reported_threat", [](Shared<state::AppState> state, Store store, Vault vault,
                                                Link link, Arg<"threatId", std::string> id) {
    return quarantine_reported_threat(*state, *store, *vault, *link, id);
  });
  commands.add("restore_quarantine_item",
               [](Store store, Vault vault, Link link, Arg<"itemId", std::string> id) {
                 return restore_quarantine_item(*store, *vault, *link, id);
               });
  commands.add("delete_quarantine_item",
               [](Store store, Vault vault, Link link, Arg<"itemId", std::string> id) {
                 return delete_quarantine_item(*store, *vault, *link, id);
               });
}

}  // namespace quarantine

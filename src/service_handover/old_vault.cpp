/*
 * Clears the old vault once the move is finished and the wait is over. A file that is still here
 * is deleted only after the service confirms that it holds the item; otherwise it is kept for a
 * later call. A silent service ends the pass with a failure, and what was deleted before stays
 * deleted.
 */
#include "service_handover/old_vault.h"

#include <algorithm>
#include <fmt/format.h>

#include "protection_service/settings.h"
#include "quarantine/quarantine.h"
#include "service_handover/answers.h"

namespace service_handover {

namespace {

using protection_service::settings::has_moved_across;

constexpr std::string_view kSince = "service.old_copies_since";
constexpr auto kWait = std::chrono::days(14);

/// The first look begins the wait, and so does one after a clock that was ahead.
Result<bool> has_waited(db::Database& store, times::Time now) {
  const auto since = times::parse_rfc3339(store.setting_or(kSince, ""));
  // Noted on 1 March at noon, it gives false until 15 March at noon. A missing, unreadable or
  // future time starts the wait anew.
  if (since && *since <= now) return now - *since >= kWait;
  TRY(store.set_setting(kSince, times::rfc3339(now)));
  return false;
}

/// Without those that are on their way into the vault: their files are in neither place yet.
Result<std::vector<db::QuarantineItem>> settled_items(db::Database& store) {
  std::vector<db::QuarantineItem> items = TRY(store.get_quarantine_items());
  const std::vector<db::QuarantineItem> taking = TRY(store.quarantine_items_under_way("taking"));
  std::erase_if(items, [&](const auto& item) {
    return std::ranges::count(taking, item.id, &db::QuarantineItem::id) > 0;
  });
  return items;
}

}  // namespace

std::string Tidied::describe() const {
  return fmt::format("Tidied {{ removed: {}, kept: {}, vault_gone: {} }}", removed, kept, vault_gone);
}

Result<Tidied> tidy_old_vault(db::Database& store, quarantine::QuarantineVault& vault,
                              protection_service::Ipc& service, times::Time now) {
  Tidied tidied;
  // The move is checked first, so the wait can't begin before it has finished.
  if (!has_moved_across(store) || !TRY(has_waited(store, now))) return tidied;
  for (const db::QuarantineItem& item : TRY(settled_items(store))) {
    const bool is_here = TRY(vault.holds(item.id));
    // An item without a file here needs no question: its record goes, and it is not counted as
    // removed.
    if (is_here && !TRY(says_yes(service, {"quarantine_holds", {{"id", item.id}}}))) {
      ++tidied.kept;
      continue;
    }
    TRY(quarantine::delete_item(item.id, store, vault));
    if (is_here) ++tidied.removed;
  }
  if (tidied.kept == 0) tidied.vault_gone = vault.remove_if_empty();
  return tidied;
}

}  // namespace service_handover

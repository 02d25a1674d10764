#include <algorithm>

#include "quarantine/quarantine.h"

namespace quarantine {

Result<std::vector<db::QuarantineItem>> items(db::Database& store, const QuarantineVault& vault) {
  // The store may refuse for long to note how something ended, as on a full disk.
  std::vector<db::QuarantineItem> items = TRY(store.get_quarantine_items());
  for (const char* what : {"taking", "deleting"}) {
    for (const db::QuarantineItem& item : TRY(store.quarantine_items_under_way(what))) {
      if (!vault.has_file(item.id))
        std::erase_if(items, [&](const auto& other) { return other.id == item.id; });
    }
  }
  for (db::QuarantineItem& item : TRY(store.restored_quarantine_items())) {
    if (vault.has_file(item.id)) items.push_back(std::move(item));
  }
  std::ranges::stable_sort(items, std::greater(), &db::QuarantineItem::quarantined_at);
  return items;
}

}  // namespace quarantine

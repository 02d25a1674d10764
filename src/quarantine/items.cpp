/*
 * Starts from the store's list and corrects it by what the vault really holds, since the two can
 * disagree while a file is moved or deleted. Files on their way back are added as long as the
 * vault has them.
 */
#include <algorithm>

#include "quarantine/quarantine.h"
#include "quarantine/under_way.h"

namespace quarantine {

Result<std::vector<db::QuarantineItem>> items(db::Database& store, const QuarantineVault& vault) {
  // The store may refuse for long to note how something ended, as on a full disk.
  std::vector<db::QuarantineItem> items = TRY(store.get_quarantine_items());
  std::set<std::string> in_question = *deleted_but_listed.lock_anyway();
  for (const char* what : {"taking", "deleting"})
    for (const db::QuarantineItem& item : TRY(store.quarantine_items_under_way(what)))
      in_question.insert(item.id);
  const auto hanging = std::set(*in_hand_elsewhere.lock_anyway());
  // Being in question alone hides nothing: the item must also be in someone's hands or lack its
  // file. One that is not in question stays listed even without a file.
  std::erase_if(items, [&](const auto& item) {
    return in_question.contains(item.id) && (hanging.contains(item.id) || !vault.has_file(item.id));
  });
  for (db::QuarantineItem& item : TRY(store.restored_quarantine_items())) {
    if (vault.has_file(item.id)) items.push_back(std::move(item));
  }
  std::ranges::stable_sort(items, std::greater(), &db::QuarantineItem::quarantined_at);
  return items;
}

}  // namespace quarantine

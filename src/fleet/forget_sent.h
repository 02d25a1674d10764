#pragma once

#include <functional>
#include <unordered_set>

#include "db/database.h"

namespace fleet {

/// Takes out of a list what an acknowledged report carried. `id` tells an entry from the others.
template <class Entry, class Id = std::identity>
Result<> forget_sent(db::SettingsInHand& settings, std::string_view list, const std::vector<Entry>& sent,
                     Id id = {}) {
  if (sent.empty()) return {};
  std::unordered_set<std::string> ids;
  for (const Entry& entry : sent) ids.insert(std::invoke(id, entry));
  return settings.change_list<Entry>(list, [&](std::vector<Entry>& waiting) {
    std::erase_if(waiting, [&](const Entry& entry) { return ids.contains(std::invoke(id, entry)); });
  });
}

}  // namespace fleet

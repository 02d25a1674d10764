#pragma once

#include <cstddef>
#include <vector>

/// Leaves the last `most` items. Lists that grow at their end keep the newest so.
template <class T>
void keep_last(std::vector<T>& items, std::size_t most) {
  if (items.size() > most) items.erase(items.begin(), items.end() - static_cast<std::ptrdiff_t>(most));
}

/*
 * Empties the store under its lock, then destroys the values newest first.
 */
#include "shell/managed.h"

#include <utility>

namespace shell {

void Managed::clear() {
  std::vector<std::shared_ptr<void>> values;
  {
    // Released before the values go, since a destructor calling find() would otherwise block.
    const std::lock_guard lock(mutex_);
    values = std::exchange(in_order_, {});
    values_.clear();
  }
  while (!values.empty()) values.pop_back();
}

}  // namespace shell

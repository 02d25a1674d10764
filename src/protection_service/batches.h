#pragma once

#include <vector>

#include "base/record.h"

namespace protection_service {

/// Cuts rows, in their order, into lists that fit into one request each. A row that is too large by itself is
/// left out.
template <class Row>
std::vector<std::vector<Row>> batches(std::vector<Row> rows) {
  constexpr std::size_t kLargest = 49'151;  // bytes of JSON
  std::vector<std::vector<Row>> batches;
  std::size_t total = 0;
  for (Row& row : rows) {
    const std::size_t size = record::write(row).size();
    if (size > kLargest) continue;
    if (batches.empty() || total + size > kLargest) {
      batches.emplace_back();
      total = 0;
    }
    total += size + 1;
    batches.back().push_back(std::move(row));
  }
  return batches;
}

}  // namespace protection_service

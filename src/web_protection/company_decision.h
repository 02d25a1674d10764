#pragma once

#include <string>
#include <vector>

#include "base/record.h"

namespace web_protection {

/// What the company's console decided on web protection here. The protection service applies it.
struct CompanyDecision {
  bool on = false;
  /// The sites that the company allows.
  std::vector<std::string> allowed;

  static constexpr auto fields = record::fields(record::field("on", &CompanyDecision::on),
                                                record::or_default("allowed", &CompanyDecision::allowed));
};

}  // namespace web_protection

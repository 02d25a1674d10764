#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"

namespace password_vault {

/// How hard a password is to guess.
struct PasswordStrength {
  /// 0 to 100.
  uint32_t score = 0;
  std::string label;
  /// What would raise the score.
  std::vector<std::string> suggestions;

  static constexpr auto fields = record::fields(record::field("score", &PasswordStrength::score),
                                                record::field("label", &PasswordStrength::label),
                                                record::field("suggestions", &PasswordStrength::suggestions));
};

PasswordStrength check_password_strength(std::string_view password);

}  // namespace password_vault

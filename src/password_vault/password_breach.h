#pragma once

#include <stop_token>
#include <string>

#include "base/record.h"

namespace password_vault {

/// How often a password stands in the lists of leaked ones.
struct PasswordBreach {
  bool breached = false;
  uint64_t count = 0;

  static constexpr auto fields = record::fields(record::field("breached", &PasswordBreach::breached),
                                                record::field("count", &PasswordBreach::count));
};

/// Asks the range service, which learns the first five digits of the password's digest and nothing else: it
/// lists all that begin with them. Fails with the whole message for a person. Waits up to 30 seconds.
Result<PasswordBreach> check_password_breach(const std::string& password, std::stop_token stop);

}  // namespace password_vault

#pragma once

#include <cstdint>

namespace platform {

/// Whether what has this owner belongs to neither this person nor root: to an account that may want to harm
/// the person. The account's number, as files::Facts has it.
bool is_another_accounts(uint32_t owner);

}  // namespace platform

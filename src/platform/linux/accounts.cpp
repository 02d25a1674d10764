#include "platform/accounts.h"

#include <unistd.h>

namespace platform {

bool is_another_accounts(uint32_t owner) { return owner != 0 && owner != ::geteuid(); }

}  // namespace platform

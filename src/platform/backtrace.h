#pragma once

#include <string>

namespace platform {

/// The stack of this thread's last throw, one frame a line; the current stack where nothing was thrown yet. A
/// catch block alone can't tell it: by then the stack of the failure is gone.
std::string backtrace_of_last_throw();

}  // namespace platform

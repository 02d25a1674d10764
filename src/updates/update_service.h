#pragma once

#include <string>
#include <vector>

namespace update_service {

/// Whether the arguments start this process as the update service. This edition's has nothing to do: the
/// application updates itself, and the process ends at once.
bool run_if_asked(const std::vector<std::string>& arguments);

}  // namespace update_service

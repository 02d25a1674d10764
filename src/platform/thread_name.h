#pragma once

#include <string>
#include <string_view>

namespace platform {

/// Names the calling thread; systems may cut the name (here to 15 characters).
void name_this_thread(std::string_view name);
/// "unnamed" for a thread that was never named.
std::string thread_name();

}  // namespace platform

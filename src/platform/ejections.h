#pragma once

#include <filesystem>
#include <functional>
#include <stop_token>

namespace platform {

/// Somebody wants to take a drive away, most often with a file manager's button. That fails while anybody has
/// something open there, so whoever does is told here, and has a few thousandths of a second to close it.
/// Some file managers say nothing before they try: then only the next attempt succeeds.
///
/// Calls `tell` at each attempt to take away the drive that is mounted there. Listens on the calling thread
/// until `stop` is requested; nobody ever tells where no desktop's services are.
void listen_for_ejections(const std::filesystem::path& drive, const std::function<void()>& tell,
                          const std::stop_token& stop);

}  // namespace platform

#pragma once

#include <filesystem>
#include <functional>
#include <stop_token>

#include "base/clock.h"
#include "protection/monitors/file_checker.h"

namespace monitors {

/// Looks through a whole drive on the calling thread: quarantines and reports what is found there, and enters
/// the scan into the history. Ends soon when `stop` is requested or the drive is gone, and pauses while
/// somebody may be taking it away.
void scan_drive(const std::filesystem::path& drive, const std::function<bool()>& is_mounted,
                const scans::Services& with, const Clock& clock, const std::stop_token& stop);

}  // namespace monitors

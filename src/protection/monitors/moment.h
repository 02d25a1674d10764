#pragma once

#include <chrono>

namespace monitors {

/// The moments by which monitors pace themselves. Nobody can set this clock.
using Moment = std::chrono::steady_clock::time_point;

}  // namespace monitors

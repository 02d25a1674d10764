#pragma once

#include <mutex>

namespace quarantine {

/// Held by whoever decides what becomes of a file in quarantine, and by the start while it looks whether the
/// list is true.
inline std::mutex one_decision;

}  // namespace quarantine

#pragma once

#include <optional>

#include "watching/watch_report.h"

namespace watching {

/// What is said of everything that has no way to be removed.
inline constexpr const char* kNotFromHere = "Quelvane cannot remove this one from here.";

/// A watcher that is not safe and has a place is removed like a leftover there; its `removal` is not decided
/// yet. Nothing for any other.
std::optional<Leftover> as_leftover(const Watcher& watcher);

Removal removal_of(const Leftover& leftover);

}  // namespace watching

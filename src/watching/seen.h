#pragma once

#include <string>
#include <utility>
#include <vector>

#include "watching/watch_report.h"

/// What the page was last shown of the watchers that are not safe, so that none is removed that became
/// another thing meanwhile. Nothing is kept from run to run.
namespace watching::seen {

/// Of everything that a removal goes by: what a thing is called, where it is, and how it stands.
std::string fingerprint(const Watcher& watcher);

/// Takes the place of what was remembered before.
void remember(const std::vector<Watcher>& watchers);

/// Whether it is new, or another than it was shown.
bool changed(const Watcher& watcher);

/// The ids that are fit for removal stand second; first those whose watcher, of these, has changed.
std::pair<std::vector<std::string>, std::vector<std::string>> split(const std::vector<std::string>& ids,
                                                                    const std::vector<Watcher>& watchers);

}  // namespace watching::seen

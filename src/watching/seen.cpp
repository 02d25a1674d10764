/*
 * Keeps a removal from acting on something other than what was shown. remember() stores a
 * fingerprint for each watcher that is not safe; changed() and split() later compare the present
 * watchers with it. Both sides need watchers that complete() has been through, because the
 * fingerprint takes in the removal.
 */
#include "watching/seen.h"

#include <algorithm>
#include <unordered_map>

#include "base/hasher.h"
#include "base/locked.h"

namespace watching::seen {

namespace {

/// Fingerprints by the watchers' ids.
Locked<std::unordered_map<std::string, std::string>> all_seen;

}  // namespace

std::string fingerprint(const Watcher& watcher) {
  // As JSON, no text can pass for two.
  const Json parts = Json::Array{record::to_json(watcher.verdict), watcher.title, watcher.detail,
                                 record::to_json(watcher.path), record::to_json(watcher.removal)};
  return hasher::sha256_bytes(json::write(parts)).substr(0, 24);
}

void remember(const std::vector<Watcher>& watchers) {
  // Filled before the lock is taken, so that the hashing holds up no one and the old map is
  // replaced in one step.
  std::unordered_map<std::string, std::string> now;
  for (const Watcher& watcher : watchers) {
    if (watcher.verdict == Verdict::NotSafe) now[watcher.id] = fingerprint(watcher);
  }
  *all_seen.lock_anyway() = std::move(now);
}

bool changed(const Watcher& watcher) {
  const auto all = all_seen.lock_anyway();
  const auto seen = all->find(watcher.id);
  return seen == all->end() || seen->second != fingerprint(watcher);
}

std::pair<std::vector<std::string>, std::vector<std::string>> split(const std::vector<std::string>& ids,
                                                                    const std::vector<Watcher>& watchers) {
  std::pair<std::vector<std::string>, std::vector<std::string>> parts;
  for (const std::string& id : ids) {
    // An id without a watcher does not count as changed and lands in second; remove_watchers()
    // refuses it later.
    const bool is_changed = std::ranges::any_of(
        watchers, [&](const Watcher& watcher) { return watcher.id == id && changed(watcher); });
    (is_changed ? parts.first : parts.second).push_back(id);
  }
  return parts;
}

}  // namespace watching::seen

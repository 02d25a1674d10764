/*
 * Keeps one locked list of engines, built on first use; registered() copies it, so callers loop
 * without the lock.
 */
#include "engine/plugin.h"

#include "base/locked.h"

namespace engine::plugin {

namespace {

Locked<Engines>& engines() {
  static Locked<Engines> all;
  return all;
}

}  // namespace

void add(std::shared_ptr<const DetectionEngine> engine) {
  engines().lock_anyway()->push_back(std::move(engine));
}

Engines registered() { return *engines().lock_anyway(); }

}  // namespace engine::plugin

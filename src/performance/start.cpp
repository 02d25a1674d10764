/*
 * Places this folder's samplers, quick fixes and shortcuts in the app; the store must be there
 * already, since the shortcuts read it while being constructed.
 */
#include "performance/start.h"

#include "performance/quick_fixes.h"
#include "performance/shortcuts.h"
#include "performance/slowness.h"
#include "performance/system_health.h"

namespace performance {

Result<> start(shell::App& app) {
  app.place(std::make_shared<HealthSampler>());
  app.place(std::make_shared<LoadSampler>());
  app.place(std::make_shared<QuickFixes>());
  app.place(std::make_shared<QuickFixShortcuts>(app.find<db::Database>()));
  return {};
}

}  // namespace performance

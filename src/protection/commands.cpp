/*
 * Registers the shell commands that read and flip protection. Each handler gathers the engines
 * from the app anew, so a call made before all of them are in place ends in an error, not in half
 * an answer. The two switching commands go through Engines::switch_module and then build the
 * status from the same engines, so that the reply shows the state after the change.
 */
#include "protection/commands.h"

#include "base/logging.h"
#include "protection/coverage.h"
#include "protection/engines.h"
#include "protection/status.h"

namespace protection {

using types::ProtectionStatus;

void add_protection_commands(shell::Commands& commands) {
  commands.add("get_protection_status", [](shell::App& app) -> Result<ProtectionStatus> {
    const Engines engines = TRY(Engines::from_app(app));
    // Has to come before build_status, which reads the same link.
    engines.link->freshen();
    return build_status(engines);
  });
  commands.add("toggle_real_time_protection",
               [](shell::App& app, Arg<"enabled", bool> on) -> Result<ProtectionStatus> {
                 const Engines engines = TRY(Engines::from_app(app));
                 // A failed switch returns here with its error: nothing is logged and no status is
                 // built.
                 TRY(engines.switch_module(monitors::FileWatcher::kModule, on));
                 logging::info("Real-time protection set to {}", *on);
                 return build_status(engines);
               });
  commands.add("toggle_protection_module",
               [](shell::App& app, Arg<"moduleId", std::string> id,
                  Arg<"enabled", bool> on) -> Result<ProtectionStatus> {
                 const Engines engines = TRY(Engines::from_app(app));
                 // The id is passed on as the caller gave it; switch_module turns down one that no
                 // module has.
                 TRY(engines.switch_module(*id, on));
                 logging::info("Module {} set to {}", *id, *on);
                 return build_status(engines);
               });
  commands.add("get_module_coverage", [](shell::App& app) -> Result<std::vector<ModuleCoverage>> {
    return module_coverage(TRY(Engines::from_app(app)));
  });
  commands.add("get_watched_folders", [](shell::App& app) -> Result<std::vector<WatchedFolder>> {
    return watched_folders(TRY(Engines::from_app(app)));
  });
}

}  // namespace protection

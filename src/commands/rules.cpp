/*
 * Counts and reloads the YARA rules, in the protection service when work is delegated to it and
 * otherwise in this process.
 */
#include "commands/rules.h"

#include "engine/yara.h"
#include "protection_service/link.h"

namespace commands {

void add_rule_commands(shell::Commands& commands) {
  using protection_service::ServiceLink;
  commands.add("get_yara_rule_count",
               [](Service<engine::YaraEngine> yara, Service<ServiceLink> link) -> Result<uint64_t> {
                 if (link->delegated()) return link->call<uint64_t>({"rule_count"});
                 return yara->rule_count();
               });
  commands.add("reload_yara_rules",
               [](Service<engine::YaraEngine> yara, Service<ServiceLink> link) -> Result<uint64_t> {
                 if (link->delegated()) return link->call<uint64_t>({"reload_rules"});
                 // Reloading comes before counting, so the caller gets the number of rules after
                 // the reload, not before it.
                 yara->reload_rules();
                 return yara->rule_count();
               });
}

}  // namespace commands

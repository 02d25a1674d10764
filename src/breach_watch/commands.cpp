#include "breach_watch/commands.h"

#include "breach_watch/breaches.h"

namespace breaches {

void add_breach_commands(shell::Commands& commands) {
  commands.add("breach_watch_status", [](Service<api::ApiClient> client) { return breach_status(*client); });
  commands.add("breach_watch_check_now", [](Service<api::ApiClient> client) { return check_now(*client); });
}

}  // namespace breaches

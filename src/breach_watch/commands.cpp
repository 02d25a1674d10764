/*
 * Registers two commands that pass the shared client to the breach queries and return their
 * results, failures included, as they are.
 */
#include "breach_watch/commands.h"

#include "breach_watch/breaches.h"

namespace breach_watch {

void add_breach_commands(shell::Commands& commands) {
  commands.add("breach_watch_status",
               [](Shared<api::ApiClient> client) { return breaches::breach_status(*client); });
  commands.add("breach_watch_check_now",
               [](Shared<api::ApiClient> client) { return breaches::check_now(*client); });
}

}  // namespace breach_watch

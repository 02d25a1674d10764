/*
 * Adds the commands that check a website and open the sign-in address for one. Checks take turns
 * through one shared Turns, each holding its turn until its verdict is ready.
 */
#include "website_check/commands.h"

#include "base/turns.h"
#include "shell/app.h"
#include "website_check/check.h"
#include "website_check/connectivity.h"

namespace website_check {

namespace {

Result<Verdict> check_website(Turns& turns, const api::ApiClient& service, const std::string& address,
                              const std::stop_token& stop) {
  const Site site = TRY(read_site_address(address));
  // Taken after the address is read, so a bad address fails at once without waiting. The turn is
  // kept until check() has returned.
  const auto turn = turns.take(stop);
  if (turn == nullptr) return error::config("Quelvane is closing.");
  return check(site, service, stop);
}

Result<> open_for_website(shell::Desktop& desktop, Place place) {
  // Place::SignIn is the one place that can be opened here; any other gets the error.
  if (place != Place::SignIn) return error::config("These settings are on Windows only.");
  return error::or_tell("The browser did not open", desktop.open(sign_in_address()));
}

}  // namespace

void add_website_check_commands(shell::Commands& commands) {
  commands.add("check_website",
               [turns = std::make_shared<Turns>()](shell::App& app, Shared<api::ApiClient> service,
                                                   Arg<"address", std::string> address) {
                 return check_website(*turns, *service, address, app.tasks().stopping());
               });
  commands.add("open_for_website", [](shell::App& app, Arg<"place", Place> place) {
    return open_for_website(app.desktop(), place);
  });
}

}  // namespace website_check

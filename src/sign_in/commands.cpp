/*
 * Binds the account commands of the pages to the session, the service's client and the pending
 * sign-in. The handlers hold no state: they work on shared objects, so sign_in and sign_in_cancel
 * meet in the same PendingSignIn. The commands at the end go to the client alone and leave Session
 * out.
 */
#include "sign_in/commands.h"

#include "sign_in/account.h"
#include "sign_in/browser_sign_in.h"

namespace sign_in {

void add_account_commands(shell::Commands& commands) {
  using api::ApiClient;
  using sign_in::PendingSignIn;
  using sign_in::Session;

  commands.add("sign_in", [](shell::App& app, Shared<ApiClient> client, Shared<Session> session,
                             Shared<PendingSignIn> pending) {
    return sign_in::sign_in(app, client.value, *session, *pending);
  });
  commands.add_immediate("sign_in_cancel", [](Shared<PendingSignIn> pending) { pending->cancel(); });
  // More than a question: resume() also hands the stored token to a client that has none.
  commands.add("auth_check", [](Shared<Session> session) { return session->resume(); });
  commands.add("auth_logout", [](Shared<Session> session) { return session->end(); });
  commands.add("get_user_profile", [](Shared<Session> session) { return session->profile(); });
  commands.add("account_two_factor_status",
               [](Shared<ApiClient> client, Shared<Session> session) -> std::optional<bool> {
                 const std::optional<std::string> token = session->token();
                 // Without a token the service isn't asked, and the page gets nothing rather than
                 // false.
                 return token ? sign_in::two_factor_enabled(*client, *token) : std::nullopt;
               });
  commands.add("open_account_page", [](shell::App& app) { return sign_in::open_account_page(app); });

  // No page calls these. They sign in until the program ends.
  commands.add("api_login",
               [](Shared<ApiClient> client, Arg<"email", std::string> email,
                  Arg<"password", std::string> password) -> Result<std::string> {
                 return TRY(sign_in::login(*client, *email, *password)).user.name;
               });
  // The stored sign-in stays, so the next auth_check can give its token back to the client.
  commands.add("api_logout", [](Shared<ApiClient> client) { client->clear_token(); });
  commands.add("api_is_authenticated", [](Shared<ApiClient> client) { return client->is_authenticated(); });
}

}  // namespace sign_in

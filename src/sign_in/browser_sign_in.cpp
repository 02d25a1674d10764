/*
 * Runs a sign-in through the person's browser and makes its result the current session. A listener
 * on this computer waits while the console, told its port and a random state, sends the browser
 * back with a token. The session is touched only after that, so giving up or running out of time
 * leaves it alone. Tokens that are not kept are ended in the background, and neither that nor the
 * login log can fail the sign-in.
 */
#include "sign_in/browser_sign_in.h"

#include "api/plain.h"
#include "base/ids.h"
#include "build_settings.h"
#include "sign_in/avatar.h"
#include "sign_in/callback_listener.h"
#include "sign_in/end_session.h"
#include "sign_in/login_log.h"

namespace sign_in {

namespace {

using api::ApiClient;

// The listener's message for a timeout says 5 minutes in its text, so the two change together.
constexpr std::chrono::minutes kLongestInBrowser{5};

/// The web console. Whoever names it gets people's sign-ins, so a release has it built in. Fails in a build
/// that has none.
Result<std::string> console_url() {
  std::string url = kConsoleUrl;
  // Only a development build reads the variable.
  if (kForDevelopment) url = api::http::configured_address("QUELVANE_CONSOLE_URL", kConsoleUrl);
  if (api::http::is_made_up(url)) return api::plain::no_service();
  return url;
}

Result<> open_in_browser(shell::App& app, const std::string& address) {
  return error::or_tell("Failed to open browser", app.desktop().open(address));
}

/// Opens the console and waits until it sends the browser back.
Result<OAuthCallbackData> ask_browser(shell::App& app, const std::string& console, std::stop_token cancel) {
  // Opened before the browser, since the address needs its port and a quick answer must find it
  // listening.
  const CallbackListener listener = TRY(CallbackListener::open());
  // New for each sign-in; wait() refuses a callback that brings another state.
  const std::string state = ids::uuid();
  TRY(open_in_browser(app,
                      console + "/desktop/auth?port=" + std::to_string(listener.port()) + "&state=" + state));
  return listener.wait(state, std::move(cancel), kLongestInBrowser);
}

/// Nobody waits for this. At the program's end it may be left out.
void end_in_background(shell::App& app, const std::shared_ptr<ApiClient>& client, const std::string& token) {
  // The task holds the client and a copy of the token itself, as it may outlast the caller.
  app.tasks().run([client, token] { sign_in::end_session_quietly(*client, token); }).ignore();
}

}  // namespace

Result<UserProfile> sign_in(shell::App& app, const std::shared_ptr<ApiClient>& client, Session& session,
                            PendingSignIn& pending) {
  std::stop_source cancel;
  // Copies of a stop source share one state, so cancelling the pending sign-in, or replacing it by
  // a newer one, stops this wait too.
  pending.replace(cancel);
  // If the program is stopping already, this calls back at once and the wait ends without delay.
  const std::stop_callback at_the_end(app.tasks().stopping(), [&] { cancel.request_stop(); });
  const OAuthCallbackData back = TRY(ask_browser(app, TRY(console_url()), cancel.get_token()));
  // Read after the browser's part, which may take minutes, so that replace() is given what the
  // session holds by then.
  const auto found = session.find();
  // A picture that can't be had becomes an empty text and doesn't fail the sign-in.
  UserProfile profile{.user_id = back.user_id,
                      .name = back.name,
                      .email = back.email,
                      .avatar = sign_in::avatar_data_url(client->http(), back.avatar).value_or(""),
                      .provider = back.provider};
  const auto before = found.ok() ? session.replace(*found, back.token, profile) : found.error();
  if (!before.ok()) {
    // The service has issued this token but the session didn't take it, so it is ended.
    end_in_background(app, client, back.token);
    return before.error();
  }
  profile.ends_with_program = session.ends_with_program();
  session.signed_in().raise();
  const std::string earlier = before->value_or("");
  // When the browser brought the same token again, ending the earlier one would end the session
  // that was just stored.
  if (!earlier.empty() && earlier != back.token) end_in_background(app, client, earlier);

  app.desktop().request(shell::WindowRequest::Unminimize);
  app.desktop().request(shell::WindowRequest::Focus);
  app.tasks().run([client] { send_login_log(*client); }).ignore();
  return profile;
}

Result<> open_account_page(shell::App& app) { return open_in_browser(app, TRY(console_url()) + "/account"); }

}  // namespace sign_in

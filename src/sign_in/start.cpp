/*
 * Needs the client and the store placed in the app beforehand; resumes the stored sign-in before
 * placing the session for others.
 */
#include "sign_in/start.h"

#include "sign_in/browser_sign_in.h"

namespace sign_in {

Result<> recall_sign_in(shell::App& app) {
  auto session = std::make_shared<Session>(app.find<api::ApiClient>(), app.find<db::Database>());
  session->resume();
  app.place(std::move(session));
  app.place(std::make_shared<PendingSignIn>());
  return {};
}

}  // namespace sign_in

#pragma once

#include <stop_token>

#include "shell/app.h"
#include "sign_in/session.h"

namespace sign_in {

/// The sign-in that waits for its browser: one at most, since a newer one ends it.
class PendingSignIn {
 public:
  void replace(std::stop_source newer) { swap(std::move(newer)); }
  /// Does nothing when none waits.
  void cancel() { swap(std::stop_source(std::nostopstate)); }

 private:
  void swap(std::stop_source next) {
    std::swap(next, *waiting_.lock_anyway());
    next.request_stop();
  }

  Locked<std::stop_source> waiting_{std::stop_source(std::nostopstate)};
};

/// Signs a person in through the web console in their own browser, which they have 5 minutes for, and brings
/// the window to the front. Fails with the whole message for a person, and then everything is as before.
Result<UserProfile> sign_in(shell::App& app, const std::shared_ptr<api::ApiClient>& client, Session& session,
                            PendingSignIn& pending);

/// Where people manage their account, in their browser.
Result<> open_account_page(shell::App& app);

}  // namespace sign_in

#pragma once

#include <memory>
#include <mutex>

#include "api/client.h"
#include "db/database.h"

namespace sign_in {

/// The signed-in person, as the pages see them.
struct UserProfile {
  std::string user_id;
  std::string name;
  std::string email;
  /// Their picture as a "data:" address, or empty.
  std::string avatar;
  std::string provider;
  /// The keychain could not keep the sign-in.
  bool ends_with_program = false;

  static constexpr auto fields = record::fields(
      record::field("user_id", &UserProfile::user_id), record::field("name", &UserProfile::name),
      record::field("email", &UserProfile::email), record::field("avatar", &UserProfile::avatar),
      record::field("provider", &UserProfile::provider),
      record::field("ends_with_program", &UserProfile::ends_with_program));
};

/// Who is signed in. It lasts from run to run in the store, with its token sealed, and the service's client
/// sends that token meanwhile. Where the keychain refuses, it can be opened in this run alone. Both change
/// together. Calls may wait for the keychain or the service, so never on the main thread.
class Session {
 public:
  Session(std::shared_ptr<api::ApiClient> client, std::shared_ptr<db::Database> store)
      : client_(std::move(client)), store_(std::move(store)) {}

  /// The stored token; nothing when nobody is signed in or it can't be read.
  std::optional<std::string> token();
  /// Whether somebody is signed in. Then the client has a token from now on.
  bool resume();
  /// Nothing when nobody is signed in. A picture that is still an address is fetched, which may take seconds.
  std::optional<UserProfile> profile();

  /// The keychain refused when somebody signed in.
  bool ends_with_program() const;
  /// What stands in the store now. replace() wants it, so that a slow sign-in never undoes what somebody did
  /// in the meantime.
  struct Found {
    std::optional<std::string> sealed_token;
  };
  Result<Found> find();
  /// Stores another sign-in, whole or not at all, and then gives its token to the client. Returns the token
  /// of the sign-in before. Fails with the whole message for a person, also when the store has changed
  /// since `found`.
  Result<std::optional<std::string>> replace(const Found& found, const std::string& token,
                                             const UserProfile& profile);

  /// Raised after every sign-in through the browser. The check-in listens.
  WakeUp& signed_in() { return signed_in_; }

  /// Forgets the sign-in, and then ends it on the service. When it can't be forgotten it stays as it is, and
  /// that is an error.
  Result<> end();

 private:
  std::optional<std::string> read_token();

  std::shared_ptr<api::ApiClient> client_;
  std::shared_ptr<db::Database> store_;
  /// Held while store and client change, never while the service is asked.
  std::mutex changing_;
  WakeUp signed_in_;
};

}  // namespace sign_in

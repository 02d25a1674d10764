/*
 * Answers the commands that show, set, remove and reset the uninstall password. The lock itself is
 * kept by the protection service, and each change is a request over the ServiceLink. Setting and
 * removing first ask for the lock in force, because its salt is needed to turn the typed password
 * into a proof. The password itself is not put into a request: only a new lock's salt and hash, or
 * a proof, are.
 */
#include "uninstall_lock/commands.h"

#include <fmt/format.h>

#include "base/text.h"
#include "db/database.h"
#include "protection_service/link.h"
#include "sign_in/browser_sign_in.h"
#include "uninstall_lock/lock.h"

namespace uninstall_lock {

namespace {

using protection_service::ServiceLink;

constexpr std::string_view kNoService =
    "The uninstall password needs Quelvane's background service, which is not running.";
constexpr std::size_t kShortest = 8;
constexpr std::size_t kLongest = 128;

// What the status command answers. The defaults, all false, are the whole answer when there is no
// service.
struct UninstallLockState {
  /// Whether the service is there to keep a lock.
  bool available = false;
  bool on = false;
  bool managed = false;

  static constexpr auto fields = record::fields(record::field("available", &UninstallLockState::available),
                                                record::field("on", &UninstallLockState::on),
                                                record::field("managed", &UninstallLockState::managed));
};

// Both limits are themselves allowed: 8 and 128 characters pass, 7 and 129 don't. The count is of
// characters, not of bytes, so a password with accents isn't judged longer than it looks.
Result<> check_new_password(std::string_view password) {
  const std::size_t length = text::count_characters(password);
  if (length < kShortest) return error::config(fmt::format("Please use at least {} characters.", kShortest));
  if (length > kLongest) return error::config(fmt::format("Please use at most {} characters.", kLongest));
  return {};
}

Result<LockStatus> lock_in_force(ServiceLink& link) {
  return link.call<LockStatus>({"uninstall_lock_status"});
}

/// That the person knows the password of the lock in force.
Result<std::string> proof_of_current(const std::string& salt, const std::optional<std::string>& current) {
  // A missing password and an empty one are treated alike, and neither costs a slow hash.
  if (current.value_or("").empty()) return error::config("Please enter the current password.");
  return proof_of(*current, salt);
}

Result<UninstallLockState> status(ServiceLink& link) {
  // Having no service is an answer here, not an error, unlike in the functions that change
  // something, which fail with kNoService.
  if (!link.delegated()) return UninstallLockState();
  const LockStatus lock = TRY(lock_in_force(link));
  return UninstallLockState{.available = true, .on = lock.on, .managed = lock.managed};
}

// Serves for the first password and for a change. What can be checked without the service comes
// first, so a password that is too short or a missing account ends it before any request is made.
Result<> set(ServiceLink& link, db::Database& store, const std::optional<std::string>& current,
             const std::string& password) {
  TRY(link.require(kNoService));
  TRY(check_new_password(password));
  const std::string account = TRY(store.get_setting("user_id")).value_or("");
  if (account.empty()) return error::config("Please sign in first.");
  const LockStatus in_force = TRY(lock_in_force(link));
  std::optional<std::string> proof;
  // A proof is made only when a lock is on and has a salt. Otherwise `current` isn't looked at and
  // the request carries an empty proof. A wrong password isn't noticed here, since the proof is
  // passed on without being compared.
  if (in_force.on && in_force.salt) proof = TRY(proof_of_current(*in_force.salt, current));
  // Comes after the proof because it hashes too: a missing current password ends the call before
  // that work is done.
  const Lock lock = TRY(Lock::make(password, account));
  return link.call(
      {"uninstall_lock_set", {{"lock", record::to_json(lock)}, {"proof", record::to_json(proof)}}});
}

Result<> remove(ServiceLink& link, const std::string& current) {
  TRY(link.require(kNoService));
  const LockStatus in_force = TRY(lock_in_force(link));
  // A lock that is already off counts as removed, whatever password was given.
  if (!in_force.on) return {};
  // Nobody can prove anything without it, so "Forgot it?" is the way out.
  if (!in_force.salt) return error::config("The saved password is damaged.");
  const std::string proof = TRY(proof_of_current(*in_force.salt, current));
  return link.call({"uninstall_lock_remove", {{"proof", proof}}});
}

/// Whoever signs in to the lock's account again needs no password. The service checks that it is that
/// account.
Result<> forgot(shell::App& app, ServiceLink& link, const std::shared_ptr<api::ApiClient>& client,
                sign_in::Session& session, sign_in::PendingSignIn& pending) {
  // Asked before the sign-in, so that nobody goes through it only to learn that no service is
  // running.
  TRY(link.require(kNoService));
  TRY(sign_in::sign_in(app, client, session, pending));
  // Read only after sign_in has succeeded, so that the token sent is the one the client holds
  // after it.
  const std::string token = client->get_token().value_or("");
  if (token.empty()) return error::config("Please sign in first.");
  return link.call({"uninstall_lock_reset", {{"token", token}}});
}

}  // namespace

void add_uninstall_lock_commands(shell::Commands& commands) {
  using Link = Shared<ServiceLink>;
  commands.add("uninstall_lock_status", [](Link link) { return status(*link); });
  commands.add("uninstall_lock_set",
               [](Link link, Shared<db::Database> store, Arg<"current", std::optional<std::string>> current,
                  Arg<"new", std::string> password) { return set(*link, *store, *current, *password); });
  commands.add("uninstall_lock_remove",
               [](Link link, Arg<"current", std::string> current) { return remove(*link, *current); });
  commands.add("uninstall_lock_forgot",
               [](shell::App& app, Link link, Shared<api::ApiClient> client, Shared<sign_in::Session> session,
                  Shared<sign_in::PendingSignIn> pending) {
                 // The client goes on as the shared pointer itself, because forgot takes it that
                 // way for sign_in. The others are needed only as references.
                 return forgot(app, *link, client.value, *session, *pending);
               });
}

}  // namespace uninstall_lock

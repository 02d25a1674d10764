#pragma once

#include <chrono>
#include <cstdint>
#include <stop_token>
#include <string>

#include "base/files.h"
#include "platform/connection_owners.h"

namespace sign_in {

/// What the browser brings back. Only the token is certain to be there.
struct OAuthCallbackData {
  std::string token;
  std::string name;
  std::string email;
  /// Where the person's picture is.
  std::string avatar;
  std::string user_id;
  std::string provider;
};

/// The address on this computer to which the web console sends the browser after a sign-in. Every program on
/// this computer can reach it, so `state` is its password. Other accounts may know that, too: all they get
/// is "404 Not Found".
class CallbackListener {
 public:
  /// At a free port of 127.0.0.1; closed with this object, and no other account's from then on.
  static Result<CallbackListener> open();

  uint16_t port() const { return port_; }

  /// Answers requests, many at once, until the browser comes back, `stop` is requested or `longest` has
  /// passed. Fails with the whole message for a person.
  Result<OAuthCallbackData> wait(const std::string& state, std::stop_token stop,
                                 std::chrono::seconds longest) const;

 private:
  CallbackListener(OpenFile socket, platform::ConnectionOwners owners, uint16_t port)
      : socket_(std::move(socket)), owners_(std::move(owners)), port_(port) {}

  OpenFile socket_;
  platform::ConnectionOwners owners_;
  uint16_t port_;
};

}  // namespace sign_in

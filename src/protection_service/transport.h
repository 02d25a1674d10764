#pragma once

#include "base/result.h"
#include "protection_service/protocol.h"

namespace protection_service {

/// The way to the service. Calls wait for it, so never on the main thread; a failure means that no service
/// answered.
class Ipc {
 public:
  virtual ~Ipc() = default;
  virtual Result<Reply> ask(const Request& request) = 0;
  /// For a request that was answered NeedsAdmin: lets an administrator approve it.
  virtual Result<> approve_as_admin(const Request& request) = 0;
};

/// This edition has no protection service: every call fails at once.
class NoService : public Ipc {
 public:
  Result<Reply> ask(const Request&) override { return none(); }
  Result<> approve_as_admin(const Request&) override { return none(); }

 private:
  static AppError none() { return error::config("no protection service on this system yet"); }
};

/// Asks; when the service wants an administrator's approval, gets it and asks once more. `approval_failed`
/// tells a failed approval from a service that did not answer.
struct Exchange {
  Result<Reply> reply;
  bool approval_failed = false;
};
Exchange ask_with_approval(Ipc& ipc, const Request& request);

}  // namespace protection_service

#pragma once

#include "base/files.h"

namespace platform {

/// Whose program is at the other end of a TCP connection within this computer, over IPv4. The system tells,
/// never the other side.
class ConnectionOwners {
 public:
  /// For connections that come to this listening socket. Fails where the system tells no owners at all.
  static Result<ConnectionOwners> open(const OpenFile& listening);

  /// Whether a program of this person or of root holds the other end at this moment. No as well when nobody
  /// can tell, such as once the other end is closed: the person can try again, but what another account says
  /// in the person's name stays said.
  bool is_persons_or_roots(const OpenFile& connection) const;

 private:
  explicit ConnectionOwners(OpenFile questions) : questions_(std::move(questions)) {}

  OpenFile questions_;
};

}  // namespace platform

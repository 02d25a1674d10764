#pragma once

#include "base/files.h"

namespace platform {

/// Whose program is at the other end of a TCP connection within this computer, over IPv4. The system tells,
/// never the other side.
class ConnectionOwners {
 public:
  /// For connections that come to this listening socket. Fails where the system tells no owners at all.
  static Result<ConnectionOwners> open(const OpenFile& listening);

  /// Whether a program of this person holds the other end at this moment. No for those of root, too: some,
  /// such as a printing service, call whatever address any account gives them. No as well when nobody can
  /// tell, such as once the other end is closed: the person can try again, but what another account says in
  /// the person's name stays said.
  bool is_persons(const OpenFile& connection) const;

 private:
  explicit ConnectionOwners(OpenFile questions) : questions_(std::move(questions)) {}

  OpenFile questions_;
};

}  // namespace platform

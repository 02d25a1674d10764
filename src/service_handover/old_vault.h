#pragma once

#include "base/times.h"
#include "db/database.h"
#include "protection_service/transport.h"
#include "quarantine/vault.h"

namespace service_handover {

struct Tidied {
  /// Files that are deleted here, as the service holds them.
  uint64_t removed = 0;
  uint64_t kept = 0;
  bool vault_gone = false;

  std::string describe() const;
  bool did_something() const { return removed != 0 || kept != 0 || vault_gone; }
};

/// Deletes our copies of quarantined files two weeks after the service took them. What it does not hold
/// stays, and so does everything that can't be looked at now. Fails when the service does not answer.
Result<Tidied> tidy_old_vault(db::Database& store, quarantine::QuarantineVault& vault,
                              protection_service::Ipc& service, times::Time now);

}  // namespace service_handover

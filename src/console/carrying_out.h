#pragma once

#include <functional>

#include "base/clock.h"
#include "console/effort.h"
#include "console/orders.h"
#include "fleet/membership.h"
#include "network_cutoff/network_cutoff.h"
#include "quarantine/vault.h"
#include "state/app_state.h"

namespace console {

/// What orders are carried out with.
struct Hands {
  state::AppState& state;
  db::Database& store;
  quarantine::QuarantineVault& vault;
  /// Like scans::launch_scan.
  std::function<Result<>(const std::string& type, const std::optional<std::vector<std::string>>& paths)>
      launch_scan;
  /// Has this computer's set-up and its parts checked anew when somebody asks next.
  std::function<void()> forget_checks;
  const Clock& clock;
  Effort& effort;
  /// Belongs to the protection service's process; the application has none.
  network_cutoff::NetworkCutoff* cutoff = nullptr;
};

/// Carries out one answer's orders, one after another, and keeps the result of each. This may take hours: a
/// thread of its own. It ends early, and without a result for the order in hand, when the program ends. What
/// the end of the membership leaves undone is answered so. Several may run at once.
void carry_out(const std::vector<ConsoleAction>& orders, const fleet::Membership& membership,
               const Hands& hands, const std::stop_token& stop);

}  // namespace console

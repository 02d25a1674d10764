#pragma once

#include <map>

#include "api/pins.h"
#include "network_cutoff/order.h"

namespace network_cutoff {

/// What stays open for the protection service alone.
struct Allowed {
  /// The console's. One may stand there twice.
  std::vector<IpAddress> addresses;
  std::optional<SocketAddress> proxy;
};

/// A cut-off as it is saved. The network is cut as long as this is there.
struct State {
  Order order;
  std::string since;
  /// Each of the console's names with the addresses that it had just before.
  std::map<std::string, std::vector<std::string>> console;
  /// This computer's proxy: its host as configured, and its address with the port.
  std::optional<std::pair<std::string, std::string>> proxy;
  /// When a name was last found.
  std::optional<std::string> resolved_at;
  /// Of the filters in place; none until they are known.
  std::vector<std::string> keys;

  Allowed allowed() const;
  /// For who speaks to the console meanwhile.
  api::Pins pins() const;

  static constexpr auto fields = record::fields(
      record::field("order", &State::order), record::field("since", &State::since),
      record::field("console", &State::console), record::field("proxy", &State::proxy),
      record::field("resolved_at", &State::resolved_at), record::or_default("keys", &State::keys));
};

}  // namespace network_cutoff

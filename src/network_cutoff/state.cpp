/*
 * Reads the saved texts back into addresses, once as what the filter's rules let through and once
 * as pins for who speaks to the console. A text that is no address is left out and fails nothing.
 */
#include "network_cutoff/state.h"

namespace network_cutoff {

namespace {

std::vector<IpAddress> read_addresses(const std::vector<std::string>& texts) {
  std::vector<IpAddress> addresses;
  for (const std::string& text : texts) {
    if (const auto address = IpAddress::parse(text)) addresses.push_back(*address);
  }
  return addresses;
}

}  // namespace

Allowed State::allowed() const {
  Allowed allowed;
  for (const auto& [name, texts] : console) {
    const std::vector<IpAddress> addresses = read_addresses(texts);
    allowed.addresses.insert(allowed.addresses.end(), addresses.begin(), addresses.end());
  }
  if (proxy) allowed.proxy = SocketAddress::parse(proxy->second);
  return allowed;
}

api::Pins State::pins() const {
  api::Pins pins;
  for (const auto& [name, texts] : console) {
    // A name without one readable address gets no pin, rather than an empty one.
    if (std::vector<IpAddress> addresses = read_addresses(texts); !addresses.empty()) pins[name] = addresses;
  }
  const auto at = proxy ? SocketAddress::parse(proxy->second) : std::nullopt;
  // A proxy configured by its address needs no looking up, so only a name is pinned.
  if (at && !IpAddress::parse(proxy->first)) pins[proxy->first] = {at->address};
  return pins;
}

}  // namespace network_cutoff

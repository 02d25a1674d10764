/*
 * Builds the list of rules for a computer that is cut off. Each layer gets its permits first and
 * then one block without conditions. How much is permitted depends on the layer's number:
 * forwarding layers get the block alone, layers 2 and 3 also what a network needs to work, and the
 * others the way to the console as well.
 */
#include "network_cutoff/rules.h"

#include <set>

namespace network_cutoff {

namespace {

using namespace platform;

constexpr uint8_t kTcp = 6;
constexpr uint8_t kUdp = 17;
constexpr uint8_t kIcmpV6 = 58;

class Layer {
 public:
  // Appends to the caller's list, which must outlive the layer.
  Layer(uint8_t number, std::vector<Rule>& rules) : number_(number), rules_(rules) {}

  void permit(const char* name, std::vector<Condition> conditions) {
    rules_.push_back({name, number_, std::move(conditions), true, 15});
  }

  void permit_service(const char* name, std::vector<Condition> conditions) {
    // Only where a program begins to speak does the system know which one it is.
    if (number_ <= 1) conditions.push_back(OwnProgram());
    permit(name, std::move(conditions));
  }

  void permit_what_every_network_needs() {
    permit("loopback", {Loopback()});
    // Without it the computer could not renew its address and would lose the way to the console
    // too.
    permit("DHCP", {Protocol{kUdp}, LocalPort{is_v6() ? uint16_t{546} : uint16_t{68}},
                    RemotePort{is_v6() ? uint16_t{547} : uint16_t{67}}});
    if (!is_v6()) return;
    // The kinds are ICMPv6 message types, which the condition takes in the local port's place.
    for (const uint16_t kind : {133, 134, 135, 136, 137}) {
      permit("IPv6 neighbour discovery", {Protocol{kIcmpV6}, LocalPort{kind}});
    }
  }

  void permit_way_to_console(const Allowed& allowed) {
    // TCP as well as UDP, since long answers come over TCP.
    for (const uint8_t protocol : {kUdp, kTcp}) {
      permit_service("DNS for Quelvane's service", {Protocol{protocol}, RemotePort{53}});
    }
    // Through a set, because two of the console's names may share an address and would give the
    // same rule twice.
    for (const IpAddress& address : std::set(allowed.addresses.begin(), allowed.addresses.end())) {
      // True when the families differ: an IPv4 address in layer 1 gives true on both sides, an
      // IPv6 address in layer 0 false on both.
      if (address.is_v4() == is_v6()) continue;
      permit_service("the console, for Quelvane's service",
                     {Protocol{kTcp}, RemoteAddress{address}, RemotePort{443}});
    }
    if (allowed.proxy && allowed.proxy->address.is_v4() != is_v6()) {
      permit_service(
          "this computer's proxy, for Quelvane's service",
          {Protocol{kTcp}, RemoteAddress{allowed.proxy->address}, RemotePort{allowed.proxy->port}});
    }
  }

  void block_everything_else() { rules_.push_back({"block everything else", number_, {}, false, 0}); }

 private:
  // Even layers are IPv4, odd ones IPv6.
  bool is_v6() const { return number_ % 2 == 1; }

  uint8_t number_;
  std::vector<Rule>& rules_;
};

}  // namespace

std::vector<Rule> rules(const Allowed& allowed) {
  std::vector<Rule> rules;
  for (uint8_t number = 0; number < kLayers; ++number) {
    Layer layer(number, rules);
    const bool is_forwarding = number >= 8;
    const bool is_for_strangers = number == 2 || number == 3;  // who call without being asked
    if (!is_forwarding) layer.permit_what_every_network_needs();
    if (!is_forwarding && !is_for_strangers) layer.permit_way_to_console(allowed);
    layer.block_everything_else();
  }
  return rules;
}

}  // namespace network_cutoff

#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "base/ip_address.h"
#include "base/result.h"

namespace platform {

struct Loopback {};
/// 6 TCP, 17 UDP, 58 ICMPv6.
struct Protocol {
  uint8_t number = 0;
};
/// For ICMPv6 the kind of message.
struct LocalPort {
  uint16_t number = 0;
};
struct RemotePort {
  uint16_t number = 0;
};
struct RemoteAddress {
  IpAddress address;
};
struct OwnProgram {};
using Condition = std::variant<Loopback, Protocol, LocalPort, RemotePort, RemoteAddress, OwnProgram>;

/// What happens to packets that meet every condition. The rule of the higher weight wins.
struct Rule {
  std::string name;
  /// The point where it looks at packets; even ones see IPv4, odd ones IPv6. What leaves passes 0 (1) and 4
  /// (5); what arrives passes 2 (3), unless a program was let ask for it, and 6 (7); what is handed on for
  /// others passes 8 (9).
  uint8_t layer = 0;
  std::vector<Condition> conditions;
  bool permit = false;
  uint8_t weight = 0;
};
constexpr uint8_t kLayers = 10;

/// Blocks packets for the whole computer, whatever its firewall lets through. Calls wait for the system, some
/// seconds at most; a failure carries the system's own text.
class PacketFilter {
 public:
  virtual ~PacketFilter() = default;
  /// What tells the filters in place from others: somebody who removes or changes one changes the keys.
  virtual Result<std::vector<std::string>> installed_keys() = 0;
  /// Puts the rules in the place of those of before, all at once, and gives their keys. `own_program` is whom
  /// OwnProgram means: here the number of the account that the program alone runs under.
  virtual Result<std::vector<std::string>> install(const std::vector<Rule>& rules,
                                                   const std::string& own_program) = 0;
  /// That there are none is no failure.
  virtual Result<> remove_all() = 0;
};

/// Needs the administrator's rights.
std::unique_ptr<PacketFilter> system_packet_filter();

}  // namespace platform

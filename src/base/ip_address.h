#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <optional>
#include <string>

/// An IPv4 or IPv6 address. IPv4 comes first in order, then the bytes decide.
class IpAddress {
 public:
  /// Nothing for any text that is no address, such as a host's name or an address with a port.
  static std::optional<IpAddress> parse(const std::string& text);

  bool is_v6() const { return is_v6_; }
  /// "192.0.2.1" or "2001:db8::1".
  std::string text() const;

  friend auto operator<=>(const IpAddress&, const IpAddress&) = default;

 private:
  bool is_v6_ = false;
  std::array<uint8_t, 16> bytes_{};  // of IPv4 the first four
};

struct SocketAddress {
  IpAddress address;
  uint16_t port = 0;

  /// Reads what text() writes.
  static std::optional<SocketAddress> parse(const std::string& text);
  /// "192.0.2.1:443" or "[2001:db8::1]:443".
  std::string text() const;
  friend bool operator==(const SocketAddress&, const SocketAddress&) = default;
};

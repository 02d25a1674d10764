#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct sockaddr;

/// An IPv4 or IPv6 address, without a port.
class IpAddress {
 public:
  /// Reads "203.0.113.10" or "2001:db8::1"; nothing for any other text.
  static std::optional<IpAddress> parse(std::string_view text);
  /// As the system gives it; nothing for a socket of another kind.
  static std::optional<IpAddress> from(const sockaddr& address);

  std::string text() const;
  bool is_v4() const { return is_v4_; }
  /// In network order: 4 bytes or 16.
  std::string_view bytes() const;

  /// Whether it belongs to a network of somebody's own, or to this computer.
  bool is_private() const;
  /// Where no other computer is: this computer itself, or nowhere. Blockers lead names there.
  bool is_dead_end() const;

  auto operator<=>(const IpAddress&) const = default;

 private:
  bool is_v4_ = true;
  std::array<uint8_t, 16> bytes_{};
};

struct SocketAddress {
  IpAddress address;
  uint16_t port = 0;

  /// Reads what text() writes.
  static std::optional<SocketAddress> parse(const std::string& text);
  /// "192.0.2.1:443" or "[2001:db8::1]:443".
  std::string text() const;
};

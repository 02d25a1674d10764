/*
 * Reads, writes and sorts IP addresses, leaving their text form to the system. Both families share
 * one array in network order: IPv4 fills the first 4 bytes and leaves the other 12 zero. The
 * default comparison covers the whole array, so whatever builds an address must keep those zero,
 * or equal addresses would differ. SocketAddress adds a port and tells the families apart by
 * brackets.
 */
#include "base/ip_address.h"

#include <algorithm>
#include <arpa/inet.h>
#include <charconv>
#include <sys/socket.h>

namespace {

/// 127.0.0.0/8 and 0.0.0.0
bool is_v4_dead_end(const uint8_t* bytes) {
  return bytes[0] == 127 || std::all_of(bytes, bytes + 4, [](uint8_t byte) { return byte == 0; });
}

bool is_v4_private(const uint8_t* bytes) {
  // The divisions test leading bits: second / 16 == 1 holds for 172.16 to 172.31, and second / 64
  // == 1 for 100.64 to 100.127.
  const uint8_t first = bytes[0], second = bytes[1];
  return is_v4_dead_end(bytes) || first == 10 || (first == 172 && second / 16 == 1) ||
         (first == 192 && second == 168) || (first == 169 && second == 254) ||
         (first == 100 && second / 64 == 1);
}

}  // namespace

std::optional<IpAddress> IpAddress::parse(std::string_view text) {
  const std::string ended(text.substr(0, text.find('\0')));
  IpAddress address;
  if (ended.size() != text.size()) return std::nullopt;
  if (::inet_pton(AF_INET, ended.c_str(), address.bytes_.data()) == 1) return address;
  // Begins again from zeros, whatever the first attempt wrote.
  address = {};
  address.is_v4_ = false;
  if (::inet_pton(AF_INET6, ended.c_str(), address.bytes_.data()) == 1) return address;
  return std::nullopt;
}

std::optional<IpAddress> IpAddress::from(const sockaddr& socket) {
  IpAddress address;
  // Copies 4 or 16 bytes by the field's own size; they are in network order already.
  const auto take = [&](const auto& field) {
    const auto* first = reinterpret_cast<const uint8_t*>(&field);
    std::copy_n(first, sizeof field, address.bytes_.begin());
  };
  if (socket.sa_family == AF_INET) {
    take(reinterpret_cast<const sockaddr_in&>(socket).sin_addr);
  } else if (socket.sa_family == AF_INET6) {
    address.is_v4_ = false;
    take(reinterpret_cast<const sockaddr_in6&>(socket).sin6_addr);
  } else {
    return std::nullopt;
  }
  return address;
}

std::string IpAddress::text() const {
  char written[INET6_ADDRSTRLEN] = "";
  ::inet_ntop(is_v4_ ? AF_INET : AF_INET6, bytes_.data(), written, sizeof written);
  return written;
}

std::string_view IpAddress::bytes() const {
  return {reinterpret_cast<const char*>(bytes_.data()), is_v4_ ? 4U : 16U};
}

bool IpAddress::is_private() const {
  if (is_v4_) return is_v4_private(bytes_.data());
  constexpr std::array<uint8_t, 12> kMapped = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xFF, 0xFF};
  if (std::equal(kMapped.begin(), kMapped.end(), bytes_.begin())) return is_v4_private(&bytes_[12]);
  // Matches fe80::/10, with a second byte from 0x80 to 0xBF. Halving the first byte below matches
  // both 0xFC and 0xFD.
  const bool is_local_link = bytes_[0] == 0xFE && bytes_[1] / 64 == 2;
  return is_dead_end() || bytes_[0] / 2 == 0xFC / 2 || is_local_link;
}

bool IpAddress::is_dead_end() const {
  if (is_v4_) return is_v4_dead_end(bytes_.data());
  const bool begins_empty =
      std::all_of(bytes_.begin(), bytes_.end() - 1, [](uint8_t byte) { return byte == 0; });
  return begins_empty && bytes_.back() <= 1;
}

std::optional<SocketAddress> SocketAddress::parse(const std::string& text) {
  // The last colon, as an IPv6 address has colons of its own.
  const std::size_t colon = text.rfind(':');
  if (colon == std::string::npos) return std::nullopt;
  std::string host = text.substr(0, colon);
  const bool in_brackets = host.starts_with('[') && host.ends_with(']');
  if (in_brackets) host = host.substr(1, host.size() - 2);
  const std::optional<IpAddress> address = IpAddress::parse(host);
  uint16_t port = 0;
  const char* const end = text.data() + text.size();
  const auto read = std::from_chars(text.data() + colon + 1, end, port);
  if (!address || address->is_v4() == in_brackets || read.ec != std::errc() || read.ptr != end) {
    return std::nullopt;
  }
  return SocketAddress{*address, port};
}

std::string SocketAddress::text() const {
  const std::string host = address.is_v4() ? address.text() : "[" + address.text() + "]";
  return host + ":" + std::to_string(port);
}

#include "base/ip_address.h"

#include <arpa/inet.h>
#include <charconv>

std::optional<IpAddress> IpAddress::parse(const std::string& text) {
  if (text.find('\0') != std::string::npos) return std::nullopt;
  IpAddress address;
  address.is_v6_ = text.find(':') != std::string::npos;
  const int family = address.is_v6_ ? AF_INET6 : AF_INET;
  return ::inet_pton(family, text.c_str(), address.bytes_.data()) == 1 ? std::optional(address)
                                                                       : std::nullopt;
}

std::string IpAddress::text() const {
  char text[INET6_ADDRSTRLEN] = "";
  ::inet_ntop(is_v6_ ? AF_INET6 : AF_INET, bytes_.data(), text, sizeof text);
  return text;
}

std::optional<SocketAddress> SocketAddress::parse(const std::string& text) {
  const std::size_t colon = text.rfind(':');
  if (colon == std::string::npos) return std::nullopt;
  std::string host = text.substr(0, colon);
  const bool in_brackets = host.starts_with('[') && host.ends_with(']');
  if (in_brackets) host = host.substr(1, host.size() - 2);
  const std::optional<IpAddress> address = IpAddress::parse(host);
  uint16_t port = 0;
  const char* const end = text.data() + text.size();
  const auto read = std::from_chars(text.data() + colon + 1, end, port);
  if (!address || address->is_v6() != in_brackets || read.ec != std::errc() || read.ptr != end) {
    return std::nullopt;
  }
  return SocketAddress{*address, port};
}

std::string SocketAddress::text() const {
  const std::string host = address.is_v6() ? "[" + address.text() + "]" : address.text();
  return host + ":" + std::to_string(port);
}

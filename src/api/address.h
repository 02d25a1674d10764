#pragma once

#include <string>
#include <string_view>

/// Web addresses, taken apart by the library that will also connect to them, so both mean the same host.
namespace api::http {

/// How a request to an address travels.
enum class Way {
  /// It is none that a request can go to.
  Refused,
  ThisComputer,
  Secure,
  Plain,
};
Way way_to(const std::string& url);
/// Whether a request may go to this address: https, or http to this computer itself.
bool is_safe_address(const std::string& url);

/// Whether the address is one of our made-up ones, which a build without services of its own has.
bool is_made_up(const std::string& url);

/// The host's name, or its address in brackets. Empty when it can't be read.
std::string host_of(const std::string& address);
/// The address without what only the website itself should see: "https://example.org/". Empty when it can't
/// be read.
std::string site_of(const std::string& address);
/// Of an address, or of a proxy, which may come without a scheme. Empty when it can't be read.
std::string port_of(const std::string& address);

/// A service's address without a slash at its end: what the environment says, or else the release's own.
std::string configured_address(const char* variable, std::string_view otherwise);

/// The text as a value in an address, behind "?name=".
std::string query_value(const std::string& text);

}  // namespace api::http

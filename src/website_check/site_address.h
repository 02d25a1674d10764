#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/result.h"

namespace website_check {

/// A website as it is connected to.
struct Site {
  /// A name in its ASCII form or an address, in small letters. An IPv6 address stands in square brackets.
  std::string host;
  uint16_t port = 443;

  /// What people read: the host, with the port when it isn't the usual one.
  std::string name() const;
  std::string host_without_brackets() const;
  /// Of its secure page.
  std::string url() const;
  /// A public website by its name, on the usual port. The cloud service is asked about no other.
  bool is_public_website() const;
};

/// Reads an address as somebody typed it into a browser, by the rules of browsers. Only a secure page is ever
/// looked for, so "http://example.org" means port 443 too. A failure is a sentence for the person.
Result<Site> read_site_address(std::string_view typed);

}  // namespace website_check

/*
 * Brings a host into one form, in small letters without outer spaces or final dots, and gives
 * nothing for what can't be a public website's name.
 */
#include "web_protection/host_name.h"

#include <algorithm>
#include <array>

#include "base/text.h"

namespace web_protection {

namespace {

constexpr std::size_t kLongestName = 253;
/// Never bought by anybody, so they mean something else in each network.
constexpr std::array<std::string_view, 14> kLocalEndings = {
    "lan",       "home",     "corp",     "arpa",   "test",        "local",   "localhost",
    "workgroup", "internal", "intranet", "domain", "localdomain", "invalid", "example"};

}  // namespace

std::optional<std::string> normalize(std::string_view host) {
  host = text::trim(host);
  while (host.ends_with('.')) host.remove_suffix(1);
  const std::string name = text::ascii_lower(host);

  const auto is_part = [](char c) {
    return text::is_ascii_letter_or_digit(c) || c == '-' || c == '.' || c == '_';
  };
  const auto is_part_of_address = [](char c) { return text::is_ascii_digit(c) || c == '.'; };
  const std::size_t last_dot = name.rfind('.');
  if (name.size() > kLongestName || last_dot == std::string::npos || name.find("..") != std::string::npos ||
      !std::ranges::all_of(name, is_part) || std::ranges::all_of(name, is_part_of_address) ||
      std::ranges::count(kLocalEndings, name.substr(last_dot + 1)) > 0) {
    return std::nullopt;
  }
  return name;
}

}  // namespace web_protection

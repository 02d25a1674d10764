/*
 * Looks a host name up in the text of the hosts file and gives the address of the first line that
 * lists it. The file is read whole, and the parser then cuts lines and words off the front of a
 * view of that text. A file that can't be read gives the same result as a name that isn't there.
 */
#include "website_check/hosts_file.h"

#include <algorithm>

#include "base/files.h"
#include "base/text.h"

namespace website_check {

namespace {

constexpr uint64_t kLargestHostsFile = 32 * 1024 * 1024;

/// Takes the next word from the front of a line; empty at its end.
std::string_view next_word(std::string_view& line) {
  line = text::trim(line);
  const std::string_view word = line.substr(0, line.find_first_of(" \t\v\f\r"));
  line.remove_prefix(word.size());
  return word;
}

}  // namespace

std::optional<IpAddress> find_in_hosts_file(const std::string& host) {
  const Result<std::string> hosts = files::read("/etc/hosts", kLargestHostsFile);
  return hosts.ok() ? find_in_hosts(*hosts, host) : std::nullopt;
}

std::optional<IpAddress> find_in_hosts(std::string_view hosts, std::string_view host) {
  while (!hosts.empty()) {
    std::string_view line = hosts.substr(0, hosts.find('\n'));
    // The last line may have no line feed; its size plus one would then run past the end.
    hosts.remove_prefix(std::min(line.size() + 1, hosts.size()));
    line = line.substr(0, line.find('#'));
    const std::optional<IpAddress> address = IpAddress::parse(next_word(line));
    if (!address) continue;
    for (std::string_view name = next_word(line); !name.empty(); name = next_word(line)) {
      while (name.ends_with('.')) name.remove_suffix(1);
      if (text::same_ignoring_case(name, host)) return address;
    }
  }
  return std::nullopt;
}

}  // namespace website_check

/*
 * Turns a host name into addresses, either through the system's resolver or from the text of the
 * hosts file. A name that is already an address is given back without asking anybody. The resolver
 * runs as a question of its own, so the caller waits no longer than a fixed time and can be
 * stopped earlier.
 */
#include "website_check/names.h"

#include <algorithm>
#include <memory>
#include <netdb.h>
#include <sys/socket.h>

#include "base/files.h"
#include "base/text.h"
#include "base/unstoppable.h"

namespace website_check {

namespace {

using Addresses = std::vector<IpAddress>;

constexpr std::chrono::seconds kLongest{6};
constexpr uint64_t kLargestHostsFile = 32 * 1024 * 1024;

struct FreeFound {
  void operator()(addrinfo* found) const { ::freeaddrinfo(found); }
};

Addresses ask_system(const std::string& host) {
  addrinfo wanted{};
  // Without a socket type the resolver may list one address several times, once for each type.
  // Repeats that are left are dropped in the loop.
  wanted.ai_socktype = SOCK_STREAM;
  addrinfo* first = nullptr;
  if (::getaddrinfo(host.c_str(), nullptr, &wanted, &first) != 0) return {};
  // Takes the list over only after success, since a failed call leaves nothing to free.
  const std::unique_ptr<addrinfo, FreeFound> found(first);
  Addresses addresses;
  for (const addrinfo* each = first; each != nullptr; each = each->ai_next) {
    const auto address = IpAddress::from(*each->ai_addr);
    if (address && std::find(addresses.begin(), addresses.end(), *address) == addresses.end())
      addresses.push_back(*address);
  }
  return addresses;
}

/// Takes the next word from the front of a line; empty at its end.
std::string_view next_word(std::string_view& line) {
  line = text::trim(line);
  const std::string_view word = line.substr(0, line.find_first_of(" \t\v\f\r"));
  line.remove_prefix(word.size());
  return word;
}

}  // namespace

std::vector<IpAddress> look_up(const std::string& host, std::stop_token stop) {
  if (const auto address = IpAddress::parse(host)) return {*address};
  const auto deadline = std::chrono::steady_clock::now() + kLongest;
  // The system's lookup can't be interrupted, so only the waiting has a limit. The name is
  // captured by value, so that the lookup doesn't depend on the caller's string.
  auto question = unstoppable::Question<Addresses>::ask("resolve", [host](auto) { return ask_system(host); });
  // An empty list stands for a question that couldn't be started as well as for a wait that
  // brought no answer.
  return question.ok() ? question->wait_until(deadline, std::move(stop)).value_or(Addresses()) : Addresses();
}

std::optional<IpAddress> find_in_hosts_file(const std::string& host) {
  const Result<std::string> hosts = files::read("/etc/hosts", kLargestHostsFile);
  return hosts.ok() ? find_in_hosts(*hosts, host) : std::nullopt;
}

std::optional<IpAddress> find_in_hosts(std::string_view hosts, std::string_view host) {
  while (!hosts.empty()) {
    std::string_view line = hosts.substr(0, hosts.find('\n'));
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

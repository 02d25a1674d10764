/*
 * Resolves a host name without making the caller wait for the system's resolver longer than the
 * deadline. A written address is answered at once; for other names ask_system() runs as a question
 * of its own, and look_up() waits for its answer.
 */
#include "base/look_up.h"

#include <algorithm>
#include <memory>
#include <netdb.h>
#include <sys/socket.h>

#include "base/unstoppable.h"

namespace {

using Addresses = std::vector<IpAddress>;
using Told = std::optional<Addresses>;

constexpr std::chrono::seconds kLongest{6};

struct FreeFound {
  void operator()(addrinfo* found) const { ::freeaddrinfo(found); }
};

Told ask_system(const std::string& host) {
  addrinfo wanted{};
  // Without a socket type, getaddrinfo would list the same address once for each type.
  wanted.ai_socktype = SOCK_STREAM;
  addrinfo* first = nullptr;
  const int failure = ::getaddrinfo(host.c_str(), nullptr, &wanted, &first);
  // The resolver did answer here: the name has no address. Other failures leave that open and give
  // nullopt.
  if (failure == EAI_NONAME || failure == EAI_NODATA) return Addresses();
  if (failure != 0) return std::nullopt;  // nobody tells
  const std::unique_ptr<addrinfo, FreeFound> found(first);
  Addresses addresses;
  for (const addrinfo* each = first; each != nullptr; each = each->ai_next) {
    const auto address = IpAddress::from(*each->ai_addr);
    if (address && std::find(addresses.begin(), addresses.end(), *address) == addresses.end())
      addresses.push_back(*address);
  }
  return addresses;
}

}  // namespace

Told look_up(const std::string& host, std::stop_token stop) {
  if (const auto address = IpAddress::parse(host)) return Addresses{*address};
  const auto deadline = std::chrono::steady_clock::now() + kLongest;
  // Copies the host, since the question may still run when look_up() has given up and returned.
  auto question = unstoppable::Question<Told>::ask("resolve", [host](auto) { return ask_system(host); });
  return question.ok() ? question->wait_until(deadline, std::move(stop)).value_or(std::nullopt)
                       : std::nullopt;
}

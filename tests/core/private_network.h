#pragma once

#include <functional>
#include <string>

#include "base/files.h"

/// A network of its own for a test: this computer is 10.9.8.1 and fd09::1, and a neighbour 10.9.8.2 and
/// fd09::2 hangs on the same cable. Only in the process that run_in_private_network() makes. There is one
/// account, 0, with the administrator's rights over the network.
class PrivateNetwork {
 public:
  PrivateNetwork();

  /// Sockets that are made in there belong to the neighbour for good.
  template <class Work>
  auto as_neighbour(Work work) {
    enter(neighbour_);
    auto made = work();
    enter(computer_);
    return made;
  }

  /// Runs it in a shell on this computer; throws when it fails.
  static void shell(const std::string& script);

 private:
  static void enter(const OpenFile& network);

  OpenFile computer_;
  OpenFile neighbour_;
};

/// Runs the test in a child process, so that nothing of it reaches this computer's own network. What fails in
/// there fails the test. Where the system gives nobody a network, the test is skipped.
void run_in_private_network(const std::function<void(PrivateNetwork&)>& test);

/// Talks over a private network. An address is "10.9.8.2" or "fd09::2".
namespace sockets {

OpenFile listen(const std::string& address, int port);
OpenFile bind_udp(const std::string& address, int port);
/// For somebody who must answer, and gets the time for it.
std::optional<OpenFile> connect(const std::string& address, int port);
bool connects(const std::string& address, int port);
/// Whether nobody answers within a moment.
bool is_cut_off(const std::string& address, int port);
OpenFile accept(const OpenFile& listener);

void send_to(const OpenFile& socket, const std::string& address, int port, const std::string& text);
void send(const OpenFile& socket, const std::string& text);
/// What arrives within a moment; empty for nothing.
std::string receive(const OpenFile& socket);

}  // namespace sockets

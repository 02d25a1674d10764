/*
 * Gives a test a network of two machines within one child process, and plain socket calls to use
 * in it. run_in_private_network forks, and the child's PrivateNetwork first makes a user
 * namespace, then two network namespaces joined by a veth cable, and stays in the computer's.
 * enter() moves the process to another network, while a socket keeps the one it was made in. The
 * parent learns of a failure from the child's exit status.
 */
#include "private_network.h"

#include <arpa/inet.h>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <gtest/gtest.h>
#include <poll.h>
#include <sched.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include "apart.h"
#include "base/ip_address.h"

namespace {

/// In milliseconds: for what must not come, and for what must. The first packets on a new cable may be lost,
/// and are sent again a second later.
constexpr int kMoment = 400, kLongest = 20'000;

void check(bool is_well, const char* what) {
  if (!is_well) throw std::runtime_error(std::string(what) + ": " + std::strerror(errno));
}

// Closing the stream sends this short content in a single write, which the kernel demands for the
// id maps.
void write_file(const char* path, const std::string& content) { std::ofstream(path) << content; }

// The process itself moves into the new network, whose loopback starts switched off. The open file
// keeps the network alive after the process has left it.
OpenFile new_network() {
  check(::unshare(CLONE_NEWNET) == 0, "no network of one's own");
  PrivateNetwork::shell("ip link set lo up");
  return OpenFile(::open("/proc/self/ns/net", O_RDONLY));
}

struct Address {
  sockaddr_storage storage{};
  socklen_t size = 0;

  Address(const std::string& text, int port) {
    const bool is_v6 = !IpAddress::parse(text).value().is_v4();
    if (is_v6) {
      auto& v6 = reinterpret_cast<sockaddr_in6&>(storage);
      v6.sin6_family = AF_INET6;
      v6.sin6_port = htons(static_cast<uint16_t>(port));
      ::inet_pton(AF_INET6, text.c_str(), &v6.sin6_addr);
    } else {
      auto& v4 = reinterpret_cast<sockaddr_in&>(storage);
      v4.sin_family = AF_INET;
      v4.sin_port = htons(static_cast<uint16_t>(port));
      ::inet_pton(AF_INET, text.c_str(), &v4.sin_addr);
    }
    size = is_v6 ? sizeof(sockaddr_in6) : sizeof(sockaddr_in);
  }
  const sockaddr* plain() const { return reinterpret_cast<const sockaddr*>(&storage); }
  OpenFile socket(int type) const { return OpenFile(::socket(storage.ss_family, type | SOCK_CLOEXEC, 0)); }
};

// poll also reports errors and hang-ups that nobody asked for, so true doesn't mean success; a
// timeout gives false.
bool is_ready(const OpenFile& socket, short event, int longest) {
  pollfd events{socket.number(), event, 0};
  return ::poll(&events, 1, longest) == 1;
}

/// Without a connection when nobody answers in time.
std::optional<OpenFile> connect_within(int longest, const std::string& address, int port) {
  const Address there(address, port);
  OpenFile socket = there.socket(SOCK_STREAM | SOCK_NONBLOCK);
  if (::connect(socket.number(), there.plain(), there.size) != 0 &&
      (errno != EINPROGRESS || !is_ready(socket, POLLOUT, longest))) {
    return std::nullopt;
  }
  // A refused connection makes the socket ready too, and SO_ERROR tells it from an established
  // one.
  int failure = 0;
  socklen_t size = sizeof failure;
  ::getsockopt(socket.number(), SOL_SOCKET, SO_ERROR, &failure, &size);
  return failure == 0 ? std::optional(std::move(socket)) : std::nullopt;
}

}  // namespace

PrivateNetwork::PrivateNetwork() {
  // Read before the unshare, after which the ids have no mapping and would come back as the
  // overflow id.
  const std::string user = std::to_string(::getuid());
  const std::string group = std::to_string(::getgid());
  check(::unshare(CLONE_NEWUSER) == 0, "no accounts of one's own");
  // Without this, an account without privileges may not write gid_map.
  write_file("/proc/self/setgroups", "deny");
  write_file("/proc/self/uid_map", "0 " + user + " 1");
  write_file("/proc/self/gid_map", "0 " + group + " 1");
  neighbour_ = new_network();
  // Made second, so the process is in the computer's network when the cable is laid from there.
  computer_ = new_network();
  // The path names this process by its number, since /proc/self would mean the ip program that
  // reads it.
  const std::string neighbour =
      "/proc/" + std::to_string(::getpid()) + "/fd/" + std::to_string(neighbour_.number());
  shell("ip link add name cable type veth peer name cable netns " + neighbour);
  // nodad makes the IPv6 address usable at once, without the wait for the check for duplicates.
  const auto plug_in = [](const std::string& number) {
    shell("ip addr add 10.9.8." + number + "/24 dev cable; ip addr add fd09::" + number +
          "/64 dev cable nodad; ip link set cable up");
    return 0;
  };
  plug_in("1");
  as_neighbour([&] { return plug_in("2"); });
}

// "set -e" matters for scripts of several commands, as in plug_in: without it only the last one's
// status would count.
void PrivateNetwork::shell(const std::string& script) {
  if (std::system(("set -e; PATH=$PATH:/usr/sbin:/sbin; " + script).c_str()) != 0)
    throw std::runtime_error("failed: " + script);
}

void PrivateNetwork::enter(const OpenFile& network) {
  check(::setns(network.number(), CLONE_NEWNET) == 0, "the other network is gone");
}

void run_in_private_network(const std::function<void(PrivateNetwork&)>& test) {
  if (std::system("unshare -Urn true 2> /dev/null") != 0) GTEST_SKIP() << "no network of one's own here";
  // A process with more than one thread may not make a user namespace.
  const pid_t child = fork_with_one_thread();
  if (child == 0) {
    try {
      PrivateNetwork network;
      test(network);
    } catch (const std::exception& failure) {
      ADD_FAILURE() << failure.what();
    }
    // _exit skips the usual flush, so buffered failure messages would be lost without this one.
    std::fflush(stdout);
    ::_exit(testing::Test::HasFailure() ? 1 : 0);
  }
  int status = 0;
  ASSERT_EQ(::waitpid(child, &status, 0), child);
  EXPECT_EQ(status, 0) << "see above";
}

namespace sockets {

OpenFile listen(const std::string& address, int port) {
  const Address here(address, port);
  OpenFile socket = here.socket(SOCK_STREAM);
  const int on = 1;
  ::setsockopt(socket.number(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
  check(::bind(socket.number(), here.plain(), here.size) == 0 && ::listen(socket.number(), 16) == 0,
        "listen");
  return socket;
}

OpenFile bind_udp(const std::string& address, int port) {
  const Address here(address, port);
  OpenFile socket = here.socket(SOCK_DGRAM);
  check(::bind(socket.number(), here.plain(), here.size) == 0, "bind");
  return socket;
}

std::optional<OpenFile> connect(const std::string& address, int port) {
  return connect_within(kLongest, address, port);
}

bool connects(const std::string& address, int port) { return connect(address, port).has_value(); }

// A refusal counts as well as silence, so this shows a block only where somebody listens.
bool is_cut_off(const std::string& address, int port) { return !connect_within(kMoment, address, port); }

OpenFile accept(const OpenFile& listener) {
  if (!is_ready(listener, POLLIN, kLongest)) throw std::runtime_error("nobody called");
  return OpenFile(::accept4(listener.number(), nullptr, nullptr, SOCK_CLOEXEC));
}

void send_to(const OpenFile& socket, const std::string& address, int port, const std::string& text) {
  const Address there(address, port);
  ::sendto(socket.number(), text.data(), text.size(), 0, there.plain(), there.size);  // may be forbidden
}

// MSG_NOSIGNAL keeps a closed connection from ending the test by SIGPIPE.
void send(const OpenFile& socket, const std::string& text) {
  ::send(socket.number(), text.data(), text.size(), MSG_NOSIGNAL);
}

// Gives at most 100 bytes, and an empty text alike for silence, the end of a connection and an
// error.
std::string receive(const OpenFile& socket) {
  char text[100];
  if (!is_ready(socket, POLLIN, kMoment)) return "";
  const ssize_t count = ::recv(socket.number(), text, sizeof text, MSG_DONTWAIT);
  return std::string(text, count > 0 ? static_cast<std::size_t>(count) : 0);
}

}  // namespace sockets

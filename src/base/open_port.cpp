#include "base/open_port.h"

#include <arpa/inet.h>
#include <cstring>
#include <poll.h>
#include <sys/socket.h>

#include "base/files.h"

bool is_open_port(const SocketAddress& address, std::chrono::milliseconds longest) {
  sockaddr_in there{};
  there.sin_family = AF_INET;
  there.sin_port = htons(address.port);
  std::memcpy(&there.sin_addr, address.address.bytes().data(), sizeof there.sin_addr);
  const OpenFile socket(::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
  if (::connect(socket.number(), reinterpret_cast<const sockaddr*>(&there), sizeof there) == 0) return true;
  if (errno != EINPROGRESS) return false;
  pollfd event{socket.number(), POLLOUT, 0};
  if (::poll(&event, 1, static_cast<int>(longest.count())) != 1) return false;
  int failure = 0;
  socklen_t size = sizeof failure;
  return ::getsockopt(socket.number(), SOL_SOCKET, SO_ERROR, &failure, &size) == 0 && failure == 0;
}

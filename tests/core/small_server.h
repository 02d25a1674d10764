#pragma once

#include <arpa/inet.h>
#include <atomic>
#include <functional>
#include <list>
#include <poll.h>
#include <stdexcept>
#include <string>
#include <sys/socket.h>
#include <thread>

#include "base/files.h"
#include "base/locked.h"

/// Answers HTTP on this computer, as a test tells it. Each connection has a thread of its own and stays open
/// for further requests, which end with their empty line or their announced body. Whoever begins to speak TLS
/// is hung up on.
class SmallServer {
 public:
  /// Gets a whole request and gives the whole answer, or no text for none: the client then waits. Behind an
  /// answer with "Connection: close" the connection ends, be it whole or not.
  using Answer = std::function<std::string(const std::string& request)>;

  explicit SmallServer(Answer answer)
      : answer_(std::move(answer)), listener_(::socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{
        .sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof address;
    auto* plain = reinterpret_cast<sockaddr*>(&address);
    if (::bind(listener_.number(), plain, size) != 0 || ::listen(listener_.number(), 16) != 0 ||
        ::getsockname(listener_.number(), plain, &size) != 0) {
      throw std::runtime_error("no server for this test");
    }
    port_ = ntohs(address.sin_port);
    accepting_ = std::jthread([this](const std::stop_token& stop) { accept_connections(stop); });
  }

  std::string url(const std::string& path = "") const {
    return "http://127.0.0.1:" + std::to_string(port_) + path;
  }
  int connections() const { return connections_; }
  std::vector<std::string> requests() { return *requests_.lock_anyway(); }

  static std::string ok(const std::string& body, const std::string& status = "200 OK") {
    return "HTTP/1.1 " + status + "\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
  }

 private:
  static bool wait_for_input(const OpenFile& socket, const std::stop_token& stop) {
    pollfd input{socket.number(), POLLIN, 0};
    while (!stop.stop_requested()) {
      if (::poll(&input, 1, 10) > 0) return true;
    }
    return false;
  }

  void accept_connections(const std::stop_token& stop) {
    std::list<std::jthread> talks;
    while (wait_for_input(listener_, stop)) {
      ++connections_;
      talks.emplace_back([this, socket = OpenFile(::accept(listener_.number(), nullptr, nullptr))](
                             const std::stop_token& ended) { talk(socket, ended); });
    }
  }

  void talk(const OpenFile& socket, const std::stop_token& stop) {
    std::string request;
    while (wait_for_input(socket, stop)) {
      char piece[65536];
      const ssize_t count = ::recv(socket.number(), piece, sizeof piece, 0);
      if (count <= 0) return;
      request.append(piece, static_cast<std::size_t>(count));
      constexpr char kTlsHandshake = 0x16;
      if (request.front() == kTlsHandshake) return;
      if (!is_whole(request)) continue;
      requests_.lock_anyway()->push_back(request);
      const std::string answer = answer_(std::exchange(request, ""));
      if (::send(socket.number(), answer.data(), answer.size(), MSG_NOSIGNAL) < 0) return;
      if (answer.find("\r\nConnection: close\r\n") != std::string::npos) return;
    }
  }

  static bool is_whole(const std::string& request) {
    const std::size_t end = request.find("\r\n\r\n");
    if (end == std::string::npos) return false;
    const std::string kLength = "Content-Length: ";
    const std::size_t length = request.find(kLength);
    return length > end || request.size() - end - 4 >= std::stoul(request.substr(length + kLength.size()));
  }

  Answer answer_;
  OpenFile listener_;
  int port_ = 0;
  std::atomic<int> connections_ = 0;
  Locked<std::vector<std::string>> requests_;
  std::jthread accepting_;  // last, so that it ends first
};

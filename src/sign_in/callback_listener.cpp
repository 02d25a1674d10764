#include "sign_in/callback_listener.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <deque>
#include <fcntl.h>
#include <list>
#include <netinet/in.h>
#include <poll.h>
#include <sstream>
#include <sys/socket.h>
#include <unistd.h>
#include <vector>

#include "base/locked.h"
#include "sign_in/callback_query.h"
#include "sign_in/cancelled.h"
#include "sign_in/result_pages.h"

namespace sign_in {

namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

constexpr std::chrono::seconds kLongestForLine{10};
constexpr std::size_t kLongestLine = 64 * 1024;
constexpr std::size_t kMostConnections = 500;
/// Taken at once. Fewer, so that whoever comes is read before it must make room.
constexpr int kMostWaiting = 250;
/// How long the browser has to take its page once the sign-in is decided.
constexpr std::chrono::seconds kLongestForPage{1};

constexpr std::string_view kNotFound =
    "HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\nConnection: close\r\n\r\n";

/// A connection whose request line has not come whole yet.
struct Connection {
  OpenFile socket;
  /// Every account sees the sign-in's address, with its password, in the browser's command line. So what
  /// another one says is no answer: it would sign the person in to its own account.
  bool may_answer = false;
  Clock::time_point deadline = Clock::now() + kLongestForLine;
  std::string received;
};

/// For sockets and pipes that no other program gets and that nobody waits for.
void make_private(const OpenFile& file) {
  ::fcntl(file.number(), F_SETFD, FD_CLOEXEC);
  ::fcntl(file.number(), F_SETFL, O_NONBLOCK);
}

bool would_block(int failure) { return failure == EAGAIN || failure == EWOULDBLOCK || failure == EINTR; }

/// Waits for one of the events; at most until `deadline`.
void wait_for(std::span<pollfd> events, Clock::time_point deadline) {
  const auto left = std::chrono::ceil<milliseconds>(deadline - Clock::now()).count();
  ::poll(events.data(), events.size(), static_cast<int>(std::max<int64_t>(left, 0)));
}

enum class Reading { Unfinished, Line, Over };

/// Takes what has arrived. Over: it ended, failed or is longer than any request of a browser.
Reading read_line(Connection& connection) {
  std::array<char, 16 * 1024> piece;
  for (;;) {
    const ssize_t count = ::recv(connection.socket.number(), piece.data(), piece.size(), 0);
    if (count < 0 && would_block(errno)) return Reading::Unfinished;
    if (count <= 0) return Reading::Over;
    const std::size_t searched = connection.received.size();
    connection.received.append(piece.data(), static_cast<std::size_t>(count));
    const std::size_t end = connection.received.find('\n', searched);
    if (std::min(end, connection.received.size()) > kLongestLine) return Reading::Over;
    if (end == std::string::npos) continue;
    connection.received.resize(end);
    return Reading::Line;
  }
}

/// The address that a request line asks for.
std::string target_of(const std::string& request_line) {
  std::istringstream words(request_line);
  std::string method, target;
  words >> method >> target;
  return target.empty() ? "/" : target;
}

/// It will stand in a header of every request, where a line break would begin another one.
bool is_token(std::string_view text) {
  return !text.empty() && std::ranges::all_of(text, [](char c) { return c > ' ' && c <= '~'; });
}

Result<OAuthCallbackData> read_callback(const std::string& target, const std::string& state) {
  std::map<std::string, std::string> values = parse_query_params(target);
  if (values["state"] != state) return error::config("Security validation failed. Please try again.");
  if (!is_token(values["token"])) return error::config("No authentication token received.");
  return OAuthCallbackData{.token = values["token"],
                           .name = values["name"],
                           .email = values["email"],
                           .avatar = values["avatar"],
                           .user_id = values["user_id"],
                           .provider = values["provider"]};
}

/// Sends the last answer and lets the browser take it: closing at once, with the rest of its request unread,
/// would throw the page away.
void send_page(const OpenFile& socket, bool signed_in) {
  const std::string page = signed_in ? signed_in_page() : not_signed_in_page();
  const std::string answer =
      std::string(signed_in ? "HTTP/1.1 200 OK" : "HTTP/1.1 400 Bad Request") +
      "\r\nContent-Type: text/html; charset=utf-8\r\nContent-Length: " + std::to_string(page.size()) +
      "\r\nConnection: close\r\n\r\n" + page;
  const auto deadline = Clock::now() + kLongestForPage;
  const auto wait_until = [&](short event) {
    pollfd events{socket.number(), event, 0};
    wait_for({&events, 1}, deadline);
  };
  for (std::string_view left = answer; !left.empty();) {
    const ssize_t sent = ::send(socket.number(), left.data(), left.size(), MSG_NOSIGNAL);
    if (sent >= 0) left.remove_prefix(static_cast<std::size_t>(sent));
    else if (would_block(errno) && Clock::now() < deadline) wait_until(POLLOUT);
    else return;
  }
  ::shutdown(socket.number(), SHUT_WR);
  std::array<char, 16 * 1024> unread;
  while (Clock::now() < deadline) {
    const ssize_t received = ::recv(socket.number(), unread.data(), unread.size(), 0);
    if (received < 0 && would_block(errno)) wait_until(POLLIN);
    else if (received <= 0) return;
  }
}

/// Closes the oldest connection, and those of other accounts first: nobody else crowds the browser out.
void make_room(std::list<Connection>& connections) {
  const auto other = std::ranges::find(connections, false, &Connection::may_answer);
  connections.erase(other == connections.end() ? connections.begin() : other);
}

/// Takes the connections that wait at the door.
Result<> accept_waiting(const OpenFile& listener, const platform::ConnectionOwners& owners,
                        std::list<Connection>& connections) {
  for (int taken = 0; taken < kMostWaiting; ++taken) {
    Connection connection{OpenFile(::accept(listener.number(), nullptr, nullptr))};
    const int failure = connection.socket.number() < 0 ? errno : 0;
    if (failure == ECONNABORTED) continue;
    if (would_block(failure)) return {};
    const bool no_room = failure == EMFILE || failure == ENFILE;
    if (failure != 0 && !(no_room && !connections.empty())) {
      return error::config("Connection error: " + error::io(failure).message);
    }
    if (no_room || connections.size() == kMostConnections) make_room(connections);
    if (no_room) continue;
    make_private(connection.socket);
    // Asked at once: later the other end may be closed already.
    connection.may_answer = owners.is_persons(connection.socket);
    connections.push_back(std::move(connection));
  }
  return {};
}

AppError not_started() { return error::config("Failed to start local server: " + error::io(errno).message); }

/// A socket at this address, which it shares with other sockets of this account alone.
Result<OpenFile> bind_shared(const sockaddr_in& address) {
  OpenFile socket(::socket(AF_INET, SOCK_STREAM, 0));
  const int yes = 1;
  if (::setsockopt(socket.number(), SOL_SOCKET, SO_REUSEPORT, &yes, sizeof yes) != 0 ||
      ::bind(socket.number(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) {
    return not_started();
  }
  make_private(socket);
  return socket;
}

/// A browser may bring the token after its sign-in was given up, or once more when its page is loaded again.
/// Another account that waits at the port by then would get it, so the port stays ours until the program
/// ends.
void keep_port(OpenFile bound) {
  constexpr std::size_t kMost = 100;
  static Locked<std::deque<OpenFile>> ports;
  const auto kept = ports.lock_anyway();
  kept->push_back(std::move(bound));
  if (kept->size() > kMost) kept->pop_front();
}

}  // namespace

Result<CallbackListener> CallbackListener::open() {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  OpenFile keeper = TRY(bind_shared(address));
  socklen_t size = sizeof address;
  if (::getsockname(keeper.number(), reinterpret_cast<sockaddr*>(&address), &size) != 0)
    return error::config("Failed to get port: " + error::io(errno).message);
  OpenFile socket = TRY(bind_shared(address));
  if (::listen(socket.number(), kMostWaiting) != 0) return not_started();
  keep_port(std::move(keeper));
  auto owners = TRY(error::or_tell("Failed to start local server", platform::ConnectionOwners::open(socket)));
  return CallbackListener(std::move(socket), std::move(owners), ntohs(address.sin_port));
}

Result<OAuthCallbackData> CallbackListener::wait(const std::string& state, std::stop_token stop,
                                                 std::chrono::seconds longest) const {
  int ends[2];
  if (::pipe(ends) != 0) return error::config("Connection error: " + error::io(errno).message);
  const OpenFile stopped(ends[0]), stopping(ends[1]);
  make_private(stopped);
  make_private(stopping);
  const std::stop_callback wake(stop, [&] { files::write_all(stopping, "!").ignore(); });

  const auto deadline = Clock::now() + longest;
  std::list<Connection> connections;  // oldest first
  while (!stop.stop_requested()) {
    if (Clock::now() >= deadline) return error::config("Sign-in timed out (5 min). Please try again.");
    TRY(accept_waiting(socket_, owners_, connections));
    std::vector<pollfd> events = {{stopped.number(), POLLIN, 0}, {socket_.number(), POLLIN, 0}};
    for (auto each = connections.begin(); each != connections.end();) {
      const Reading reading = read_line(*each);
      if (reading == Reading::Unfinished && Clock::now() < each->deadline) {
        events.push_back({each->socket.number(), POLLIN, 0});
        ++each;
        continue;
      }
      if (reading == Reading::Line) {
        const std::string target = target_of(each->received);
        if (each->may_answer && (target == "/callback" || target.starts_with("/callback?"))) {
          auto data = read_callback(target, state);
          send_page(each->socket, data.ok());
          return data;
        }
        // It fits into any socket's room; a browser that doesn't take it misses nothing.
        ::send(each->socket.number(), kNotFound.data(), kNotFound.size(), MSG_NOSIGNAL);
      }
      each = connections.erase(each);
    }
    wait_for(events, connections.empty() ? deadline : std::min(deadline, connections.front().deadline));
  }
  return cancelled();
}

}  // namespace sign_in

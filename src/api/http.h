#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "api/address.h"
#include "base/locked.h"
#include "base/record.h"

struct ssl_ctx_st;

/// How the program speaks HTTP, whomever it asks. Certificates are always checked, by the system's own list
/// of authorities. Plain http reaches this computer alone, unless a request says otherwise; elsewhere
/// everybody on the way could read it.
namespace api::http {

using Header = std::pair<std::string, std::string>;

struct Request {
  std::string method = "GET";
  std::string url;
  std::vector<Header> headers = {};
  std::optional<std::string> body = {};
  /// For the whole exchange, from looking up the name to the last byte of the answer.
  std::chrono::milliseconds longest = std::chrono::seconds(30);
  /// For the connection alone, and for a time in which nothing arrives; no limits of their own at 0.
  std::chrono::seconds longest_connecting{0};
  std::chrono::seconds longest_silence{0};
  /// In bytes of the body. Reading ends there.
  uint64_t largest_answer = 16 * 1024 * 1024;
  /// Only to https, and never with a bearer token to another host.
  bool follow_redirects = false;
  /// Hears after each piece of the body how many bytes have come so far, and of how many where the answer
  /// tells. On the thread that sends.
  std::function<void(uint64_t so_far, std::optional<uint64_t> of)> arrived = {};
  /// Lets it go in plain http to other computers, for what may be read and changed on the way. Only a GET
  /// with nothing secret: no body and no token.
  bool may_be_plain = false;
  /// Only connects, and decides on the server's certificate in place of the system's list of authorities: no
  /// request is sent. Gets the settings of each secure connection, also of that to a proxy.
  std::function<void(ssl_ctx_st*)> judge_certificate = {};
  /// Ends the request at once, beside the client's own stop token.
  std::stop_token stop = {};

  /// Without a token the request goes out without authorization.
  Request& with_bearer(const std::optional<std::string>& token);
};

struct Answer {
  int status = 0;
  std::vector<Header> headers;
  /// An Io error when it did not come whole: EFBIG for more than the request allows, otherwise EIO.
  Result<std::string> body = std::string();

  bool is_success() const { return status >= 200 && status <= 299; }
  /// The first of this name, in whatever letter case.
  std::optional<std::string_view> header(std::string_view name) const;
  /// The body as a record; why it can't be read or is none otherwise.
  template <class T>
  Result<T> read() const {
    return record::read<T>(TRY(body));
  }
};

/// Why there is no answer, not even a status.
struct Failure {
  /// NoConnection is for a server that was not even found; one that broke off counts as Unreached.
  enum class Kind { CertificateRefused, TimedOut, Stopped, NoService, NoConnection, Unreached };
  Kind kind = Kind::Unreached;
  /// For logs and technical messages.
  std::string reason;
  /// The status with which the proxy on the way to a secure address answered; 0 for none.
  int proxy_said = 0;
};

using Outcome = std::variant<Answer, Failure>;

/// The proxy that is set for the whole computer.
struct MachineProxy {
  std::string server;
  /// What is reached without it, between semicolons or blanks: names, "*.example.com", networks, "<local>".
  std::optional<std::string> bypass = {};

  /// The bypass in the form that the environment's "no_proxy" has; empty for none.
  std::string no_proxy() const;
};

/// How a client reaches https. What is on this computer itself is always reached directly.
struct Route {
  /// Without one, the proxy of the desktop's settings is taken, and without that the environment's.
  std::optional<MachineProxy> proxy = {};
  /// Whether the process's pins tell where hosts are; see api/pins.h.
  bool pinned = false;
};

/// Any thread may send, and many at once. Connections stay open for the requests that follow.
class Client {
 public:
  /// `stop` ends every request of this client at once.
  Client(std::string user_agent, std::stop_token stop, Route route = {});
  ~Client();

  /// Waits for the answer, so never on the main thread.
  [[nodiscard]] Outcome send(const Request& request) const;

 private:
  /// Keeps the connections of the requests that went through it, one at a time.
  struct CloseLine {
    void operator()(void* line) const;
  };
  using Line = std::unique_ptr<void, CloseLine>;

  Line take_line() const;
  void give_back(Line line) const;

  std::string user_agent_;
  std::stop_token stop_;
  Route route_;
  mutable Locked<std::vector<Line>> idle_;
};

}  // namespace api::http

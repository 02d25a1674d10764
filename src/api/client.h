#pragma once

#include "api/http.h"

namespace api {

/// Whether there is a cloud service at all: a build without one of its own has none, unless the environment
/// leads to it.
bool has_cloud_service();

/// The one client of the cloud service, shared by every feature that talks to it. It holds the signed-in
/// person's token; each call of the service stands with its feature:
///
///   http::Request request = client.post("/api/v1/desktop/errors", report);
///   const http::Outcome outcome = client.send(request.with_bearer(client.get_token()));
class ApiClient {
 public:
  /// For the address in QUELVANE_API_BASE_URL, or else the release's own. Fails when a token would travel
  /// there in the clear. `stop` ends every request at once; it belongs to the program's end.
  static Result<std::shared_ptr<ApiClient>> make(std::stop_token stop, http::Route route = {});
  /// For a service elsewhere.
  static Result<std::shared_ptr<ApiClient>> make(std::string base_url, std::stop_token stop,
                                                 http::Route route = {});

  /// Nothing while nobody is signed in.
  std::optional<std::string> get_token() const { return *token_.lock_anyway(); }
  void set_token(std::string token) { *token_.lock_anyway() = std::move(token); }
  void clear_token() { token_.lock_anyway()->reset(); }
  bool is_authenticated() const { return get_token().has_value(); }

  /// Requests to the service. The path begins with "/" and may carry a query. None has a token yet.
  http::Request request(std::string_view path, std::string method = "GET") const {
    return {.method = std::move(method), .url = base_url_ + std::string(path)};
  }
  template <class T>
  http::Request post(std::string_view path, const T& body) const {
    http::Request request = this->request(path, "POST");
    request.headers = {{"Content-Type", "application/json"}};
    request.body = record::write(body);
    return request;
  }

  [[nodiscard]] http::Outcome send(const http::Request& request) const { return http_.send(request); }
  /// For what lies elsewhere, such as a person's picture.
  const http::Client& http() const { return http_; }

 private:
  ApiClient(std::string base_url, std::stop_token stop, http::Route route);

  std::string base_url_;
  http::Client http_;
  mutable Locked<std::optional<std::string>> token_;
};

}  // namespace api

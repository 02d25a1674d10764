#include "api/desktop_proxy.h"

#include <algorithm>
#include <optional>

#include "api/address.h"
#include "base/locked.h"
#include "base/unstoppable.h"
#include "platform/desktop_proxy.h"

namespace api::http {

namespace {

using std::chrono::steady_clock;
using Question = unstoppable::Question<std::string>;

constexpr std::chrono::seconds kLongest{3};

/// The last look-up that took too long. While it goes on, the server that decides is silent, and no further
/// request waits for it.
Locked<std::optional<Question>>& late_question() {
  static Locked<std::optional<Question>> question;
  return question;
}

bool is_server_silent() {
  const auto late = late_question().lock_anyway();
  if (*late && (*late)->wait_until(steady_clock::now(), {})) late->reset();
  return late->has_value();
}

/// Behind some proxies only the proxy itself finds names. Without a number, the library that connects would
/// speak the old SOCKS 4, and desktops mean SOCKS 5.
std::string with_names_left_to_it(std::string proxy) {
  for (const std::string_view scheme : {"socks5://", "socks://"}) {
    if (proxy.starts_with(scheme)) return "socks5h://" + proxy.substr(scheme.size());
  }
  return proxy;
}

/// Nothing when the desktop doesn't tell in time.
std::optional<std::string> ask_desktop(const std::string& site, steady_clock::time_point deadline,
                                       std::stop_token stop) {
  if (is_server_silent()) return std::nullopt;
  auto question = Question::ask("proxy", [site](auto) { return platform::desktop_proxy(site); });
  if (!question.ok()) return std::nullopt;
  const auto end_of_patience = steady_clock::now() + kLongest;
  if (auto proxy = question->wait_until(std::min(deadline, end_of_patience), std::move(stop))) return proxy;
  if (steady_clock::now() >= end_of_patience) late_question().lock_anyway()->emplace(*std::move(question));
  return std::nullopt;
}

}  // namespace

std::optional<std::string> desktop_proxy(const std::string& url, steady_clock::time_point deadline,
                                         std::stop_token stop) {
  if (way_to(url) == Way::ThisComputer) return "";
  const std::string site = site_of(url);
  std::optional<std::string> proxy = ask_desktop(site, deadline, std::move(stop));
  if (!proxy || proxy->empty()) {
    if (std::string other = platform::environment_proxy(site); !other.empty()) proxy = std::move(other);
  }
  if (proxy) proxy = with_names_left_to_it(*std::move(proxy));
  return proxy;
}

}  // namespace api::http

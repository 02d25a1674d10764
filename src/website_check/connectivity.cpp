#include "website_check/connectivity.h"

#include <algorithm>
#include <cerrno>

#include "base/look_up.h"
#include "base/text.h"
#include "base/times.h"
#include "build_settings.h"

namespace website_check {

namespace {

using api::http::Answer;

constexpr std::chrono::seconds kLongest{6};
constexpr std::string_view kTestPage = "Microsoft Connect Test";
/// The page with some blanks.
constexpr uint64_t kLargestTestPage = 38;

std::optional<std::chrono::sys_seconds> time_of(const Answer& answer) {
  return times::parse_http_date(answer.header("Date").value_or(""));
}

std::optional<Answer> get(const api::http::Client& http, std::string url) {
  api::http::Outcome outcome = http.send(
      {.url = std::move(url), .longest = kLongest, .largest_answer = kLargestTestPage, .may_be_plain = true});
  auto* answer = std::get_if<Answer>(&outcome);
  return answer != nullptr ? std::optional(std::move(*answer)) : std::nullopt;
}

Connectivity read_test_page(const Answer& answer) {
  switch (answer.status) {
    case 301:
    case 302:
    case 303:
    case 307:
    case 308:
    case 511: return {.sign_in_page = true};
    case 200: break;
    default: return {};
  }
  // Longer than the page is another page; one that broke off may have been any.
  if (!answer.body.ok()) return {.sign_in_page = answer.body.error().system_error == EFBIG};
  if (text::trim(*answer.body) != kTestPage) return {.sign_in_page = true};
  return {.time = time_of(answer), .answered = true};
}

/// In plain http the service only sends on to its secure address, which no other place knows to say.
Connectivity ask_service(const api::http::Client& http, const api::ApiClient& service) {
  const std::string secure = service.request("/up").url;
  constexpr std::string_view kScheme = "https://";
  if (!secure.starts_with(kScheme)) return {};
  const std::optional<Answer> answer = get(http, "http://" + secure.substr(kScheme.size()));
  if (!answer || answer->header("Location") != secure) return {};
  return {.time = time_of(*answer), .answered = true};
}

/// Blockers lead names to this computer, where a web server of its own may answer.
bool leads_nowhere(const std::string& host, const std::stop_token& stop) {
  const auto addresses = look_up(host, stop);
  return addresses && !addresses->empty() && std::ranges::all_of(*addresses, &IpAddress::is_dead_end);
}

std::string test_address(const std::string& path) { return "http://" + std::string(kTestPageHost) + path; }

}  // namespace

Connectivity look_at_network(const api::http::Client& http, const api::ApiClient& service,
                             const std::stop_token& stop) {
  const std::optional<Answer> test_page = get(http, test_address("/connecttest.txt"));
  Connectivity seen = test_page ? read_test_page(*test_page) : Connectivity();
  if (seen.sign_in_page && leads_nowhere(kTestPageHost, stop)) seen = {};
  if (seen.time || seen.sign_in_page) return seen;
  const Connectivity told = ask_service(http, service);
  seen.time = told.time;
  seen.answered |= told.answered;
  return seen;
}

std::string sign_in_address() { return test_address("/redirect"); }

}  // namespace website_check

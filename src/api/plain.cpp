/*
 * Turns a failed exchange with a service into an error worded for whoever reads it. A usable
 * answer passes through accepted; anything else goes to the helpers before it, which word it for
 * the log, a page or a person. Messages with a code are made in with_reference, so the same code
 * stands in the log beside the technical reason. Two errno values in system_error, ECANCELED and
 * ENXIO, carry a stop and a missing service on to callers, who ask was_stopped and has_no_service
 * instead of reading the text.
 */
#include "api/plain.h"

#include <algorithm>
#include <cerrno>

#include "base/ids.h"
#include "base/logging.h"
#include "base/secrets.h"
#include "base/text.h"

namespace api::plain {

namespace {

std::string_view reason_phrase(int status) {
  switch (status) {
    case 100: return "Continue";
    case 101: return "Switching Protocols";
    case 102: return "Processing";
    case 200: return "OK";
    case 201: return "Created";
    case 202: return "Accepted";
    case 203: return "Non Authoritative Information";
    case 204: return "No Content";
    case 205: return "Reset Content";
    case 206: return "Partial Content";
    case 207: return "Multi-Status";
    case 208: return "Already Reported";
    case 226: return "IM Used";
    case 300: return "Multiple Choices";
    case 301: return "Moved Permanently";
    case 302: return "Found";
    case 303: return "See Other";
    case 304: return "Not Modified";
    case 305: return "Use Proxy";
    case 307: return "Temporary Redirect";
    case 308: return "Permanent Redirect";
    case 400: return "Bad Request";
    case 401: return "Unauthorized";
    case 402: return "Payment Required";
    case 403: return "Forbidden";
    case 404: return "Not Found";
    case 405: return "Method Not Allowed";
    case 406: return "Not Acceptable";
    case 407: return "Proxy Authentication Required";
    case 408: return "Request Timeout";
    case 409: return "Conflict";
    case 410: return "Gone";
    case 411: return "Length Required";
    case 412: return "Precondition Failed";
    case 413: return "Payload Too Large";
    case 414: return "URI Too Long";
    case 415: return "Unsupported Media Type";
    case 416: return "Range Not Satisfiable";
    case 417: return "Expectation Failed";
    case 418: return "I'm a teapot";
    case 421: return "Misdirected Request";
    case 422: return "Unprocessable Entity";
    case 423: return "Locked";
    case 424: return "Failed Dependency";
    case 425: return "Too Early";
    case 426: return "Upgrade Required";
    case 428: return "Precondition Required";
    case 429: return "Too Many Requests";
    case 431: return "Request Header Fields Too Large";
    case 451: return "Unavailable For Legal Reasons";
    case 500: return "Internal Server Error";
    case 501: return "Not Implemented";
    case 502: return "Bad Gateway";
    case 503: return "Service Unavailable";
    case 504: return "Gateway Timeout";
    case 505: return "HTTP Version Not Supported";
    case 506: return "Variant Also Negotiates";
    case 507: return "Insufficient Storage";
    case 508: return "Loop Detected";
    case 510: return "Not Extended";
    case 511: return "Network Authentication Required";
    default: return "<unknown status code>";
  }
}

/// Tells the beginning of what the service wrote, without the secrets that it may repeat.
AppError unexpected_status(std::string_view what_failed, const http::Answer& answer) {
  // The first limit bounds the work on an answer that may be megabytes long, the second bounds
  // what the message shows.
  constexpr std::size_t kLongestRead = 4096;
  constexpr std::size_t kLongestShown = 500;
  // A body that did not come whole counts as empty, so the message then has nothing after the
  // status and its colon.
  const std::string body = answer.body.ok() ? answer.body->substr(0, kLongestRead) : "";
  // The cut at 4096 bytes can split a character, so the text is made valid UTF-8 first. Secrets go
  // before the cut to 500, which could otherwise leave a piece of one that is no longer
  // recognised.
  const std::string shown = secrets::without_secrets(text::valid_utf8(body));
  return error::config(fmt::format("{} ({}): {}", what_failed, status_text(answer.status),
                                   text::first_characters(shown, kLongestShown)));
}

}  // namespace

// Six hex digits give 16 to the sixth, about 16.7 million codes: enough to find a log line, but no
// promise that a code never comes twice.
std::string reference() { return "QV-" + text::ascii_upper(ids::uuid().substr(0, 6)); }

std::string with_reference(std::string_view message, std::string_view context, std::string_view detail) {
  const std::string code = reference();
  logging::warn("{} {}: {}", code, context, detail);
  return fmt::format("{} Reference {}.", message, code);
}

std::string unreachable(std::string_view context, const http::Failure& failure) {
  // Returns before a code is made, so a missing service leaves no warning in the log.
  if (failure.kind == http::Failure::Kind::NoService) return std::string(kNoService);
  // A refused certificate has a message of its own; a timeout, a stop, a missing connection and a
  // broken one all share kUnreached.
  const bool refused = failure.kind == http::Failure::Kind::CertificateRefused;
  return with_reference(refused ? kNotTrusted : kUnreached, context, failure.reason);
}

std::string unreachable_quietly(std::string_view context, const http::Failure& failure) {
  // True for TimedOut, Stopped, NoConnection and Unreached. The other two kinds go on to
  // unreachable, which gives a refused certificate its code and a missing service its bare
  // sentence.
  const bool passes = failure.kind != http::Failure::Kind::CertificateRefused &&
                      failure.kind != http::Failure::Kind::NoService;
  if (!passes) return unreachable(context, failure);
  logging::info("{} was not reached: {}", context, failure.reason);
  return std::string(kUnreached);
}

std::string not_as_expected(std::string_view context, int status) {
  // A 404 gets a code and a warning in the log; a 503 falls through to a line of information and
  // the bare sentence.
  if (status < 500 || status > 599) return with_reference(kNotAsExpected, context, status_text(status));
  logging::info("{} answered {}", context, status_text(status));
  return std::string(kNotAsExpected);
}

std::string status_text(int status) { return fmt::format("{} {}", status, reason_phrase(status)); }

bool was_stopped(const AppError& failure) { return failure.system_error == ECANCELED; }

bool has_no_service(const AppError& failure) { return failure.system_error == ENXIO; }

AppError no_service() { return {error::Kind::Config, std::string(kNoService), ENXIO}; }

AppError network_error(const http::Failure& failure) {
  AppError told = error::config("Network error: " + failure.reason);
  // The text begins alike for every kind of failure, so these numbers are what was_stopped and
  // has_no_service go by.
  if (failure.kind == http::Failure::Kind::Stopped) told.system_error = ECANCELED;
  if (failure.kind == http::Failure::Kind::NoService) told.system_error = ENXIO;
  return told;
}

AppError unusable(std::string_view context, std::string_view detail) {
  return error::config(with_reference(kNotAsExpected, context, detail));
}

// Takes the outcome by value, so that a large body can be moved into the result instead of copied.
Result<http::Answer> accepted(http::Outcome outcome, std::string_view context, Reader reader,
                              std::initializer_list<int> also) {
  if (const auto* failure = std::get_if<http::Failure>(&outcome)) {
    if (reader == Reader::Page) return error::config(unreachable_quietly(context, *failure));
    // A stopped request goes to network_error even when a person asked, because only that way
    // keeps the ECANCELED by which the caller can tell a stop from a real failure.
    const bool is_plain = reader == Reader::Person && failure->kind != http::Failure::Kind::Stopped;
    return is_plain ? error::config(unreachable(context, *failure)) : network_error(*failure);
  }
  auto& answer = std::get<http::Answer>(outcome);
  // With 404 in `also`, a 404 comes back just like a success, so such a caller has to look at the
  // status itself.
  if (answer.is_success() || std::ranges::find(also, answer.status) != also.end()) return std::move(answer);
  if (reader == Reader::Log) return unexpected_status(context, answer);
  if (reader == Reader::Page) return error::config(not_as_expected(context, answer.status));
  // Unlike a page, a person gets a code even for a 503.
  return unusable(context, status_text(answer.status));
}

}  // namespace api::plain

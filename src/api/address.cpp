/*
 * Splits web addresses with libcurl's URL parser and tells how a request would travel and which
 * host, site or port is meant. take_apart() parses, part() copies one piece out, and the public
 * functions build on these two. An address that can't be parsed ends as Refused or as an empty
 * string, not as an error.
 */
#include "api/address.h"

#include <cstdlib>
#include <curl/curl.h>
#include <memory>

#include "base/panic.h"
#include "base/text.h"

namespace api::http {

namespace {

struct FreeUrl {
  void operator()(CURLU* url) const { curl_url_cleanup(url); }
};
using Url = std::unique_ptr<CURLU, FreeUrl>;

/// nullptr when the address can't be read.
Url take_apart(const std::string& address, unsigned how) {
  Url url(curl_url());
  if (url == nullptr) panic("No address can be read on this computer");
  if (curl_url_set(url.get(), CURLUPART_URL, address.c_str(), how) != CURLUE_OK) url.reset();
  return url;
}

std::string part(const Url& url, CURLUPart which, unsigned how = CURLU_DEFAULT_PORT) {
  char* text = nullptr;
  if (curl_url_get(url.get(), which, &text, how) != CURLUE_OK) return "";
  const std::string copy = text;
  curl_free(text);
  return copy;
}

}  // namespace

Way way_to(const std::string& url) {
  // No scheme is guessed here, so "example.org" alone can't be parsed and is refused.
  const Url parts = take_apart(url, 0);
  if (parts == nullptr) return Way::Refused;
  const std::string scheme = part(parts, CURLUPART_SCHEME);
  const std::string host = text::ascii_lower(part(parts, CURLUPART_HOST));
  if (host == "127.0.0.1" || host == "[::1]" || host == "localhost") {
    return scheme == "http" || scheme == "https" ? Way::ThisComputer : Way::Refused;
  }
  if (scheme == "https") return Way::Secure;
  return scheme == "http" ? Way::Plain : Way::Refused;
}

bool is_safe_address(const std::string& url) {
  const Way way = way_to(url);
  return way == Way::ThisComputer || way == Way::Secure;
}

bool is_made_up(const std::string& url) { return host_of(url).ends_with(".quelvane.invalid"); }

std::string host_of(const std::string& address) {
  const Url parts = take_apart(address, 0);
  return parts == nullptr ? "" : text::ascii_lower(part(parts, CURLUPART_HOST));
}

std::string site_of(const std::string& address) {
  const Url parts = take_apart(address, 0);
  if (parts == nullptr) return "";
  for (const CURLUPart inner :
       {CURLUPART_USER, CURLUPART_PASSWORD, CURLUPART_PATH, CURLUPART_QUERY, CURLUPART_FRAGMENT})
    curl_url_set(parts.get(), inner, nullptr, 0);
  return part(parts, CURLUPART_URL, CURLU_NO_DEFAULT_PORT);
}

std::string port_of(const std::string& address) {
  // With a guessed scheme, "proxy.example:3128" gives "3128", and "proxy.example" gives "80", the
  // default port of the guessed http.
  const Url parts = take_apart(address, CURLU_GUESS_SCHEME);
  return parts == nullptr ? "" : part(parts, CURLUPART_PORT);
}

std::string configured_address(const char* variable, std::string_view otherwise) {
  const char* set = std::getenv(variable);
  // A value that is blank, not UTF-8 or made of slashes alone counts as unset.
  std::string_view url = set != nullptr && text::is_valid_utf8(set) ? text::trim(set) : "";
  while (url.ends_with('/')) url.remove_suffix(1);
  return std::string(url.empty() ? otherwise : url);
}

std::string query_value(const std::string& text) {
  char* escaped = curl_easy_escape(nullptr, text.data(), static_cast<int>(text.size()));
  if (escaped == nullptr) panic("No address can be written on this computer");
  std::string value = escaped;
  curl_free(escaped);
  return value;
}

}  // namespace api::http

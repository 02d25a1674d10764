/*
 * Fetches a person's picture and turns it into text that a page can show by itself.
 * avatar_data_url() sets the limits of the request and leaves the judging to as_data_url(), which
 * takes the type from the answer's header and not from the bytes. Whatever goes wrong gives
 * nothing, without a reason.
 */
#include "sign_in/avatar.h"

#include <algorithm>
#include <array>

#include "base/base64.h"
#include "base/text.h"

namespace sign_in {

namespace {

// 524288 bytes, which become 699052 characters in base64.
constexpr uint64_t kLargestPicture = 512 * 1024;
// In lower case, as shown_type() lowers what it compares with them.
constexpr std::array<std::string_view, 4> kShown = {"image/png", "image/jpeg", "image/gif", "image/webp"};

/// "image/png" of "Image/PNG; charset=binary"; empty when the pages don't show it.
std::string shown_type(std::string_view content_type) {
  const std::string type = text::ascii_lower(text::trim(content_type.substr(0, content_type.find(';'))));
  return std::find(kShown.begin(), kShown.end(), type) != kShown.end() ? type : "";
}

}  // namespace

std::optional<std::string> avatar_data_url(const api::http::Client& client, const std::string& address,
                                           std::stop_token stop) {
  if (!address.starts_with("https://")) return std::nullopt;
  const api::http::Outcome outcome = client.send({.url = address,
                                                  .longest = std::chrono::seconds(8),
                                                  .largest_answer = kLargestPicture,
                                                  .follow_redirects = true,
                                                  .stop = std::move(stop)});
  const auto* answer = std::get_if<api::http::Answer>(&outcome);
  return answer != nullptr ? as_data_url(*answer) : std::nullopt;
}

std::optional<std::string> as_data_url(const api::http::Answer& picture) {
  const std::string type = shown_type(picture.header("Content-Type").value_or(""));
  // A missing header has left the type empty. The body is asked whether it is ok before it is
  // looked into.
  if (!picture.is_success() || type.empty() || !picture.body.ok() || picture.body->empty())
    return std::nullopt;
  return "data:" + type + ";base64," + base64::encode(*picture.body);
}

}  // namespace sign_in

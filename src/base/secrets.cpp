#include "base/secrets.h"

#include <algorithm>

#include "base/text_scanning.h"

namespace secrets {

namespace {

using text::end_of_run;
using text::end_of_word;
using text::is_one_of;
using text::white_space;

std::string without_device_tokens(std::string_view text) {
  std::string shown;
  std::size_t done = 0;
  for (std::size_t at = text.find(kDeviceTokenPrefix); at != std::string_view::npos;
       at = text.find(kDeviceTokenPrefix, done)) {
    shown.append(text.substr(done, at - done)).append("[token]");
    done = end_of_run(text, at + kDeviceTokenPrefix.size(), text::is_ascii_letter_or_digit);
  }
  return shown.append(text.substr(done));
}

/// A numbered token is "12|" and at least 20 letters and digits.
std::string without_numbered_tokens(std::string_view text) {
  constexpr std::size_t kShortestToken = 20;
  std::string shown;
  std::size_t done = 0;
  for (std::size_t bar = text.find('|'); bar != std::string_view::npos; bar = text.find('|', bar + 1)) {
    std::size_t number = bar;
    while (number > done && text::is_ascii_digit(text[number - 1])) --number;
    const std::size_t end = end_of_run(text, bar + 1, text::is_ascii_letter_or_digit);
    if (number == bar || end - (bar + 1) < kShortestToken) continue;
    shown.append(text.substr(done, number - done)).append("[token]");
    done = end;
  }
  return shown.append(text.substr(done));
}

/// Whether a word is "bearer", or ends with it as `"Authorization":"Bearer` does.
bool announces_token(std::string_view word) {
  constexpr std::string_view kBearer = "bearer";
  if (word.size() < kBearer.size()) return false;
  const std::size_t start = word.size() - kBearer.size();
  return text::same_ignoring_case(word.substr(start), kBearer) &&
         (start == 0 || !text::is_ascii_letter_or_digit(word[start - 1]));
}

std::string without_bearer_tokens(std::string_view text) {
  std::string shown;
  bool after_bearer = false;
  for (std::size_t at = 0; at < text.size();) {
    if (const std::size_t blank = white_space(text, at); blank > 0) {
      shown += text.substr(at, blank);
      at += blank;
      continue;
    }
    const std::size_t end = end_of_word(text, at);
    const std::string_view word = text.substr(at, end - at);
    shown += after_bearer ? "[token]" : word;
    after_bearer = !after_bearer && announces_token(word);
    at = end;
  }
  return shown;
}

struct Part {
  std::size_t start;
  std::size_t end;
};

/// The value that begins at `at`. In quotation marks, which may be escaped themselves, it may hold blanks.
Part value_at(std::string_view text, std::size_t at) {
  const bool escaped = at < text.size() && text[at] == '\\';
  const std::size_t start = at + (escaped ? 2 : 1);
  if (start < text.size() && is_one_of(text[start - 1], "'\"") && white_space(text, start) == 0) {
    const char mark = text[start - 1];
    for (std::size_t end = text.find(mark, start); end != std::string_view::npos;
         end = text.find(mark, end + 1)) {
      if ((text[end - 1] == '\\') == escaped) return {start, escaped ? end - 1 : end};
    }
    return {start, end_of_word(text, start)};
  }
  std::size_t end = at;
  while (end < text.size() && white_space(text, end) == 0 && !is_one_of(text[end], "'\"&")) ++end;
  return {at, end};
}

/// Hides the values of parameters: password=x, password="x y" and "password": "x".
std::string without_secret_parameters(std::string_view text) {
  constexpr std::string_view kNames[] = {"password", "passwd", "secret", "token",
                                         "api_key",  "apikey", "api-key"};
  const std::string lowered = text::ascii_lower(text);
  std::string shown;
  std::size_t done = 0;
  for (std::size_t at = text.find_first_of("=:"); at != std::string_view::npos;
       at = text.find_first_of("=:", std::max(at + 1, done))) {
    std::string_view name = std::string_view(lowered).substr(done, at - done);
    std::size_t start_of_value = at + 1;
    const bool is_json = text[at] == ':';
    if (is_json) {
      if (!name.ends_with('"')) continue;
      name.remove_suffix(name.ends_with("\\\"") ? 2 : 1);
      start_of_value = end_of_run(text, start_of_value, [](char c) { return c == ' '; });
      if (start_of_value == text.size() || !is_one_of(text[start_of_value], "\\\"")) continue;
    }
    // In JSON a "code" tells what went wrong.
    const bool is_secret = std::any_of(std::begin(kNames), std::end(kNames),
                                       [&](auto known) { return name.ends_with(known); }) ||
                           (!is_json && name.ends_with("code"));
    if (!is_secret) continue;
    const auto [start, end] = value_at(text, start_of_value);
    const std::string_view value = text.substr(start, end - start);
    // What the other passes hide better.
    if (value.starts_with("[token]") || text::same_ignoring_case(value, "bearer")) continue;
    shown.append(text.substr(done, start - done)).append("[removed]");
    done = end;
  }
  return shown.append(text.substr(done));
}

/// Hides who logs in where: "https://anna:secret@example.org".
std::string without_logins(std::string_view text) {
  constexpr std::string_view kAfterScheme = "://";
  std::string shown;
  std::size_t done = 0;
  for (std::size_t at = text.find(kAfterScheme); at != std::string_view::npos;
       at = text.find(kAfterScheme, at + 1)) {
    const std::size_t start = at + kAfterScheme.size();
    std::size_t end = start;
    while (end < text.size() && white_space(text, end) == 0 && !is_one_of(text[end], "/?#\"'<>")) ++end;
    const std::size_t length = text.substr(start, end - start).rfind('@');
    if (length == std::string_view::npos) continue;
    shown.append(text.substr(done, start - done)).append("[removed]");
    done = start + length;
  }
  return shown.append(text.substr(done));
}

}  // namespace

std::string without_secrets(std::string_view text) {
  return without_logins(
      without_bearer_tokens(without_secret_parameters(without_numbered_tokens(without_device_tokens(text)))));
}

}  // namespace secrets

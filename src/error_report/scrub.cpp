#include "error_report/scrub.h"

#include <algorithm>
#include <fmt/format.h>
#include <optional>
#include <span>
#include <vector>

#include "base/text.h"

namespace error_report {

namespace {

bool is_letter_or_digit(char c) { return text::is_ascii_letter(c) || text::is_ascii_digit(c); }
bool is_one_of(char c, std::string_view characters) { return characters.find(c) != std::string_view::npos; }
bool is_slash(char c) { return c == '/' || c == '\\'; }

/// How many bytes of white space stand at `at`: one character or none.
std::size_t white_space(std::string_view text, std::size_t at) {
  std::size_t next = at;
  return at < text.size() && text::is_white_space(text::next_character(text, next)) ? next - at : 0;
}

/// Where the run of bytes that belong together, from `at` on, ends.
template <class Belongs>
std::size_t end_of_run(std::string_view text, std::size_t at, Belongs belongs) {
  while (at < text.size() && belongs(text[at])) ++at;
  return at;
}

std::size_t end_of_word(std::string_view text, std::size_t at) {
  while (at < text.size() && white_space(text, at) == 0) ++at;
  return at;
}

// Secrets

std::string without_device_tokens(std::string_view text) {
  std::string shown;
  std::size_t done = 0;
  for (std::size_t at = text.find(kDeviceTokenPrefix); at != std::string_view::npos;
       at = text.find(kDeviceTokenPrefix, done)) {
    shown.append(text.substr(done, at - done)).append("[token]");
    done = end_of_run(text, at + kDeviceTokenPrefix.size(), is_letter_or_digit);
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
    const std::size_t end = end_of_run(text, bar + 1, is_letter_or_digit);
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
         (start == 0 || !is_letter_or_digit(word[start - 1]));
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

std::string without_secrets(std::string_view text) {
  return without_logins(
      without_bearer_tokens(without_secret_parameters(without_numbered_tokens(without_device_tokens(text)))));
}

// E-mail addresses

/// Whether a name has a dot inside and at least two letters, and nothing else, behind its last one.
bool is_domain(std::string_view name) {
  const std::size_t dot = name.rfind('.');
  if (dot == std::string_view::npos || dot == 0) return false;
  const std::string_view last = name.substr(dot + 1);
  return last.size() >= 2 && std::all_of(last.begin(), last.end(), text::is_ascii_letter);
}

std::string without_email_addresses(std::string_view text) {
  std::string shown;
  std::size_t done = 0;
  for (std::size_t at = text.find('@'); at != std::string_view::npos; at = text.find('@', at + 1)) {
    std::size_t start = at;
    while (start > done && (is_letter_or_digit(text[start - 1]) || is_one_of(text[start - 1], "._%+-")))
      --start;
    std::size_t end =
        end_of_run(text, at + 1, [](char c) { return is_letter_or_digit(c) || is_one_of(c, ".-"); });
    while (end > at + 1 && is_one_of(text[end - 1], ".-")) --end;
    if (start == at || !is_domain(text.substr(at + 1, end - (at + 1)))) continue;
    shown.append(text.substr(done, start - done)).append("[email]");
    done = end;
  }
  return shown.append(text.substr(done));
}

// Web addresses

bool starts_web_address(std::string_view text, std::size_t at) {
  const std::string_view rest = text.substr(at);
  return rest.starts_with("http://") || rest.starts_with("https://");
}

std::size_t end_of_web_address(std::string_view text, std::size_t at) {
  while (at < text.size() && white_space(text, at) == 0 && !is_one_of(text[at], "\"'<>")) ++at;
  return at;
}

/// Cuts web addresses at their query or fragment.
std::string without_queries(std::string_view text) {
  std::string shown;
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t start = std::min(text.find("http", at), text.size());
    shown += text.substr(at, start - at);
    if (starts_web_address(text, start)) {
      at = end_of_web_address(text, start);
      const std::string_view address = text.substr(start, at - start);
      shown += address.substr(0, address.find_first_of("?#"));
    } else {
      at = std::min(start + 1, text.size());
      shown += text.substr(start, at - start);
    }
  }
  return shown;
}

// File paths

constexpr std::string_view kHomes[] = {"/home/", "/Users/"};

/// The length of what a path of a kind that we hide begins with: "\\" of a network path, "C:\" of a drive
/// path, or the folder of all homes. 0 where no such path starts.
std::size_t path_head(std::string_view text, std::size_t at) {
  const std::string_view rest = text.substr(at);
  if (rest.starts_with("\\\\")) {
    return rest.size() > 2 && white_space(rest, 2) == 0 && !is_one_of(rest[2], ".?") ? 2 : 0;
  }
  if (text::is_ascii_letter(rest[0])) {
    const bool inside_word = at > 0 && is_letter_or_digit(text[at - 1]);
    return rest.size() > 2 && rest[1] == ':' && is_slash(rest[2]) && !inside_word ? 3 : 0;
  }
  for (const std::string_view home : kHomes) {
    if (rest.starts_with(home) && white_space(rest, home.size()) == 0) return home.size();
  }
  return 0;
}

/// A path may hold blanks, so it ends only where another character or another path shows that it does.
std::size_t end_of_path(std::string_view text, std::size_t start, std::size_t head) {
  const bool below_homes = text[start] == '/';
  std::size_t end = start + head;
  for (; end < text.size() && !is_one_of(text[end], "\n\r\"'()*:<>?|"); ++end) {
    const bool last_of_word = end + 1 == text.size() || white_space(text, end + 1) > 0;
    if (is_one_of(text[end], ";,") && last_of_word) break;
    if (text::is_ascii_letter(text[end]) && path_head(text, end) > 0) break;
    if (below_homes && text[end] == '/' && is_one_of(text[end - 1], " \t,;")) break;
  }
  while (is_one_of(text[end - 1], " \t.")) --end;
  return end;
}

/// "(.pdf)", from the first word of the path's last part that ends like the name of a file.
std::string extension(std::string_view path) {
  constexpr std::size_t kLongest = 8;
  const std::string_view name = path.substr(path.find_last_of("/\\") + 1);
  for (std::size_t at = 0; at < name.size();) {
    const std::size_t end = end_of_word(name, at);
    const std::string_view word = name.substr(at, end - at);
    at = end + white_space(name, end);
    const std::size_t dot = word.rfind('.');
    if (dot == std::string_view::npos) continue;
    const std::string_view ending = word.substr(dot + 1);
    const bool is_file_ending = !ending.empty() && ending.size() <= kLongest &&
                                std::all_of(ending.begin(), ending.end(), is_letter_or_digit);
    if (is_file_ending) return fmt::format("(.{})", text::ascii_lower(ending));
  }
  return "";
}

std::vector<std::string_view> components(std::string_view path) {
  std::vector<std::string_view> parts;
  for (std::size_t at = 0; at < path.size(); ++at) {
    const std::size_t end = end_of_run(path, at, [](char c) { return !is_slash(c); });
    if (end > at) parts.push_back(path.substr(at, end - at));
    at = end;
  }
  return parts;
}

/// What a path shows of its parts below somebody's home: the first folder and the extension. A home itself
/// has no extension, since its name may be "anna.smith".
std::string shown_below_home(std::string_view path, std::span<const std::string_view> parts, char slash) {
  std::string shown;
  if (parts.size() > 1) (shown += slash) += parts.front();
  if (!parts.empty()) (shown += slash) += "…" + extension(path);
  return shown;
}

bool is_own_data(std::span<const std::string_view> below_home) {
  return below_home.size() > 2 && text::same_ignoring_case(below_home[0], "appdata") &&
         (text::same_ignoring_case(below_home[2], "quelvane") ||
          text::same_ignoring_case(below_home[2], "quelvane.desktop"));
}

std::string shown_drive_path(std::string_view path) {
  const std::vector<std::string_view> parts = components(path);
  const std::string drive(parts[0]);
  const auto is_users = [](std::string_view part) { return text::same_ignoring_case(part, "users"); };
  if (parts.size() > 1 && is_users(parts[1])) {
    const auto below_home = std::span(parts).subspan(std::min<std::size_t>(3, parts.size()));
    std::string shown = drive + "\\Users\\…";
    if (!is_own_data(below_home)) return shown + shown_below_home(path, below_home, '\\');
    for (const std::string_view part : below_home) shown.append("\\").append(part);
    return shown;
  }
  // "Program Files (x86)" is among them, since a path ends at a bracket.
  constexpr std::string_view kSystemFolders[] = {"windows", "programdata", "program files"};
  const bool is_system = parts.size() > 1 &&
                         std::any_of(std::begin(kSystemFolders), std::end(kSystemFolders),
                                     [&](auto folder) { return text::same_ignoring_case(parts[1], folder); });
  if (is_system && std::none_of(parts.begin(), parts.end(), is_users)) return std::string(path);
  return drive + "\\…" + extension(path);
}

/// How a path may appear in a report.
std::string shown(std::string_view path) {
  if (path.starts_with('\\')) return "\\\\…" + extension(path);
  if (!path.starts_with('/')) return shown_drive_path(path);
  const std::vector<std::string_view> parts = components(path);
  if (parts.size() < 2) return std::string(path);
  return fmt::format("/{}/…{}", parts[0], shown_below_home(path, std::span(parts).subspan(2), '/'));
}

std::string without_personal_paths(std::string_view text) {
  std::string result;
  std::size_t end_of_address = 0;
  for (std::size_t at = 0; at < text.size();) {
    if (at >= end_of_address && starts_web_address(text, at)) end_of_address = end_of_web_address(text, at);
    const std::size_t head = path_head(text, at);
    const bool is_page = at < end_of_address && text[at] == '/';  // "https://example.org/home/news"
    if (head == 0 || is_page) {
      result += text[at++];
      continue;
    }
    const std::size_t end = end_of_path(text, at, head);
    result += shown(text.substr(at, end - at));
    at = end;
  }
  return result;
}

}  // namespace

std::string scrub(std::string_view text) {
  return without_personal_paths(without_queries(without_email_addresses(without_secrets(text))));
}

}  // namespace error_report

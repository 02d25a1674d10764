#include "error_report/scrub.h"

#include <algorithm>
#include <fmt/format.h>
#include <span>
#include <vector>

#include "base/secrets.h"
#include "base/text.h"
#include "base/text_scanning.h"

namespace error_report {

namespace {

using text::end_of_run;
using text::end_of_word;
using text::is_one_of;
using text::is_slash;
using text::white_space;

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
    while (start > done &&
           (text::is_ascii_letter_or_digit(text[start - 1]) || is_one_of(text[start - 1], "._%+-")))
      --start;
    std::size_t end = end_of_run(
        text, at + 1, [](char c) { return text::is_ascii_letter_or_digit(c) || is_one_of(c, ".-"); });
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

/// First folders below which no person's files lie, and places among them where they do.
constexpr std::string_view kSystemFolders[] = {"bin",   "boot",   "dev", "etc",          "lib",     "lib32",
                                               "lib64", "libx32", "opt", "proc",         "sbin",    "snap",
                                               "sys",   "usr",    "var", "Applications", "Library", "System"};
constexpr std::string_view kPlacesAmongThem[] = {"/var/tmp/", "/dev/shm/"};

bool is_home(std::string_view path) {
  return std::ranges::any_of(kHomes, [&](auto home) { return path.starts_with(home); });
}

/// The length of what a path outside homes and system folders shows, such as "/media/". 0 where none starts.
std::size_t place_head(std::string_view text, std::size_t at) {
  const std::string_view rest = text.substr(at);
  for (const std::string_view place : kPlacesAmongThem) {
    if (rest.starts_with(place)) return place.size();
  }
  const std::string_view before = text.substr(0, at);
  const bool inside =
      at > 0 && (text::is_ascii_letter_or_digit(before.back()) || is_one_of(before.back(), "/\\.-_~<"));
  if (inside && !before.ends_with("file://")) return 0;
  const std::size_t end = end_of_run(rest, 1, [](char c) {
    return text::is_ascii_letter_or_digit(c) || is_one_of(c, " .-_") || static_cast<unsigned char>(c) >= 0x80;
  });
  const std::string_view folder = rest.substr(1, end - 1);
  if (folder.empty() || end == rest.size() || rest[end] != '/') return 0;
  if (folder.front() == ' ' || folder.back() == ' ') return 0;  // two paths, or none
  return std::ranges::count(kSystemFolders, folder) > 0 ? 0 : end + 1;
}

/// The length of what a path of a kind that we hide begins with: "\\" of a network path, "C:\" of a drive
/// path, or the folder of all homes or another first folder. 0 where no such path starts.
std::size_t path_head(std::string_view text, std::size_t at) {
  const std::string_view rest = text.substr(at);
  if (rest.starts_with("\\\\")) {
    return rest.size() > 2 && white_space(rest, 2) == 0 && !is_one_of(rest[2], ".?") ? 2 : 0;
  }
  if (text::is_ascii_letter(rest[0])) {
    const bool inside_word = at > 0 && text::is_ascii_letter_or_digit(text[at - 1]);
    return rest.size() > 2 && rest[1] == ':' && is_slash(rest[2]) && !inside_word ? 3 : 0;
  }
  for (const std::string_view home : kHomes) {
    if (rest.starts_with(home) && white_space(rest, home.size()) == 0) return home.size();
  }
  const std::size_t head = rest[0] == '/' ? place_head(text, at) : 0;
  return head > 0 && head < rest.size() && white_space(rest, head) == 0 ? head : 0;
}

/// A path may hold blanks, so it ends only where another character or another path shows that it does.
std::size_t end_of_path(std::string_view text, std::size_t start, std::size_t head) {
  const bool has_no_drive = text[start] == '/';
  std::size_t end = start + head;
  for (; end < text.size() && !is_one_of(text[end], "\n\r\"'()*:<>?|"); ++end) {
    const bool last_of_word = end + 1 == text.size() || white_space(text, end + 1) > 0;
    if (is_one_of(text[end], ";,") && last_of_word) break;
    if (text::is_ascii_letter(text[end]) && path_head(text, end) > 0) break;
    if (has_no_drive && text[end] == '/' && is_one_of(text[end - 1], " \t,;")) break;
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
                                std::all_of(ending.begin(), ending.end(), text::is_ascii_letter_or_digit);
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

/// How a path may appear in a report. `head` is the length of what it begins with.
std::string shown(std::string_view path, std::size_t head) {
  if (path.starts_with('\\')) return "\\\\…" + extension(path);
  if (!path.starts_with('/')) return shown_drive_path(path);
  if (!is_home(path)) return std::string(path.substr(0, head)) + "…" + extension(path);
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
    result += shown(text.substr(at, end - at), head);
    at = end;
  }
  return result;
}

}  // namespace

std::string scrub(std::string_view text) {
  return without_personal_paths(without_queries(without_email_addresses(secrets::without_secrets(text))));
}

}  // namespace error_report

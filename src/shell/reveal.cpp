/*
 * Checks paths that came as text and keeps a table of paths that pages have listed. open() trims
 * its text, strips the quotes, lets is_local() judge the form and only then looks at the disk; on
 * this system it ends in an error even when both checks pass. It doesn't replace variables, so a
 * caller who wants that calls expand_variables() first. remember() and listed() share one table
 * behind its lock.
 */
#include "shell/reveal.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "base/locked.h"
#include "base/text.h"

namespace reveal {

namespace {

// Kind, then id, then path.
Locked<std::unordered_map<std::string, Listed>> all_listed;

// Refuses control characters, 127 to 159 among them, and the ASCII signs in the list; separators
// pass. The cast to char is reached only below 127, so it loses nothing.
bool may_stand_in_path(char32_t character) {
  return character >= 32 && (character < 127 || character > 159) &&
         (character > 127 ||
          std::string_view("\"*:<>?|").find(static_cast<char>(character)) == std::string_view::npos);
}

// A file counts at once; otherwise the path is cut from its end until a folder is left.
// "C:/a/gone/x.txt" passes when only "C:/a" exists. The root is its own parent, which ends the
// climb.
bool something_is_there(std::filesystem::path path) {
  std::error_code unreadable;
  if (std::filesystem::is_regular_file(path, unreadable)) return true;
  while (!std::filesystem::is_directory(path, unreadable)) {
    if (!path.has_parent_path() || path.parent_path() == path) return false;
    path = path.parent_path();
  }
  return true;
}

}  // namespace

bool is_local(std::string_view path) {
  if (path.size() < 3 || !text::is_ascii_letter(path[0]) || path[1] != ':') return false;
  if (path[2] != '\\' && path[2] != '/') return false;
  // Begins behind the drive's colon, since a colon is refused from here on.
  for (std::size_t at = 2; at < path.size();) {
    if (!may_stand_in_path(text::next_character(path, at))) return false;
  }
  const std::filesystem::path whole(path);
  return std::ranges::find(whole, "..") == whole.end();
}

std::string expand_variables(std::string_view path) {
  std::string expanded;
  for (;;) {
    const auto first = path.find('%');
    const auto second = first == std::string_view::npos ? first : path.find('%', first + 1);
    if (second == std::string_view::npos) return expanded.append(path);
    const std::string name(path.substr(first + 1, second - first - 1));
    const char* const value = std::getenv(name.c_str());
    const bool known = value != nullptr && text::is_valid_utf8(value);
    // For a name that stands for nothing, only its first percent sign is passed over, so the
    // second may still open a name: "50%/%HOME%" first gives "50%", then reads on at "/%HOME%".
    // Values put in are not searched again.
    expanded.append(path.substr(0, known ? first : first + 1)).append(known ? value : "");
    path.remove_prefix((known ? second : first) + 1);
  }
}

Result<> open(std::string_view path) {
  path = text::trim(path);
  const auto first = path.find_first_not_of('"');
  // A text of nothing but quotes becomes empty, which is_local() refuses.
  path = first == std::string_view::npos ? "" : path.substr(first, path.find_last_not_of('"') - first + 1);
  if (!is_local(path)) return error::config("That is not a folder on this computer.");
  if (!something_is_there(path)) return error::config("Its folder is no longer there.");
  return error::config("Opening a folder is for Windows.");
}

void remember(std::string_view kind, Listed paths) {
  (*all_listed.lock_anyway())[std::string(kind)] = std::move(paths);
}

std::optional<std::string> listed(std::string_view kind, std::string_view id) {
  const auto all = all_listed.lock_anyway();
  const auto of_kind = all->find(std::string(kind));
  if (of_kind == all->end()) return std::nullopt;
  const auto found = of_kind->second.find(std::string(id));
  // Copied while the lock is held, since remember() may replace the whole list right afterwards.
  return found == of_kind->second.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace reveal

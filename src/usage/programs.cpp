/*
 * Gives programs their keys, and the plain names shown while nothing better is known. network_key
 * sorts a name from the record of network use into a program's path, a store app or a part of
 * Windows. default_name turns a key back into words by its prefix, so the two must agree on the
 * prefixes.
 */
#include "usage/programs.h"

#include <algorithm>

#include "base/text.h"

namespace usage {

namespace {

using db::AppKind;

/// "Name_8wekyb3d8bbwe"
bool is_package(std::string_view name) {
  constexpr std::size_t kPublisher = 13;
  const std::size_t line = name.rfind('_');
  if (line == std::string_view::npos || line == 0) return false;
  const std::string_view publisher = name.substr(line + 1);
  return publisher.size() == kPublisher && std::ranges::all_of(publisher, text::is_ascii_letter_or_digit);
}

std::string package_name(std::string_view package) {
  package = package.substr(0, package.rfind('_'));
  // Only the first dot parts the maker from the app: "maker.app.beta" becomes "app.beta", while
  // "maker." stays whole.
  const std::size_t dot = package.find('.');
  const bool has_maker = dot != std::string_view::npos && dot + 1 < package.size();
  return std::string(has_maker ? package.substr(dot + 1) : package);
}

std::string service_names(std::string_view services) {
  std::string names;
  for (const char c : services) {
    if (c == '+') names += ", ";
    else names += c;
  }
  return names;
}

std::string windows_part(std::string_view name) {
  if (name == "none") return "Not given to an app by Windows";
  name = text::trim(name);
  return (name == "system" ? "System" : std::string(name)) + " (Windows)";
}

std::string file_name(std::string_view path) {
  path = path.substr(path.find_last_of("\\/") + 1);
  if (path.ends_with(".exe") || path.ends_with(".EXE")) path.remove_suffix(4);
  return std::string(path);
}

}  // namespace

ProgramKey network_key(std::string_view name, const Devices& devices) {
  name = text::trim(name);
  if (name.empty()) return {"win:none", AppKind::Windows, {}};
  const std::string lower = text::lower(name);
  if (lower.starts_with("\\device\\")) {
    for (const auto& [device, drive] : devices) {
      // The backslash must follow, or "\device\harddiskvolume3" would also match a path on
      // "\device\harddiskvolume31".
      if (!lower.starts_with(device) || !lower.substr(device.size()).starts_with('\\')) continue;
      const std::string path = drive + lower.substr(device.size());
      return {path, AppKind::Program, path};
    }
    return {lower, AppKind::Program, {}};
  }
  // A path can end like a package too, so a name with a backslash is never taken for one.
  if (name.find('\\') == std::string_view::npos && is_package(name))
    return {"pkg:" + lower, AppKind::StoreApp, {}};
  if (lower.size() >= 2 && lower[1] == ':') return {lower, AppKind::Program, lower};
  return {"win:" + lower, AppKind::Windows, {}};
}

std::string default_name(std::string_view key) {
  // substr throws past the end, so the min gives a key shorter than a prefix an empty rest.
  const std::string_view rest = key.substr(std::min<std::size_t>(key.size(), 4));
  if (key.starts_with("pkg:")) return package_name(rest);
  if (key.starts_with("svc:")) return service_names(rest);
  if (key.starts_with("win:")) return windows_part(rest);
  return file_name(key);
}

bool lies_in_folder(std::string_view path, std::string_view folder) {
  while (folder.ends_with('\\')) folder.remove_suffix(1);
  // With the backslash added, "c:\windows" holds "c:\windows\app.exe" but not
  // "c:\windows.old\app.exe".
  return !folder.empty() && text::lower(path).starts_with(text::lower(folder) + '\\');
}

}  // namespace usage

/*
 * Decides from a path, and where that isn't enough from a file's first four bytes, what a scan
 * enters, looks at or treats as part of the system. The last name or its extension is cut out of
 * the path and compared with fixed lists and with those that the platform gives. name_decides()
 * and both forms of quick_scan_wants() rest on the same test of the extension, so a caller may
 * leave out the bytes whenever name_decides() is true.
 */
#include "engine/path_rules.h"

#include <algorithm>
#include <array>
#include <span>
#include <string>
#include <unordered_set>

#include "base/files.h"
#include "base/text.h"
#include "platform/mounts.h"
#include "platform/scan_places.h"

namespace engine {

namespace {

using namespace std::string_view_literals;

// Kept apart from kHarmful, by which a quick scan goes: "zip" stands in both, "gz" only here.
constexpr std::array kArchives = {"7z"sv,  "gz"sv,  "xz"sv,  "zip"sv, "rar"sv, "cab"sv, "iso"sv,
                                  "tar"sv, "tgz"sv, "bz2"sv, "arj"sv, "lzh"sv, "ace"sv};

/// What can do harm once it is opened, on any system: files travel.
constexpr std::array kHarmful = {
    "exe"sv,  "dll"sv,    "scr"sv,    "com"sv,  "pif"sv,     "cpl"sv,         "sys"sv,  "ocx"sv, "msi"sv,
    "msp"sv,  "msix"sv,   "appx"sv,   "bat"sv,  "cmd"sv,     "ps1"sv,         "psm1"sv, "vbs"sv, "vbe"sv,
    "js"sv,   "jse"sv,    "wsf"sv,    "wsh"sv,  "hta"sv,     "lnk"sv,         "jar"sv,  "reg"sv, "docm"sv,
    "dotm"sv, "xlsm"sv,   "xltm"sv,   "xlam"sv, "pptm"sv,    "potm"sv,        "ppam"sv, "zip"sv, "rar"sv,
    "7z"sv,   "iso"sv,    "img"sv,    "cab"sv,  "dmg"sv,     "pkg"sv,         "mpkg"sv, "xip"sv, "dylib"sv,
    "so"sv,   "bundle"sv, "plugin"sv, "kext"sv, "command"sv, "tool"sv,        "sh"sv,   "zsh"sv, "bash"sv,
    "csh"sv,  "py"sv,     "pl"sv,     "rb"sv,   "scpt"sv,    "applescript"sv, "plist"sv};

/// How programs begin, and scripts that name their interpreter.
constexpr std::array kProgramBeginnings = {
    "\xCA\xFE\xBA\xBE"sv, "\xCA\xFE\xBA\xBF"sv, "\xFE\xED\xFA\xCE"sv, "\xFE\xED\xFA\xCF"sv,
    "\xCE\xFA\xED\xFE"sv, "\xCF\xFA\xED\xFE"sv, "\x7F\x45LF"sv,       "#!"sv};

std::string_view name_of(std::string_view path) {
  return path.substr(path.find_last_of('/') + 1);  // npos + 1 is 0
}

/// Whether the extension tells what the file is: not a version, as in "libx.so.1", and readable.
bool tells(std::string_view extension) {
  // An empty extension passes as all digits, so a file without one doesn't tell either, while "7z"
  // does.
  return !std::all_of(extension.begin(), extension.end(), text::is_ascii_digit) &&
         text::is_valid_utf8(extension);
}

bool is_one_of(std::string_view extension, std::span<const std::string_view> known) {
  return std::any_of(known.begin(), known.end(),
                     [&](std::string_view one) { return text::same_ignoring_case(one, extension); });
}

}  // namespace

std::string_view extension_of(std::string_view path) {
  // The name is cut out first, so that a dot in a folder, as in "/a.b/c", isn't taken for the
  // extension's. "x.tar.gz" gives "gz".
  const std::string_view name = name_of(path);
  const std::size_t dot = name.find_last_of('.');
  return dot == std::string_view::npos || dot == 0 ? ""sv : name.substr(dot + 1);
}

// Expects the folder without a last slash: with one, its name would be empty and match none of the
// names below.
FolderRule folder_rule(std::string_view folder, std::string_view root) {
  for (const std::string_view place : platform::places_left_out()) {
    if (files::lies_in(folder, place) && !files::lies_in(root, place)) return FolderRule::LeaveOut;
  }
  const std::string_view name = name_of(folder);
  const auto is = [&](std::string_view known) { return text::same_ignoring_case(name, known); };
  // What Windows keeps for itself on every drive.
  if (is("$recycle.bin") || is("system volume information")) return FolderRule::LeaveOut;
  if (is(".git") || is("node_modules")) return FolderRule::LeaveOutAndCount;
  // Such names alone say little, so they count only directly below "target": "/p/target/debug"
  // without its name and slash is "/p/target".
  if (is("debug") || is("release")) {
    const std::string_view parent = folder.substr(0, folder.size() - name.size() - 1);
    if (text::same_ignoring_case(name_of(parent), "target")) return FolderRule::LeaveOutAndCount;
  }
  return FolderRule::Enter;
}

bool quick_scan_wants(std::string_view file_name, std::string_view first_bytes) {
  const std::string_view extension = extension_of(file_name);
  if (tells(extension)) {
    return is_one_of(extension, kHarmful) || is_one_of(extension, platform::program_extensions());
  }
  // Four bytes have to be there even for the shorter "#!". An extension that tells has returned
  // before this, whatever the bytes are.
  return first_bytes.size() >= 4 &&
         std::any_of(kProgramBeginnings.begin(), kProgramBeginnings.end(),
                     [&](std::string_view beginning) { return first_bytes.starts_with(beginning); });
}

bool name_decides(std::string_view file_name) { return tells(extension_of(file_name)); }

bool quick_scan_wants(const std::filesystem::path& file) {
  if (name_decides(file.native())) return quick_scan_wants(file.native(), "");
  const Result<OpenFile> opened = files::open_regular(file);
  // Only a file that is gone is dropped; after another failure to open it, it stays in the scan.
  if (!opened.ok()) return !files::is_gone(opened.error());
  std::array<char, 4> first;
  const Result<std::size_t> size = files::read_piece(*opened, first);
  // Only the bytes that were read are passed on, since a short file leaves the rest of the array
  // unset.
  return !size.ok() || quick_scan_wants(file.native(), {first.data(), *size});
}

bool is_operating_system_path(std::string_view path) {
  // Compares text, not whole names: an entry "/a" without a last slash would match "/ab" as well.
  const auto begins = [&](std::string_view folder) { return path.starts_with(folder); };
  return std::ranges::any_of(platform::operating_system_folders(), begins) &&
         std::ranges::none_of(platform::own_folders_among_them(), begins);
}

bool is_archive(std::string_view path) { return is_one_of(extension_of(path), kArchives); }

std::vector<std::filesystem::path> unique_roots(const std::vector<std::filesystem::path>& roots) {
  std::vector<std::filesystem::path> places;
  std::unordered_set<std::string> seen;
  for (const std::filesystem::path& root : roots) {
    const std::string path = platform::real_place(root);
    // Last slashes are cut off only for the comparison, so "/d" and "/d/" are one place, and the
    // first of them is kept as it came. For "/" the search gives npos, npos + 1 is 0, and the key
    // is empty.
    if (seen.insert(path.substr(0, path.find_last_not_of('/') + 1)).second) places.emplace_back(path);
  }
  return places;
}

}  // namespace engine

/*
 * Holds the lists of paths and file extensions that describe where to scan on Linux. The fixed
 * lists are static arrays, so the spans handed out stay valid for as long as the program runs.
 * Only quick_scan_roots() is put together anew on each call, from the user's folders, the
 * environment and some fixed paths.
 */
#include "platform/scan_places.h"

#include <array>
#include <cstdlib>
#include <glib.h>

#include "platform/linux/user_folders.h"
#include "platform/personal_folders.h"

namespace platform {

namespace {

using namespace std::string_view_literals;

}  // namespace

std::span<const std::string_view> places_left_out() {
  static constexpr std::array kPlaces = {"/dev"sv, "/proc"sv,  "/sys"sv, "/run"sv,
                                         "/net"sv, "/media"sv, "/mnt"sv, "/snap"sv};
  return kPlaces;
}

// Nothing here checks that a root exists or is named once: TMPDIR may repeat /tmp, and one root
// may lie within another.
std::vector<std::filesystem::path> quick_scan_roots() {
  std::vector<std::filesystem::path> roots = {personal_folder(PersonalFolder::Downloads),
                                              personal_folder(PersonalFolder::Desktop),
                                              personal_folder(PersonalFolder::Documents)};
  const std::filesystem::path home = g_get_home_dir();
  roots.insert(roots.end(), {home / "Applications", home / ".local/bin"});
  // A settings or data folder that can't be determined costs only its own roots; the others are
  // still returned.
  if (const auto settings = user_folder("XDG_CONFIG_HOME", ".config"); settings.ok()) {
    roots.insert(roots.end(), {*settings / "autostart", *settings / "systemd/user"});
  }
  if (const auto data = user_folder("XDG_DATA_HOME", ".local/share"); data.ok()) {
    roots.push_back(*data / "systemd/user");
  }
  roots.insert(roots.end(), {"/opt", "/usr/local", "/tmp", "/var/tmp", "/dev/shm"});
  // A relative path would depend on the working directory. An empty value fails this test too, as
  // its first character is the closing null.
  if (const char* temporary = std::getenv("TMPDIR"); temporary != nullptr && temporary[0] == '/') {
    roots.emplace_back(temporary);
  }
  return roots;
}

std::span<const std::string_view> operating_system_folders() {
  static constexpr std::array kFolders = {"/usr/"sv,   "/bin/"sv,    "/sbin/"sv, "/lib/"sv,    "/lib32/"sv,
                                          "/lib64/"sv, "/libx32/"sv, "/boot/"sv, "/etc/"sv,    "/proc/"sv,
                                          "/sys/"sv,   "/dev/"sv,    "/snap/"sv, "/var/lib/"sv};
  return kFolders;
}

// Both lie below entries of operating_system_folders(), namely /usr/ and /dev/, so whoever uses
// that list must look here as well.
std::span<const std::string_view> own_folders_among_them() {
  static constexpr std::array kFolders = {"/usr/local/"sv, "/dev/shm/"sv};
  return kFolders;
}

std::span<const std::string_view> program_extensions() {
  // Without the dot and in lower case, unlike what std::filesystem's extension() returns.
  static constexpr std::array kExtensions = {"appimage"sv, "deb"sv,     "rpm"sv, "run"sv,
                                             "desktop"sv,  "service"sv, "ko"sv};
  return kExtensions;
}

}  // namespace platform

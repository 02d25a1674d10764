#include "platform/mounts.h"

#include <algorithm>
#include <glib.h>
#include <sstream>

#include "base/files.h"

namespace platform {

namespace {

/// Blanks and the like stand there as a backslash and three octal digits.
std::string unescape(std::string_view text) {
  const auto is_octal = [](char c) { return c >= '0' && c <= '7'; };
  std::string plain;
  while (!text.empty()) {
    if (text.size() >= 4 && text[0] == '\\' && std::ranges::all_of(text.substr(1, 3), is_octal)) {
      plain += static_cast<char>((text[1] - '0') * 64 + (text[2] - '0') * 8 + (text[3] - '0'));
      text.remove_prefix(4);
    } else {
      plain += text[0];
      text.remove_prefix(1);
    }
  }
  return plain;
}

}  // namespace

std::vector<std::filesystem::path> media_folders() {
  const std::filesystem::path user = g_get_user_name();
  return {"/media" / user, "/run/media" / user};
}

Result<std::set<std::filesystem::path>> mounts_in(const std::vector<std::filesystem::path>& folders) {
  constexpr uint64_t kMostRead = 16 * 1024 * 1024;
  std::istringstream mounts(TRY(files::read("/proc/self/mountinfo", kMostRead)));
  std::set<std::filesystem::path> found;
  for (std::string line; std::getline(mounts, line);) {
    // "36 35 98:0 / /media/anna/STICK rw,noatime …"
    std::istringstream words(line);
    std::string id, parent, device, root, point;
    words >> id >> parent >> device >> root >> point;
    const std::filesystem::path mount = unescape(point);
    if (std::ranges::find(folders, mount.parent_path()) != folders.end()) found.insert(mount);
  }
  return found;
}

}  // namespace platform

/*
 * Finds a user's personal folder through GLib and falls back to a folder with an English name in
 * the home.
 */
#include "platform/personal_folders.h"

#include <glib.h>

namespace platform {

namespace {

struct Known {
  GUserDirectory number;
  const char* name;
};

Known known(PersonalFolder which) {
  switch (which) {
    case PersonalFolder::Desktop: return {G_USER_DIRECTORY_DESKTOP, "Desktop"};
    case PersonalFolder::Documents: return {G_USER_DIRECTORY_DOCUMENTS, "Documents"};
    case PersonalFolder::Downloads: return {G_USER_DIRECTORY_DOWNLOAD, "Downloads"};
    case PersonalFolder::Music: return {G_USER_DIRECTORY_MUSIC, "Music"};
    case PersonalFolder::Pictures: return {G_USER_DIRECTORY_PICTURES, "Pictures"};
    // Leaving the switch here gives the function a value to return on every path.
    case PersonalFolder::Videos: break;
  }
  return {G_USER_DIRECTORY_VIDEOS, "Videos"};
}

}  // namespace

/// One that is switched off is the home itself.
std::filesystem::path personal_folder(PersonalFolder which) {
  const std::filesystem::path home = g_get_home_dir();
  const char* named = g_get_user_special_dir(known(which).number);
  // Taking the home itself would make it pass for, say, the music folder; with the home /home/a
  // the answer is then /home/a/Music.
  return named == nullptr || std::filesystem::path(named) == home ? home / known(which).name : named;
}

}  // namespace platform

/*
 * Hands an address to the system's default application, after turning a path that begins with a
 * slash into a file URI; a failure of either step is returned.
 */
#include "shell/gtk/opening.h"

#include <gio/gio.h>

#include "shell/gtk/gobject.h"

namespace shell {

Result<> open_with_default(const std::string& address) {
  GError* failure = nullptr;
  const OwnedText uri(address.starts_with('/') ? g_filename_to_uri(address.c_str(), nullptr, &failure)
                                               : g_strdup(address.c_str()));
  // Skipped after a failed conversion, when failure is already set and can't take a second error.
  if (uri != nullptr) g_app_info_launch_default_for_uri(uri.get(), nullptr, &failure);
  if (failure == nullptr) return {};
  const OwnedError owned(failure);
  // Its own words, "Operation not supported", help nobody.
  const bool no_program = g_error_matches(failure, G_IO_ERROR, G_IO_ERROR_NOT_SUPPORTED);
  return error::config(no_program ? "no program is set up for it" : owned->message);
}

}  // namespace shell

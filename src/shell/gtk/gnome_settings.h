#pragma once

#include <gio/gio.h>

#include "shell/gtk/gobject.h"

namespace shell {

/// GNOME's settings of one kind, or nullptr where they are not installed or don't know `key`: to ask them for
/// it would end the program.
Owned<GSettings> gnome_settings(const char* kind, const char* key);

}  // namespace shell

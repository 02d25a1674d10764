#pragma once

#include <memory>

#include "shell/desktop.h"

namespace shell {

/// The real window, with its tray icon and the desktop around it.
std::unique_ptr<Desktop> make_gtk_desktop();

}  // namespace shell

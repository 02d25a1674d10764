#pragma once

#include "shell/desktop.h"

/// The program's mark, drawn for the tray icon in each of these sizes.
inline constexpr int kTrayPictureSides[] = {16, 20, 24, 28, 32, 40, 48};

/// The smallest picture of at least `size` pixels a side, or the largest there is.
shell::Picture tray_picture(int size);

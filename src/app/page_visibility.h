#pragma once

#include "shell/app.h"

/// The one way in which the main window comes to the person.
namespace page_visibility {

/// Shows, restores and focuses the window, from any thread.
void show(shell::App& app);

}  // namespace page_visibility

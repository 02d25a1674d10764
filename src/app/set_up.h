#pragma once

#include "shell/app.h"

namespace app {

/// What needs a living application, in its order: the page named at launch, logging, problem reports, the
/// panic hook, the start of the services and the tray. Once, when the event loop runs.
Result<> set_up(shell::App& app);

/// The application's answers to what happens on the desktop.
shell::Handlers handlers();

}  // namespace app

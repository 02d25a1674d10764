#pragma once

#include <functional>
#include <memory>

#include "shell/desktop.h"
#include "shell/context.h"

namespace lib {

using MakeDesktop = std::function<std::unique_ptr<shell::Desktop>()>;

/// The whole life of a process, on its main thread: a service role when the arguments ask for one, otherwise the desktop
/// application on the desktop that `make_desktop` gives. Returns the exit code.
int run(shell::Assets assets, const MakeDesktop& make_desktop);

}  // namespace lib

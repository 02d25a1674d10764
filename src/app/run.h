#pragma once

#include <functional>
#include <memory>

#include "shell/app.h"

namespace app {

struct Parts {
  shell::Assets pages = {};
  /// Called once, when no service role took the process.
  std::function<std::unique_ptr<shell::Desktop>()> make_desktop;
  /// Commands that only this executable has.
  std::function<void(shell::Commands&)> add_commands = {};
};

/// The whole life of a process, on its main thread: a service role when the arguments ask for one, otherwise
/// the desktop application. Returns the exit code.
int run(Parts parts);

}  // namespace app

#pragma once

#include <functional>
#include <memory>

#include "protection_service/transport.h"
#include "shell/app.h"

namespace app {

struct Parts {
  shell::Assets pages = {};
  /// Called once, when no service role took the process.
  std::function<std::unique_ptr<shell::Desktop>()> make_desktop;
  /// Makes the way to the protection service; `stop` ends every wait for it. Whoever answers as the service
  /// may switch protection off, so only tests and tools bring a way of their own.
  std::function<std::shared_ptr<protection_service::Ipc>(std::stop_token stop)> reach_service =
      [](const std::stop_token&) { return std::make_shared<protection_service::NoService>(); };
  /// Commands that only this executable has.
  std::function<void(shell::Commands&)> add_commands = {};
};

/// The whole life of a process, on its main thread: a service role when the arguments ask for one, otherwise
/// the desktop application. Returns the exit code.
int run(Parts parts);

}  // namespace app

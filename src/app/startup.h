#pragma once

#include <atomic>
#include <functional>
#include <optional>
#include <string>

#include "base/locked.h"
#include "base/record.h"
#include "shell/app.h"

/// Runs the start of the services beside the event loop, remembers how it went, and shows the window the
/// first time.
namespace startup {

struct StartupStatus {
  bool ready = false;
  std::optional<std::string> failed;

  static constexpr auto fields = record::fields(record::field("ready", &StartupStatus::ready),
                                                record::field("failed", &StartupStatus::failed));
};

/// A managed value, placed before the program starts.
struct Startup {
  Locked<StartupStatus> status;
  std::atomic<bool> shown = false;
};

using Work = std::function<Result<>(shell::App&)>;

/// Starts `work`, and the timer that shows the window after 3 s. Returns at once.
void begin(shell::App& app, Work work);

/// Shows the main window the first time it is called; later calls do nothing.
void show(shell::App& app);

void add_commands(shell::Commands& commands);

}  // namespace startup

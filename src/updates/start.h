#pragma once

#include <optional>
#include <string>

#include "shell/app.h"

namespace updates {

/// Recalls what the run before left behind, and looks for newer versions from now on.
Result<> start_updates(shell::App& app);

/// What the protection service must know to update the program while it does not run.
struct Choice {
  /// Automatic updates are on.
  bool automatic = true;
  /// Under which the feed knows this installation, where it does.
  std::optional<std::string> install_id;
  friend bool operator==(const Choice&, const Choice&) = default;
};
/// Nothing until updates have started. Any thread may ask.
std::optional<Choice> choice(const shell::App& app);

}  // namespace updates

#pragma once

#include <functional>
#include <string>

#include "shell/app.h"

/// Asks before the program ends, in words that fit what stops with it.
namespace quit {

/// Starts the question and returns at once. Where closing the window asked, `hide` runs when the program is
/// to go on, and the question says how the window comes back. While one is open, further calls do nothing.
void ask_then_quit(shell::App& app, std::function<void()> hide = nullptr);

struct Standing {
  bool service_carries_the_work = false;
  bool company_watches = false;
};

/// May wait for the protection service or the keychain: never on the main thread.
Standing where_it_stands(shell::App& app);

std::string what_stops(Standing standing);

}  // namespace quit

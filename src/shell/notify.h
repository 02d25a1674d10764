#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/locked.h"
#include "shell/app.h"

/// Lets launch arguments name a page to open, and puts up desktop notifications.
namespace notify {

/// The page that somebody outside the window asked for, until the pages take it. Placed before the program
/// starts.
struct PendingPage {
  Locked<std::optional<std::string>> page;
};

/// The page path that a request means, or nothing for a page that may not be opened from outside.
std::optional<std::string> allowed_page(std::string_view request);

/// The first allowed page among arguments like "quelvane.desktop:open/scan".
std::optional<std::string> page_from_args(std::string_view identifier,
                                          const std::vector<std::string>& arguments);

void remember_page(shell::App& app, std::string page);

/// Takes the page out; nothing when there is none.
std::optional<std::string> take_pending_page(PendingPage& pending);

/// Puts up a desktop notification from any thread. A click on it opens the page that it is about.
void show_at(shell::App& app, const std::string& title, const std::string& body, const std::string& page);
/// The same for what is told once and then noted as told: waits until the system has the notification, so
/// never on the main thread. False when the program ended first.
bool hand_over(shell::App& app, const shell::Notification& notification);
/// How a loop is given hand_over(); a test gives it something else.
using Show = std::function<bool(const shell::Notification&)>;

void add_commands(shell::Commands& commands);

}  // namespace notify

#pragma once

#include <string>
#include <vector>

#include "db/database.h"
#include "platform/arguments.h"
#include "shell/app.h"

/// Starts the program, without its window, when the user logs in.
namespace login_start {

Result<bool> is_enabled(const shell::App& app);
Result<> enable(const shell::App& app);
Result<> disable(const shell::App& app);

/// Whether one of the arguments is exactly "--minimized": the system started the program, not a person.
bool started_at_login(const std::vector<std::string>& arguments = platform::arguments());

/// Switches start at login on by itself, once in the program's life on this computer. A failure is logged,
/// and the next start tries again.
void enable_once(const shell::App& app, db::Database& store);
/// The same, as a step of the start. Where it is on for a program that was moved or deleted, it is led to
/// this one.
Result<> start(shell::App& app);

}  // namespace login_start

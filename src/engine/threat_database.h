#pragma once

#include <string>

#include "shell/app.h"

/// How many threats the cloud service knows and when it last heard of new ones, for the protection status.
namespace threat_database {

/// "1,234,567 known threats"
std::string label(uint64_t count);

/// Asks the cloud service now, which may take its time, and gives the label. After a failure the facts of
/// before remain.
Result<std::string> refresh(shell::App& app);

/// Refreshes the facts soon after the start and then once an hour.
Result<> start(shell::App& app);

void add_commands(shell::Commands& commands);

}  // namespace threat_database

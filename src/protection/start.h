#pragma once

#include "shell/app.h"

namespace protection {

/// Steps of the start.
Result<> recall_module_switches(shell::App& app);

/// All of them stopped. The program's own folders are left out of what they watch: each note that it writes
/// of an event would be the next event.
Result<> place_monitors(shell::App& app);

/// The program's files are fingerprinted once for each version. That this fails does not stop the start.
Result<> fingerprint_own_files(shell::App& app);

/// Protection uses everything before it.
Result<> start_protection(shell::App& app);

}  // namespace protection

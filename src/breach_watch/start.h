#pragma once

#include "shell/app.h"

namespace breach_watch {

/// Two steps of the start: the regular check-in, and the watch for breaches that nobody was told of yet.
Result<> start_checking_in(shell::App& app);
Result<> start_watching(shell::App& app);

}  // namespace breach_watch

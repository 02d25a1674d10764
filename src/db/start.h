#pragma once

#include "shell/app.h"

namespace db {

/// A step of the start: opens the local store and places it.
Result<> open_store(shell::App& app);

}  // namespace db

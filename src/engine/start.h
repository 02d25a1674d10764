#pragma once

#include "shell/app.h"

namespace engine {

/// Steps of the start.
Result<> open_file_hash_cache(shell::App& app);
/// Neither rules nor a model that can't be read stop the start.
Result<> build_scan_engine(shell::App& app);

}  // namespace engine

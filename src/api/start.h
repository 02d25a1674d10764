#pragma once

#include "shell/app.h"

namespace api {

/// A step of the start: places the client of the cloud service.
Result<> start_cloud_client(shell::App& app);

}  // namespace api

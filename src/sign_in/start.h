#pragma once

#include "shell/app.h"

namespace sign_in {

/// A step of the start: whoever was signed in is so again.
Result<> recall_sign_in(shell::App& app);

}  // namespace sign_in

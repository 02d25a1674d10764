#pragma once

#include "shell/app.h"

namespace fleet {

/// A step of the start, before whatever speaks to the company's console: a token from an older store is
/// sealed, and the ReportSignal stands.
Result<> recall_membership(shell::App& app);

}  // namespace fleet

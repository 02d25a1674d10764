#pragma once

#include "shell/app.h"

namespace error_report {

/// A step of the start: sends what waits, now and from then on.
Result<> send_problem_reports(shell::App& app);

}  // namespace error_report

#pragma once

#include "db/database.h"
#include "shell/commands.h"
#include "usage/report.h"

namespace usage {

/// From what the store holds. Lets the page open the folders of the programs in it, and of no others.
Result<UsageReport> usage_report(db::Database& store, Period period, times::Time now);

void add_usage_commands(shell::Commands& commands);

}  // namespace usage

#pragma once

#include "db/database.h"
#include "db/exclusions.h"
#include "protection_service/link.h"
#include "shell/commands.h"

namespace findings {

/// The exclusions that are in force, newest first. Waits for the protection service while it carries the
/// protection work.
Result<std::vector<db::Exclusion>> list_exclusions(db::Database& store,
                                                   protection_service::ServiceLink& link);

/// What is left out of scans: folders, and files marked safe.
void add_exclusion_commands(shell::Commands& commands);

}  // namespace findings

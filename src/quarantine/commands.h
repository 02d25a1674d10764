#pragma once

#include "db/database.h"
#include "db/quarantine_items.h"
#include "protection_service/link.h"
#include "quarantine/vault.h"
#include "shell/commands.h"

namespace quarantine {

/// What is in quarantine, newest first: with the protection service's files while it carries the protection
/// work. Waits for it.
Result<std::vector<db::QuarantineItem>> get_quarantine_items(db::Database& store,
                                                             const QuarantineVault& vault,
                                                             protection_service::ServiceLink& link);
/// The service's files and those of our own that it does not know and the vault still holds.
std::vector<db::QuarantineItem> beside_the_services(std::vector<db::QuarantineItem> from_service,
                                                    std::vector<db::QuarantineItem> own,
                                                    const QuarantineVault& vault);

/// The files in quarantine, and what a person decides on them.
void add_quarantine_commands(shell::Commands& commands);

}  // namespace quarantine

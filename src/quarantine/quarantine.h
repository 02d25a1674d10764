#pragma once

#include <memory>
#include <string_view>

#include "base/tasks.h"
#include "db/database.h"
#include "db/quarantine_items.h"
#include "quarantine/vault.h"
#include "state/app_state.h"
#include "state/detection.h"

/// Files into quarantine, and what becomes of them there. The vault keeps the files, the store lists them:
/// what happens to both happens here, so that the list stays true whenever the program dies. Any thread may
/// call; all of it waits for the disk.
namespace quarantine {

/// Moves a file into quarantine without asking anybody, if it still is what was found. True also when another
/// finder of the same file was faster. False when it stays in its place; the log tells why. `source` says who
/// found it: "scan:quick", "realtime", "usb".
bool quarantine_threat(const types::Detection& found, std::string_view source, db::Database& store,
                       QuarantineVault& vault);

/// Quarantines a threat that the latest scan reported, because a person wants it.
Result<db::QuarantineItem> quarantine_reported(std::string_view id, state::AppState& state,
                                               db::Database& store, QuarantineVault& vault);

/// Puts a file back as it was and trusts its content from now on. Where something else stands in its place by
/// now, it comes back beside that, as "name (restored).ext". After a failure it is in quarantine as before.
Result<> restore_item(std::string_view id, db::Database& store, QuarantineVault& vault);

/// Ends a restore that was cut off when the program last died; nothing when none was.
void go_on_restoring(std::string_view id, db::Database& store, QuarantineVault& vault);

/// Deletes a file in quarantine for good; what fails of it is done by the next start. An unknown id is no
/// failure.
Result<> delete_item(std::string_view id, db::Database& store, QuarantineVault& vault);

/// Ends what was under way when the program last died: a file half on its way into quarantine stays in its
/// place, one on its way back comes back, one being deleted is deleted. What the vault holds and a damaged
/// store has lost is listed again, unless it stands in its place. Nothing else is touched. Called before
/// anything else uses the vault; gives the work, which reaches people's folders and may run beside everything
/// else.
Result<Tasks::Task> settle_interrupted(std::shared_ptr<db::Database> store,
                                       std::shared_ptr<QuarantineVault> vault);

}  // namespace quarantine

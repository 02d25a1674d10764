#pragma once

#include <string_view>
#include <vector>

#include "db/database.h"
#include "db/quarantine_items.h"
#include "quarantine/vault.h"
#include "state/app_state.h"
#include "state/detection.h"

/// Files into quarantine, and what becomes of them there. The vault keeps the files, the store lists them:
/// what happens to both happens here, so that the list stays true whenever the program dies. Any thread may
/// call; all of it waits for the disk, but only for a while where another computer has to answer for a file.
namespace quarantine {

/// Moves a file into quarantine without asking anybody, if it still is what was found. True also when another
/// finder of the same file was faster. False when it stays in its place; the log tells why. Where a disk
/// breaks off as the file leaves it, that is settled later, and until then it is reported. `source` says who
/// found it: "scan:quick", "realtime", "usb".
bool quarantine_threat(const types::Detection& found, std::string_view source, db::Database& store,
                       QuarantineVault& vault);

/// Quarantines a threat that the latest scan reported, because a person wants it.
Result<db::QuarantineItem> quarantine_reported(std::string_view id, state::AppState& state,
                                               db::Database& store, QuarantineVault& vault);

/// Puts a file back as it was and trusts its content from now on. Where something else stands in its place by
/// now, it comes back beside that, as "name (restored).ext". After a failure it is in quarantine as before;
/// only where its disk breaks off at the end, or the store can't note the failure, it is tried again, and the
/// failure says so.
Result<> restore_item(std::string_view id, db::Database& store, QuarantineVault& vault);

/// Deletes a file in quarantine for good; what fails of it is tried again. An unknown id is no failure.
Result<> delete_item(std::string_view id, db::Database& store, QuarantineVault& vault);

/// What is in quarantine, newest first. A file that is half on its way in or back is, while the vault has it.
Result<std::vector<db::QuarantineItem>> items(db::Database& store, const QuarantineVault& vault);

/// Ends what is under way and in nobody's hands, since the program died or the store refused to note more: a
/// file half on its way into quarantine stays in its place, one on its way back comes back, one being deleted
/// is deleted. Nothing else is touched, nor what the person has decided anew. After a failure some of it is
/// still under way.
Result<> settle_under_way(db::Database& store, QuarantineVault& vault);

/// For the start: the same, and what the vault holds and a damaged store has lost is listed again, unless it
/// stands in its place.
Result<> settle_last_run(db::Database& store, QuarantineVault& vault);

}  // namespace quarantine

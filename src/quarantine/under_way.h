#pragma once

#include <map>
#include <mutex>
#include <set>
#include <string>
#include <string_view>

#include "base/clock.h"
#include "base/locked.h"
#include "base/named_locks.h"
#include "db/database.h"
#include "quarantine/vault.h"

/// Who has what is under way in quarantine in hand. What nobody has is settled.
namespace quarantine {

/// Held by whoever takes a file in, from the first look at it to the last note. Who finds its place empty
/// knows then whether another finder took it. May be waited for while `one_decision` is held, and never the
/// other way round.
inline std::mutex one_taking;

/// The same for the files of one mount for which another computer or some program has to answer. Who holds
/// this may hang there for ever, so only those wait for it who want another file from there.
inline NamedLocks one_taking_from;
/// The ids of such files while they are taken or restored. Nobody else decides on them.
inline Locked<std::set<std::string, std::less<>>> in_hand_elsewhere;

/// When files left their places, by id, while the store refuses to note it.
inline Locked<std::map<std::string, std::string>> taken_at;
Result<> note_taken(db::Database& store, const QuarantineVault& vault);

/// Held by whoever decides what becomes of a file in quarantine, and by the start while it looks whether the
/// list is true. Nobody holds it while another computer has to answer for a file that comes back: that file
/// is in hand, and others go on.
inline std::mutex one_decision;
/// Held instead, by whoever waits for that: of two files with one name, the second gets another.
inline NamedLocks one_return_to;

/// Raised by those who leave something under way, since the store refuses to note how it ended.
inline WakeUp left_under_way;

/// Files that are gone for good, which the store refuses to note.
inline Locked<std::set<std::string>> deleted_but_listed;

/// Ends what was begun. Nothing when the vault has no such file, or the store no longer says that it comes
/// back.
Result<> go_on_restoring(std::string_view id, db::Database& store, QuarantineVault& vault);
/// The same, for whoever holds `one_decision`.
Result<> go_on_deleting(std::string_view id, db::Database& store, QuarantineVault& vault);

}  // namespace quarantine

#pragma once

#include <mutex>
#include <set>
#include <string>
#include <string_view>

#include "base/clock.h"
#include "base/locked.h"
#include "db/database.h"
#include "quarantine/vault.h"

/// Who has what is under way in quarantine in hand. What nobody has is settled.
namespace quarantine {

/// Held by whoever takes a file in, from the first look at it to the last note. Who finds its place empty
/// knows then whether another finder took it.
inline std::mutex one_taking;

/// Held by whoever decides what becomes of a file in quarantine, and by the start while it looks whether the
/// list is true.
inline std::mutex one_decision;

/// Raised by those who leave something under way, since the store refuses to note how it ended.
inline WakeUp left_under_way;

/// Files that are gone for good, which the store refuses to note.
inline Locked<std::set<std::string>> deleted_but_listed;

/// Both end what was begun, for whoever holds `one_decision`. Nothing when the vault has no such file.
Result<> go_on_restoring(std::string_view id, db::Database& store, QuarantineVault& vault);
Result<> go_on_deleting(std::string_view id, db::Database& store, QuarantineVault& vault);

}  // namespace quarantine

#pragma once

#include "software/update_request.h"

namespace software {

/// How a page names a program: its package without regard to case, and whether it is this person's alone.
struct AppKey {
  std::string package;
  bool for_this_user = false;

  bool operator==(const AppKey& other) const;
};

Result<std::vector<UpdateRequest>> update_requests(db::Database& store);
/// Says of each program whether the version that it could get is ignored.
Result<> mark_ignored(db::Database& store, std::vector<App>& apps);

/// Notes that a person wants these updates, and gives how many there are now to make. For one program, every
/// refusal is an error for the person; with `all`, what can't be updated is passed over.
Result<uint32_t> request_updates(db::Database& store, const std::vector<AppKey>& wanted, bool all,
                                 times::Time now = times::now());
/// What "Update all" means: no ignored version, and no new major one.
std::vector<AppKey> all_wanted(const std::vector<App>& apps);
/// Drops a request, unless its update runs.
Result<> cancel_update(db::Database& store, const AppKey& app);

/// Ignores the version that the program could get now, in place of one ignored before; or none any more.
Result<> set_ignored(db::Database& store, const AppKey& app, bool ignore);
/// Drops what is ignored of programs that could get another version by now.
Result<> forget_old_ignores(db::Database& store, const SoftwareCheck& check);

}  // namespace software

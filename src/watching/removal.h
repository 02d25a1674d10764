#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "db/database.h"
#include "protection_service/link.h"
#include "watching/removed.h"

/// Taking away what was found, and putting it back. What is the computer's own is left to the protection
/// service; what is the person's, this program could do itself, but for now on Windows only. Every call may
/// wait for the service.
namespace watching {

struct NotRemoved {
  std::string id;
  /// A sentence for the person.
  std::string why;

  static constexpr auto fields =
      record::fields(record::field("id", &NotRemoved::id), record::field("why", &NotRemoved::why));
};

struct Removing {
  std::vector<RemovedView> removed;
  std::vector<NotRemoved> not_removed;

  static constexpr auto fields = record::fields(record::field("removed", &Removing::removed),
                                                record::field("not_removed", &Removing::not_removed));
};

/// `watchers` are those that are there now: what became another thing since the page showed it stays.
Removing remove_watchers(db::Database& store, protection_service::ServiceLink& link,
                         const std::vector<std::string>& ids, const std::vector<Watcher>& watchers);
Removing remove_leftovers(const std::vector<std::string>& ids);

/// Newest first. Without an answer of the service, ours alone.
std::vector<RemovedView> removed_items(protection_service::ServiceLink& link,
                                       const std::filesystem::path& undo_file);
/// Fails with a sentence for the person.
Result<RemovedView> put_back(db::Database& store, protection_service::ServiceLink& link,
                             const std::filesystem::path& undo_file, const std::string& id);

}  // namespace watching

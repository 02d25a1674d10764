/*
 * One row of the update history, with the names its fields carry as a record.
 */
#pragma once

#include <string>

#include "base/record.h"

namespace db {

// read_update fills the members by position, so their order matters as much as their names.
struct UpdateHistoryEntry {
  std::string id;
  std::string update_type;
  std::string version;
  std::string description;
  std::string status;
  // An RFC 3339 text, set when the row is inserted; the list is sorted by it.
  std::string applied_at;

  static constexpr auto fields =
      record::fields(record::field("id", &UpdateHistoryEntry::id),
                     record::field("update_type", &UpdateHistoryEntry::update_type),
                     record::field("version", &UpdateHistoryEntry::version),
                     record::field("description", &UpdateHistoryEntry::description),
                     record::field("status", &UpdateHistoryEntry::status),
                     record::field("applied_at", &UpdateHistoryEntry::applied_at));
};

}  // namespace db

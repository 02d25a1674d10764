#pragma once

#include <string>
#include <string_view>

#include "base/record.h"

namespace db {

/// One thing that the program did for the person, as the dashboard lists it.
struct ActivityEntry {
  std::string id;
  /// A dotted word, such as "file.deleted"
  std::string kind;
  std::string status;
  bool done = false;
  std::string message;
  std::string at;

  static constexpr auto fields = record::fields(
      record::field("id", &ActivityEntry::id), record::field("kind", &ActivityEntry::kind),
      record::field("status", &ActivityEntry::status), record::field("done", &ActivityEntry::done),
      record::field("message", &ActivityEntry::message), record::field("at", &ActivityEntry::at));
};

/// Whether a threat type of the threat log tells of behaviour and not of a file.
bool is_activity_type(std::string_view threat_type);

}  // namespace db

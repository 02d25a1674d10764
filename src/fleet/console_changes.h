#pragma once

#include <string>
#include <vector>

#include "db/database.h"

namespace fleet {

/// Something that the company's console changed on this computer, for the person to hear of.
struct ConsoleChange {
  std::string id;
  /// As times::rfc3339 writes it, so that these texts sort by time.
  std::string at;
  /// A whole sentence.
  std::string text;

  static constexpr auto fields =
      record::fields(record::field("id", &ConsoleChange::id), record::field("at", &ConsoleChange::at),
                     record::field("text", &ConsoleChange::text));
};

/// The latest ones, oldest first. They outlive the membership. Fails only when the store does.
Result<std::vector<ConsoleChange>> console_changes(db::Database& store);

/// Has the person hear that their company "cut this computer off the network."
Result<> record_console_change(db::Database& store, std::string_view what_it_did);

}  // namespace fleet

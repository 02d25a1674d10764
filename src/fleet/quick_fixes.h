#pragma once

#include <optional>
#include <string>
#include <vector>

#include "db/database.h"

namespace fleet {

/// One run of a quick fix, as the company's console hears of it.
struct QuickFixRun {
  std::string id;
  /// The fix's key and its name.
  std::string fix;
  std::string name;
  std::string at;
  std::string status;
  bool done = false;
  std::string message;
  std::optional<std::string> windows_user;

  static constexpr auto fields =
      record::fields(record::field("id", &QuickFixRun::id), record::field("fix", &QuickFixRun::fix),
                     record::field("name", &QuickFixRun::name), record::field("at", &QuickFixRun::at),
                     record::field("status", &QuickFixRun::status), record::field("done", &QuickFixRun::done),
                     record::field("message", &QuickFixRun::message),
                     record::field("windows_user", &QuickFixRun::windows_user));
};

/// The run as one that ended now: with an id and a time of its own, and with long texts cut.
QuickFixRun ended_now(QuickFixRun run);

/// Keeps the run for the next report to the console, in place of one of the same id. False when it was not
/// kept, as on a computer in no company.
bool record_quick_fix(db::Database& store, const QuickFixRun& run);

/// Those that the console hasn't heard of, oldest first. None when the store can't tell.
std::vector<QuickFixRun> quick_fixes(db::Database& store);
/// After the console acknowledged them.
Result<> forget_sent_quick_fixes(db::SettingsInHand& settings, const std::vector<QuickFixRun>& sent);

}  // namespace fleet

#pragma once

#include <optional>
#include <string>

#include "db/database.h"

/// What the program remembers of its own updates from run to run, each in a setting.
namespace updates {

/// A setting that can't be written is logged, and the work goes on.
void save_setting(db::Database& store, std::string_view key, std::string_view value);

/// A person may switch automatic updates off.
bool updates_by_itself(db::Database& store);
Result<> set_updates_by_itself(db::Database& store, bool on);

/// The number under which the feed knows this installation; nothing when it has none yet.
Result<std::optional<std::string>> kept_install_id(db::Database& store);
/// Makes one where there is none. Nothing when the store can't keep it: the feed would see a new one each
/// time.
std::optional<std::string> install_id(db::Database& store);

/// Nothing for a text that says nothing.
std::optional<std::string> unless_blank(std::string text);

/// What the run before left behind.
struct LastRun {
  /// The version before the last update, until the person has closed the notice of it.
  std::optional<std::string> whats_new_from;
  std::optional<std::string> whats_new_notes;
  /// An update was begun, and this version started again: the sentence that says so.
  std::optional<std::string> not_installed;
};
/// Also notes that this version runs now. Once, at the start.
LastRun recall_last_run(db::Database& store, const std::string& running);

/// Right before an update goes in; the next start reads it.
void remember_install(db::Database& store, const std::string& version, const std::string& notes);
void forget_whats_new(db::Database& store);
/// Forgets that an update did not go in, unless it is `version`'s. True when there was such a note.
bool drop_not_installed_unless(db::Database& store, const std::optional<std::string>& version);

}  // namespace updates

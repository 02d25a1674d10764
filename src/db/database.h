#pragma once

#include <array>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "base/locked.h"
#include "db/activity.h"
#include "db/exclusions.h"
#include "db/sqlite.h"
#include "types.h"

namespace db {

/// The local store: one SQLite file in the data folder that keeps everything between two runs. One handle
/// serves the whole process, from any thread. Every operation may wait for the disk, and fails with a
/// Database error that carries SQLite's text. Each group of methods has a source file of its own.
class Database {
 public:
  /// Opens "quelvane.db" in the folder, creates both where they are missing, and brings an older file up to
  /// date.
  static Result<std::shared_ptr<Database>> open(const std::filesystem::path& folder);

  // settings.cpp: small remembered texts
  /// Nothing when the key was never written.
  Result<std::optional<std::string>> get_setting(std::string_view key);
  /// For readers to whom a key that is absent or can't be read means the same.
  std::string setting_or(std::string_view key, std::string_view otherwise);
  Result<> set_setting(std::string_view key, std::string_view value);
  Result<std::map<std::string, std::string>> get_all_settings();
  /// The ids of the alerts that wait in the company's console; none when the setting can't be read.
  std::unordered_set<std::string> console_waiting();
  /// Keeps the first 500 ids of 1 to 56 bytes.
  Result<> set_console_waiting(const std::vector<std::string>& ids);

  // activity.cpp: the newest 200 things done for the person
  Result<> record_activity(std::string_view kind, std::string_view status, bool done,
                           std::string_view message);
  /// Newest first.
  Result<std::vector<ActivityEntry>> activity_log(uint32_t limit);

  // statistics.cpp
  Result<types::AppStats> get_app_stats();

  // exclusions.cpp: what is left out of scanning
  /// Newest first.
  Result<std::vector<Exclusion>> list_exclusions();
  /// Builds the set in memory from the table.
  Result<> load_exclusions();
  std::shared_ptr<const ExclusionSet> exclusions() const;

 private:
  using Connection = Locked<Sqlite>::Held;

  Database(Sqlite writer, Sqlite first_reader, Sqlite second_reader);

  /// The one connection that changes the file. It refuses after a task failed while holding it, and it can't
  /// be taken twice by one thread: inner functions take it as an argument.
  Result<Connection> conn();
  /// A connection for plain reads, which never wait for a write. It refuses every change.
  Connection read();

  // schema.cpp
  static Result<> run_migrations(Sqlite& writer);
  // monitor_alerts.cpp
  static Result<> remove_guessed_monitor_alerts(Sqlite& writer);

  Locked<Sqlite> writer_;
  std::array<Locked<Sqlite>, 2> readers_;
  /// The one lock that may be taken while a connection is held.
  mutable Locked<std::shared_ptr<const ExclusionSet>> exclusions_{std::make_shared<const ExclusionSet>()};
};

}  // namespace db

/*
 * Reads and writes the settings table, in which each value is a text under its key. Reads of one
 * key go through stored_text, and writes through SettingsInHand::set, alone or within
 * change_settings. The latter compares one setting and makes its changes in the same transaction,
 * so no other writer can come between the check and the change.
 */
#include "db/database.h"

namespace db {

namespace {
constexpr std::string_view kConsoleWaiting = "fleet_console_waiting";
constexpr std::string_view kWrite = "INSERT OR REPLACE INTO settings (key, value) VALUES (?1, ?2)";

Result<std::optional<std::string>> stored_text(Sqlite& connection, std::string_view key) {
  std::optional<std::string> value;
  // Tells a missing key from an unusable value: without a row it stays true and the result is
  // nothing, while a row that yields no text makes it false and ends in an error.
  bool is_text = true;
  TRY(connection.query(
      "SELECT value FROM settings WHERE key = ?1",
      [&](const Row& row) {
        value = row.text(0);
        is_text = value.has_value();
      },
      key));
  if (!is_text) return error::database("The setting " + std::string(key) + " is not a text");
  return value;
}

}  // namespace

Result<std::optional<std::string>> Database::get_setting(std::string_view key) {
  return stored_text(*read(), key);
}

std::string Database::setting_or(std::string_view key, std::string_view otherwise) {
  const auto value = get_setting(key);
  // A failed read gives the fallback just as a missing key does. A stored empty text counts as a
  // value and is returned.
  return value.ok() && *value ? **value : std::string(otherwise);
}

Result<> Database::set_setting(std::string_view key, std::string_view value) {
  const auto writer = TRY(conn());
  return SettingsInHand(*writer).set(key, value);
}

Result<std::map<std::string, std::string>> Database::get_all_settings() {
  std::map<std::string, std::string> settings;
  TRY(read()->query("SELECT key, value FROM settings", [&](const Row& row) {
    const auto key = row.text(0), value = row.text(1);
    // A row that isn't text is left out here, where get_setting would fail on it.
    if (key && value) settings[*key] = *value;
  }));
  return settings;
}

Result<bool> Database::change_settings(const std::map<std::string, std::string>& settings,
                                       const Unchanged& unchanged) {
  return change_settings(unchanged, [&](SettingsInHand& in_hand) -> Result<> {
    for (const auto& [key, value] : settings) TRY(in_hand.set(key, value));
    return {};
  });
}

Result<bool> Database::change_settings(const Unchanged& unchanged,
                                       const std::function<Result<>(SettingsInHand&)>& change) {
  const auto writer = TRY(conn());
  bool as_found = false;
  TRY(writer->in_transaction([&]() -> Result<> {
    // IS gives true or false even when the key is missing and the inner SELECT is NULL; with = the
    // comparison would be NULL. One row comes back on a match, none otherwise.
    TRY(writer->query(
        "SELECT 1 WHERE (SELECT value FROM settings WHERE key = ?1) IS ?2",
        [&](const Row&) { as_found = true; }, unchanged.key, unchanged.value));
    // Ends without an error and without calling change; the caller learns of it from the false
    // returned below.
    if (!as_found) return {};
    SettingsInHand in_hand(*writer);
    return change(in_hand);
  }));
  return as_found;
}

Result<std::string> SettingsInHand::get(std::string_view key) {
  // A missing key reads as an empty text here, so the two can't be told apart.
  return TRY(stored_text(writer_, key)).value_or("");
}

Result<> SettingsInHand::set(std::string_view key, std::string_view value) {
  TRY(writer_.change(kWrite, key, value));
  return {};
}

Result<std::unordered_set<std::string>> Database::console_waiting() {
  const auto ids = TRY(get_list<std::string>(kConsoleWaiting));
  return std::unordered_set<std::string>(ids.begin(), ids.end());
}

Result<> SettingsInHand::set_console_waiting(const std::vector<std::string>& ids) {
  constexpr std::size_t kMost = 500;
  constexpr std::size_t kLongest = 56;
  std::vector<std::string> kept;
  for (const std::string& id : ids) {
    // Ids that are empty or longer than 56 bytes are passed over and take no place. Of 600 usable
    // ids the first 500 are kept.
    if (kept.size() < kMost && !id.empty() && id.size() <= kLongest) kept.push_back(id);
  }
  // With nothing kept, an empty text is stored instead of an empty list.
  return set(kConsoleWaiting, kept.empty() ? "" : record::write(kept));
}

}  // namespace db

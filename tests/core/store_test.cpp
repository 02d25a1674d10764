/*
 * Tests the database through two doors: the store as the program opens it, and a plain SQLite
 * connection to the same file. The plain connection prepares old, damaged or hand-written
 * contents, and the store is then opened or asked about them. Opening is a step of its own here,
 * as it upgrades the tables and reads the exclusions. The tests also hold the limits on what is
 * kept, and the difference between a setting that is empty and one that is absent.
 */
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "db/database.h"
#include "private_folder.h"

namespace {

using testing::ElementsAre;
using testing::Field;

class Store : public testing::Test {
 protected:
  // Each call opens the same folder anew, so a second call stands for the next run of the program.
  std::shared_ptr<db::Database> open() { return db::Database::open(folder_.path()).value(); }
  db::Sqlite file() {
    return db::Sqlite::open(folder_.path() / "quelvane.db", std::chrono::seconds(1)).value();
  }

  PrivateFolder folder_;
};

TEST_F(Store, UpgradesAnOldFileOnce) {
  db::Sqlite old = file();
  old.run(R"(
    CREATE TABLE scan_history (id TEXT PRIMARY KEY, scan_type TEXT NOT NULL, started_at TEXT NOT NULL);
    INSERT INTO scan_history VALUES ('s', 'full', 't');
    CREATE TABLE settings (key TEXT PRIMARY KEY, value TEXT NOT NULL);
    CREATE TABLE threat_log (id TEXT PRIMARY KEY, name TEXT NOT NULL, path TEXT NOT NULL, severity TEXT NOT NULL,
                             threat_type TEXT NOT NULL, detected_at TEXT NOT NULL, action_taken TEXT);
    INSERT INTO threat_log VALUES ('1', 'Unauthorized.Camera.Access', '', '', 'Privacy', '', ''),
                                  ('2', 'x', '', '', 'Suspicious Process', '', ''),
                                  ('3', 'x', '', '', 'Suspicious Process', '', ''),
                                  ('4', 'x', '', '', 'ransomware', '', '');
    CREATE TABLE app_stats (id INTEGER PRIMARY KEY CHECK (id = 1), threats_blocked INTEGER, malware_detected INTEGER,
                            scans_completed INTEGER, files_monitored INTEGER);
    INSERT INTO app_stats VALUES (1, 10, 3, 2, 1);)")
      .value();

  // The upgrade corrects the count from 10 to 8.
  EXPECT_EQ(open()->get_app_stats().value().threats_blocked, 8u);
  // The old table has none of these three columns. The query works only if the upgrade has added
  // them all, with 0 for the row that was there.
  old.query("SELECT not_checked + unchanged + skipped_folders FROM scan_history",
            [](const db::Row& row) { EXPECT_EQ(row.integer(0), 0); })
      .value();
  // This row has the same type as rows 2 and 3 but comes after the upgrade. If the next opening
  // cleaned up again, it would go too.
  old.run(
         "INSERT INTO threat_log (id, name, path, severity, threat_type, detected_at) "
         "VALUES ('5', 'x', '', '', 'Suspicious Process', '')")
      .value();

  EXPECT_EQ(open()->get_app_stats().value().threats_blocked, 8u);
  int left = 0;
  old.query("SELECT id FROM threat_log", [&](const db::Row&) { ++left; }).value();
  // Three of the five rows are gone in the end, and the late row 5 is not among them, as the
  // upgrade ran once.
  EXPECT_EQ(left, 2);
}

TEST_F(Store, AFileThatIsNoDatabaseIsRefusedAndKept) {
  std::ofstream(folder_.path() / "quelvane.db") << "these are somebody's notes, and no database at all";
  const auto opened = db::Database::open(folder_.path());
  ASSERT_FALSE(opened.ok());
  // The words after the colon are SQLite's own for a file that lacks the format of a database.
  EXPECT_EQ(opened.error().display(), "Database error: file is not a database");
}

TEST_F(Store, SettingsTellAbsentFromEmpty) {
  const auto store = open();
  // A setting that was never written has no value, while one set to an empty text has that text.
  EXPECT_EQ(store->get_setting("theme").value(), std::nullopt);
  store->set_setting("theme", "dark").value();
  store->set_setting("theme", "").value();
  EXPECT_EQ(store->get_setting("theme").value(), "");
  EXPECT_EQ(open()->get_setting("theme").value(), "") << "kept between two runs";
}

TEST_F(Store, KeepsTheIdsThatWaitInTheConsole) {
  const auto store = open();
  // With nothing stored before, an empty list writes nothing, so the setting stays absent.
  store->set_console_waiting({}).value();
  EXPECT_EQ(store->get_setting("fleet_console_waiting").value(), std::nullopt);

  // The empty id and the one of 57 characters are dropped before the limit of 500 applies. If they
  // took up places, "499" would be the 502nd id and fall out.
  std::vector<std::string> ids = {"", std::string(57, 'x')};
  for (int i = 0; i < 600; ++i) ids.push_back(std::to_string(i));
  store->set_console_waiting(ids).value();
  const auto waiting = store->console_waiting();
  EXPECT_EQ(waiting.size(), 500u);
  EXPECT_TRUE(waiting.contains("0") && waiting.contains("499"));

  // Now a list is stored, so the empty one has to be written over it. Skipping it, as at the
  // start, would leave the old ids waiting.
  store->set_console_waiting({""}).value();
  EXPECT_EQ(store->get_setting("fleet_console_waiting").value(), "");
  store->set_setting("fleet_console_waiting", "no list").value();
  EXPECT_TRUE(store->console_waiting().empty());
}

TEST_F(Store, ADamagedTableIsAnErrorAndNoShorterList) {
  const auto store = open();
  for (int i = 0; i < 3; ++i) store->record_activity("file.deleted", "recycle_bin", true, "x").value();
  // SQLite can prepare a query on this view, but abs of the smallest 64-bit integer overflows once
  // the second row is worked out. The failure thus comes while rows are read, and the first row
  // alone must not pass for the whole log.
  file()
      .run(
          "DROP TABLE activity_log; CREATE VIEW activity_log AS SELECT '1' AS id, 'k' AS kind, 's' AS "
          "status, "
          "1 AS done, 'm' AS message, 'a' AS at UNION ALL SELECT '2', 'k', 's', abs(-9223372036854775808), "
          "'m', 'b'")
      .value();
  EXPECT_FALSE(store->activity_log(10).ok());
}

TEST_F(Store, TheActivityLogKeepsTheNewest) {
  const auto store = open();
  // These are 201 entries, 0 to 200, for a log that keeps 200. Entry 0 is the one that goes, and a
  // larger limit on reading doesn't bring it back.
  for (int i = 0; i <= 200; ++i)
    store->record_activity("quick_fix.dns_cache", "done", i % 2 == 0, std::to_string(i)).value();
  EXPECT_THAT(store->activity_log(2).value(), ElementsAre(Field(&db::ActivityEntry::message, "200"),
                                                          Field(&db::ActivityEntry::message, "199")));
  const auto all = store->activity_log(1000).value();
  ASSERT_EQ(all.size(), 200u);
  EXPECT_EQ(all.back().message, "1");
}

TEST_F(Store, ExclusionsAreReadAtTheStart) {
  // Creates the tables, so that the rows below have a place to go. They are seen by the second
  // opening, which reads them.
  open();
  file()
      .run(
          "INSERT INTO exclusions VALUES ('1', 'folder', '/home/me/Docs', NULL, '1'), ('2', 'file', '/x', "
          "'ABCD', '2'), "
          "('3', 'file', '/y', NULL, '3'), ('4', 'other', '/z', NULL, '4')")
      .value();
  const auto exclusions = open()->exclusions();
  EXPECT_TRUE(exclusions->covers("/home/me/Docs/a/b.txt"));
  // Docs2 begins with the same letters but is another folder, so comparing the beginning of the
  // path isn't enough.
  EXPECT_FALSE(exclusions->covers("/home/me/Docs2/a"));
  EXPECT_FALSE(exclusions->covers("/home/me/docs/a")) << "letter case counts";
  // The row for this path has an unknown kind. It is passed over and doesn't keep the others from
  // being read.
  EXPECT_FALSE(exclusions->covers("/z/a"));
  // Stored as ABCD: letter case doesn't count here, unlike in paths.
  EXPECT_TRUE(exclusions->trusts("abcd"));
}

}  // namespace

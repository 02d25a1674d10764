/*
 * Checks the store against a real SQLite file in a folder of the test's own. Many tests reach the
 * same file through file(), past the store, and plant old tables, odd rows or triggers there to
 * bring about states and failures that the store's methods would not produce. Calling open() again
 * plays the next start of the program, which is when upgrades, cleanups and the loading of
 * exclusions take place. Several tests therefore need open() once before they add rows, so that
 * the tables are there.
 */
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

#include "base/files.h"
#include "db/activity.h"
#include "db/exclusions.h"
#include "db/file_hash_cache.h"
#include "db/quarantine_items.h"
#include "db/usage.h"
#include "platform/hidden.h"
#include "private_store.h"
#include "state/types.h"

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::Field;
using testing::IsEmpty;
using testing::Pair;
using testing::UnorderedElementsAre;

class Store : public PrivateStore {};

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

  EXPECT_EQ(open()->get_app_stats().value().threats_blocked, 8u);
  // The upgrade adds these three columns to a table that was made without them, and the row from
  // before counts 0 in them.
  old.query("SELECT not_checked + unchanged + skipped_folders FROM scan_history",
            [](const db::Row& row) { EXPECT_EQ(row.integer(0), 0); })
      .value();
  // This row looks like '2' and '3' but comes after the upgrade. Opening the file again must leave
  // the total at 8, where the first opening brought it from 10, and two of the five rows remain.
  old.run(
         "INSERT INTO threat_log (id, name, path, severity, threat_type, detected_at) "
         "VALUES ('5', 'x', '', '', 'Suspicious Process', '')")
      .value();

  EXPECT_EQ(open()->get_app_stats().value().threats_blocked, 8u);
  int left = 0;
  old.query("SELECT id FROM threat_log", [&](const db::Row&) { ++left; }).value();
  EXPECT_EQ(left, 2);
}

TEST_F(Store, RemovesTheReportsThatEachScanRepeated) {
  const auto ids = [&] {
    return file()
        .list("SELECT id FROM threat_log ORDER BY rowid", [](const db::Row& row) { return row.text(0); })
        .value();
  };
  open();
  // Without this setting the next open() runs the cleanup again, now on the rows put in here.
  file()
      .run(R"(
    DELETE FROM settings WHERE key = 'cleanup_repeated_reports';
    INSERT INTO threat_log (id, name, path, severity, threat_type, detected_at, action_taken) VALUES
      ('1', 'x', '/waits', '', '', '1', 'reported'),
      ('2', 'x', '/safe', '', '', '1', 'allowed'),
      ('3', 'other', '/waits', '', '', '2', 'reported'),
      ('4', 'x', '/waits', '', '', '3', NULL),
      ('5', 'x', '/safe', '', '', '3', 'allowed'),
      ('6', 'x', '/back', '', '', '3', 'restored'),
      ('7', 'x', '/back', '', '', '4', 'restored'),
      ('8', 'x', '/home', '', 'ransomware', '4', 'alerted'),
      ('9', 'x', '/home', '', 'ransomware', '5', 'alerted');)")
      .value();
  open();
  // '1' gives way to '4' and '2' to '5', the later rows with the same name and path. '3' has
  // another name, and the restored rows ('6', '7') and the ransomware alerts ('8', '9') stay
  // although they repeat.
  EXPECT_THAT(ids(), ElementsAre("3", "4", "5", "6", "7", "8", "9"));
  // A copy of '5' is a repeat, but the cleanup is done by now, so nothing goes: 7 + 1 = 8 rows.
  file()
      .run(
          "INSERT INTO threat_log SELECT '10', name, path, severity, threat_type, detected_at, NULL, "
          "action_taken, source, sha256, of_others FROM threat_log WHERE id = '5'")
      .value();
  open();
  EXPECT_THAT(ids(), testing::SizeIs(8)) << "once";
}

TEST_F(Store, AFileThatIsNoDatabaseIsKeptBesideTheNewOne) {
  const std::string notes = "these are somebody's notes, and no database at all";
  // The second round must not overwrite what the first one set aside, so the number counts up. The
  // store in each round is a temporary that closes at the end of its statement, before the next
  // round replaces the file.
  for (const char* kept : {"quelvane.db.damaged-1", "quelvane.db.damaged-2"}) {
    std::filesystem::remove(folder_.path() / "quelvane.db-wal");
    std::ofstream(folder_.path() / "quelvane.db") << notes;
    EXPECT_TRUE(open()->set_setting("theme", "dark").ok());
    EXPECT_EQ(files::read(folder_.path() / kept, 100).value(), notes);
  }
}

TEST_F(Store, AFolderInItsPlaceIsSetAside) {
  std::filesystem::create_directories(folder_.path() / "quelvane.db/somebody's");
  // A folder can't be opened as a database. It is moved away whole, with what is in it, and a new
  // store takes its name.
  EXPECT_TRUE(open()->set_setting("theme", "dark").ok());
  EXPECT_TRUE(std::filesystem::exists(folder_.path() / "quelvane.db.damaged-1/somebody's"));
}

TEST_F(Store, OnlyItsOwnerMayReadItsFiles) {
  // The store has to narrow the rights of a file that is already there; asking for 0600 when
  // creating one would not be enough.
  std::ofstream(folder_.path() / "quelvane.db").close();  // which others may read
  const auto store = open();
  store->set_setting("theme", "dark").value();
  int files = 0;
  // Looked at while the store is open, because SQLite by default removes its log of changes when
  // the last connection closes.
  for (const auto& entry : std::filesystem::directory_iterator(folder_.path())) {
    EXPECT_EQ(entry.status().permissions(), std::filesystem::perms(0600)) << entry.path();
    ++files;
  }
  EXPECT_EQ(files, 2) << "with the log of changes";
}

TEST_F(Store, NoOtherProcessGetsAtItsFile) {
  // Runs the sqlite3 program as another process would. Only its standard output is compared, so a
  // refusal, which it reports on standard error, reads as "".
  const auto others_read = [&] {
    const std::string store = folder_.path() / "quelvane.db";
    return hidden::output_within({"sqlite3", {store, "SELECT value FROM settings WHERE key = 'theme'"}}, 60s)
        ->standard_output;
  };
  auto store = open();
  store->set_setting("theme", "dark").value();
  EXPECT_EQ(others_read(), "");
  // On POSIX systems a process loses its record locks on a file as soon as it closes any
  // descriptor of that file. The store must keep others out even after this read.
  files::read(folder_.path() / "quelvane.db", 1 << 20)
      .value();  // as a scan does, which ends SQLite's own lock
  EXPECT_EQ(others_read(), "");

  store.reset();
  // The same command now gets the value, which shows that the empty answers above came from the
  // open store and not from a command that fails anyway.
  EXPECT_EQ(others_read(), "dark\n");
}

TEST_F(Store, SettingsTellAbsentFromEmpty) {
  auto store = open();
  EXPECT_EQ(store->get_setting("theme").value(), std::nullopt);
  store->set_setting("theme", "dark").value();
  // Writing "" leaves a row with an empty value. Only a key without a row gives nullopt.
  store->set_setting("theme", "").value();
  EXPECT_EQ(store->get_setting("theme").value(), "");
  store.reset();
  EXPECT_EQ(open()->get_setting("theme").value(), "") << "kept between two runs";
}

TEST_F(Store, TwoWhoChangeAListAtOnceLoseNothing) {
  const auto store = open();
  EXPECT_TRUE(store->get_list<std::string>("told").value().empty());
  // Each round reads the list, adds one id and writes the list back. If the two threads could get
  // between each other's read and write, the later write would drop the other's id, and fewer than
  // 2 × 50 = 100 would be left.
  const auto tell = [&](const std::string& who) {
    for (int i = 0; i < 50; ++i) {
      store->change_list<std::string>("told", [&](auto& ids) { ids.push_back(who + std::to_string(i)); })
          .value();
    }
  };
  { const std::jthread one(tell, "a"), other(tell, "b"); }
  // Both threads have ended by now: a jthread joins when it is destroyed, at the end of the block
  // above.
  EXPECT_EQ(store->get_list<std::string>("told").value().size(), 100u);
}

TEST_F(Store, AListLosesWhatCantBeReadAlone) {
  const auto store = open();
  const auto add = [&](const std::string& id) {
    return store->change_list<std::string>("told", [&](auto& ids) { ids.push_back(id); });
  };
  // What is stored, and what it becomes once "new" is added. In a list, entries that are no
  // strings (7 and null) are dropped and the others stay in order. An object, a list that is cut
  // off and an empty text each count as an empty list.
  const std::pair<const char*, const char*> cases[] = {
      {R"(["a",7,"b",null])", R"(["a","b","new"])"},
      {R"({"a":"b"})", R"(["new"])"},
      {"[\"a\"", R"(["new"])"},
      {"", R"(["new"])"},
  };
  for (const auto& [stored, changed] : cases) {
    store->set_setting("told", stored).value();
    add("new").value();
    EXPECT_EQ(store->get_setting("told").value(), changed) << stored;
  }

  // Now the query itself fails. That must not pass for an empty list, or the next change would
  // write a list with one id over all that was there.
  file().run("ALTER TABLE settings RENAME TO gone").value();
  EXPECT_FALSE(store->get_list<std::string>("told").ok()) << "a store that fails is no empty list";
  EXPECT_FALSE(add("newer").ok());
}

TEST_F(Store, KeepsTheIdsThatWaitInTheConsole) {
  const auto store = open();
  // The condition holds, since "any" is never written in this test, so the callback gets to make
  // its change.
  const auto set_console_waiting = [&](const std::vector<std::string>& ids) {
    store
        ->change_settings({"any", std::nullopt},
                          [&](db::SettingsInHand& settings) { return settings.set_console_waiting(ids); })
        .value();
  };
  // Neither the empty id nor the one with 57 characters is kept. That leaves 600 ids, of which the
  // first 500 stay, "0" to "499". If either of the two took a place, "499" would fall out.
  std::vector<std::string> ids = {"", std::string(57, 'x')};
  for (int i = 0; i < 600; ++i) ids.push_back(std::to_string(i));
  set_console_waiting(ids);
  const auto waiting = store->console_waiting().value();
  EXPECT_EQ(waiting.size(), 500u);
  EXPECT_TRUE(waiting.contains("0") && waiting.contains("499"));

  // When no id is left, the setting holds an empty text and not "[]".
  set_console_waiting({""});
  EXPECT_EQ(store->get_setting("fleet_console_waiting").value(), "");
  store->set_setting("fleet_console_waiting", "no list").value();
  EXPECT_TRUE(store->console_waiting().value().empty());
}

TEST_F(Store, ADamagedTableIsAnErrorAndNoShorterList) {
  const auto store = open();
  for (int i = 0; i < 3; ++i) store->record_activity("file.deleted", "recycle_bin", true, "x").value();
  // The view takes the table's place and has one good row and one bad one: the positive of
  // -9223372036854775808 does not fit in 64 bits, so abs() fails while the query runs. The caller
  // must get the error, and not a list that ends after the first row.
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
  // Writes 201 entries, "0" to "200". The log keeps 200, so "0" is gone and the oldest one left is
  // "1". The list starts with the newest.
  for (int i = 0; i <= 200; ++i)
    store->record_activity("quick_fix.dns_cache", "done", i % 2 == 0, std::to_string(i)).value();
  EXPECT_THAT(store->activity_log(2).value(), ElementsAre(Field(&db::ActivityEntry::message, "200"),
                                                          Field(&db::ActivityEntry::message, "199")));
  const auto all = store->activity_log(1000).value();
  ASSERT_EQ(all.size(), 200u);
  EXPECT_EQ(all.back().message, "1");
}

TEST_F(Store, RewritingACachedFileMakesItTheNewest) {
  const auto store = open();
  const db::CacheEntry entry{"aa", "bb", 5, 7, 5'000'000'001};
  store->upsert_cache_entries({{"/1", entry}, {"/2", entry}, {"/3", entry}}).value();
  // The rewritten row moves behind the others: "/1" had number 1 and now has one above 3, which
  // leaves "/2" as the oldest.
  store->upsert_cache_entries({{"/1", entry}}).value();
  EXPECT_THAT(store->oldest_cache_paths(2).value(), ElementsAre("/2", "/3"));
  // The first argument is the number to go on after, the second how many rows to give: after 2
  // comes row 3, and one row is enough.
  EXPECT_THAT(store->cache_paths_after(2, 1).value(), ElementsAre(Pair(3, "/3")));
  EXPECT_EQ(store->cache_count().value(), 3u);
  std::vector<std::string> paths;
  store
      ->get_all_cache_entries([&](const std::string& path, const db::CacheEntry& found) {
        EXPECT_EQ(found.changed_at, entry.changed_at);
        paths.push_back(path);
      })
      .value();
  EXPECT_THAT(paths, UnorderedElementsAre("/1", "/2", "/3"));
}

TEST_F(Store, CachedFilesAreWrittenAndDeletedAsAWhole) {
  const auto store = open();
  store->upsert_cache_entries({{"/1", {"a"}}, {"/2", {"a"}}}).value();
  // Each trigger lets the first path of a batch through and stops the second, so the failure comes
  // when half the work is done.
  file()
      .run(
          "CREATE TRIGGER keep BEFORE DELETE ON file_hash_cache WHEN old.path = '/2' BEGIN SELECT "
          "RAISE(ABORT, "
          "'kept'); END;"
          "CREATE TRIGGER refuse BEFORE INSERT ON file_hash_cache WHEN new.path = '/4' BEGIN SELECT "
          "RAISE(ABORT, 'refused'); END;")
      .value();
  EXPECT_EQ(store->delete_cache_entries({"/1", "/2"}).error().message, "kept");
  EXPECT_EQ(store->upsert_cache_entries({{"/3", {"a"}}, {"/4", {"a"}}}).error().message, "refused");
  // "/1" is back although its own delete went through, and "/3" was not kept. The -1 means no
  // limit, as in SQLite's LIMIT.
  EXPECT_THAT(store->oldest_cache_paths(-1).value(), ElementsAre("/1", "/2"));
  // Counts the rows that were really deleted; "/0" was never in the cache.
  EXPECT_EQ(store->delete_cache_entries({"/0", "/1"}).value(), 1u);
}

TEST_F(Store, QuarantinedFilesAreListedUntilTheyLeave) {
  const auto store = open();
  db::QuarantineItem item{"1", "a", "/a", "x", "high", "2025-01-01T00:00:00+00:00", 9};
  store->insert_quarantine_item(item).value();
  EXPECT_TRUE(store->restore_quarantine_item("1").value());
  EXPECT_THAT(store->get_quarantine_items().value(), IsEmpty());
  item.file_name = "b";
  // An id whose item has left can be used again, and the new item is listed under it.
  store->insert_quarantine_item(item).value();
  EXPECT_THAT(store->get_quarantine_items().value(), ElementsAre(Field(&db::QuarantineItem::file_name, "b")));
  EXPECT_FALSE(store->delete_quarantine_item("1").value()) << "it is being taken in";
  // An item is listed as soon as it is inserted, but it can be deleted only after this call, which
  // names it by its id and the time it was taken in. The second delete returns false because the
  // item has left.
  store->finish_quarantine("1", item.quarantined_at).value();
  EXPECT_TRUE(store->delete_quarantine_item("1").value());
  EXPECT_FALSE(store->delete_quarantine_item("1").value());
}

TEST_F(Store, TellsTheScansThatEndedFromThoseThatRun) {
  const auto store = open();
  const auto scan = [](std::string type, std::string at) {
    return types::ScanResult{.scan_type = type, .started_at = at, .completed_at = at, .threats = {{}, {}}};
  };
  const std::string drive = store->begin_scan("usb", "2025-01-04T00:00:00+00:00").value();
  store->begin_scan("full", "2025-01-05T00:00:00+00:00").value();
  store->insert_scan_as(scan("full", "2025-01-01T00:00:00+00:00"), "completed").value();
  store->insert_scan_as(scan("recheck", "2025-01-02T00:00:00+00:00"), "completed").value();
  // A scan counts once it has ended, and a recheck does not count. Of the four rows so far, that
  // leaves the full scan of 1 January.
  EXPECT_EQ(store->scans_completed().value(), 1u);

  store->finish_scan(drive, scan("usb", "2025-01-04T01:00:00+00:00"), "drive_removed").value();
  // No scan was begun under this id, so the result gets a row of its own instead of being lost.
  store->finish_scan("unknown", scan("Full", "2025-01-03T00:00:00+00:00"), "completed").value();
  // Only the full scan of 5 January is still open. It is closed as "stopped".
  EXPECT_EQ(store->close_unfinished_scans().value(), 1u);
  const auto history = store->get_scan_history(10).value();
  const auto status = &types::ScanHistoryEntry::status;
  // The newest comes first: 5, 4, 3 and 1 January. The recheck of 2 January is left out.
  EXPECT_THAT(history, ElementsAre(Field(status, "stopped"), Field(status, "drive_removed"),
                                   Field(status, "completed"), Field(status, "completed")));
  EXPECT_EQ(history[1].threats_found, 2u);
  // The scan of 5 January was stopped, and the one of 3 January is a "Full" with a capital letter,
  // which is not matched. The one of 1 January remains.
  EXPECT_EQ(store->last_full_scan(), times::parse_rfc3339("2025-01-01T00:00:00Z"));
  // The number passed in gives way to the count from the table, which takes in every ended scan
  // but the recheck, however it ended: 4 and not 99.
  EXPECT_EQ(store->shown_stats({.scans_completed = 99}).scans_completed, 4u);
}

TEST_F(Store, SumsUsageAndDeletesItAsAWhole) {
  const auto store = open();
  EXPECT_FALSE(store->usage_has_data().value());
  file()
      .run(
          "INSERT INTO usage_app_day (day, app, cpu_ms, mem_peak, net_up) VALUES ('2025-01-01', 'a', 1, 5, "
          "0), "
          "('2025-01-02', 'a', 2, 9, 1), ('2025-01-03', 'a', 4, 7, 1);"
          "INSERT INTO usage_hour (hour, in_use_ms, last_use) VALUES (3600, 5, 8), (7200, 6, NULL);"
          "INSERT INTO usage_apps (app, kind) VALUES ('a', 'launcher'), ('b', 'service');"
          "INSERT INTO settings VALUES ('usage_last_seen', '1');")
      .value();
  // Both days belong to the range. CPU time is added up (1 + 2 = 3), while the memory peak is the
  // highest of the days (9), and 3 January stays out.
  const auto apps = store->usage_app_days("2025-01-01", "2025-01-02").value();
  ASSERT_EQ(apps.size(), 1u);
  EXPECT_EQ(apps[0].cpu_ms, 3);
  EXPECT_EQ(apps[0].mem_peak, 9);
  // The first day with traffic, not the first with a row: 1 January has sent 0.
  EXPECT_EQ(store->usage_internet_from("2025-01-01").value(), "2025-01-02");
  EXPECT_EQ(store->usage_apps()->at("a").kind, db::AppKind::Program);
  EXPECT_EQ(store->usage_apps()->at("b").kind, db::AppKind::Service);
  // The end of the range is left out here, unlike with days, so the hour that starts at 7200 is
  // missing.
  const auto hours = store->usage_hours(3600, 7200).value();
  ASSERT_EQ(hours.size(), 1u);
  EXPECT_EQ(hours[0].last_use, 8);

  // A negative start is kept as it is. "Not set" is told by nullopt and not by a special number.
  store->usage_set_since(-5).value();
  EXPECT_EQ(store->usage_since().value(), -5);
  file()
      .run("CREATE TRIGGER keep BEFORE DELETE ON usage_apps BEGIN SELECT RAISE(ABORT, 'kept'); END;")
      .value();
  EXPECT_FALSE(store->usage_delete_all().ok());
  EXPECT_TRUE(store->usage_has_data().value()) << "a failure in the middle leaves everything";
  file().run("DROP TRIGGER keep").value();
  store->usage_delete_all().value();
  EXPECT_FALSE(store->usage_has_data().value());
  EXPECT_EQ(store->usage_since().value(), std::nullopt);
  // The settings that go with usage are deleted along with its tables.
  EXPECT_EQ(store->get_setting("usage_last_seen").value(), std::nullopt);
}

TEST_F(Store, ExclusionsAreReadAtTheStart) {
  open();
  // The first store read its exclusions before these rows came, so only the one opened next knows
  // them. The row of type 'other' is passed over, which is why "/z/a" is not excluded.
  file()
      .run(
          "INSERT INTO exclusions VALUES ('1', 'folder', '/home/me/Docs', NULL, '1'), ('2', 'file', '/x', "
          "'ABCD', '2'), "
          "('3', 'file', '/y', NULL, '3'), ('4', 'other', '/z', NULL, '4')")
      .value();
  const auto store = open();
  EXPECT_TRUE(store->is_excluded_path("/home/me/Docs/a/b.txt"));
  EXPECT_FALSE(store->is_excluded_path("/home/me/Docs2/a"));
  EXPECT_FALSE(store->is_excluded_path("/home/me/docs/a")) << "letter case counts";
  EXPECT_FALSE(store->is_excluded_path("/z/a"));
  // The hash was stored as 'ABCD'. Letter case does not count in hashes, though it does in paths.
  EXPECT_TRUE(store->is_trusted("abcd"));
}

TEST_F(Store, AFolderExclusionCoversWhatIsBelowIt) {
  const auto store = open();
  // In sorted order "/home/me/Docs/z" comes after "/home/me/Docs/old/", which does not cover it,
  // and "Docs-2" comes before "Docs/". A lookup that tried only the nearest entry before a path
  // would miss the outer folder.
  for (const char* folder : {"/home/me/Docs", "/home/me/Docs/old/", "/home/me/Docs-2", "/opt/\uFFFD"})
    store->exclude_folder(folder).value();
  // The folder itself is not covered, only what lies below it, and a name that merely starts the
  // same is not either. The byte FF is not valid UTF-8 and is matched as the replacement character
  // U+FFFD, so the exclusion saved with that character covers it.
  for (const auto& [path, excluded] : std::initializer_list<std::pair<const char*, bool>>{
           {"/home/me/Docs/a/b.txt", true},
           {"/home/me/Docs/old/b.txt", true},
           {"/home/me/Docs/z", true},
           {"/home/me/Docs-2/a", true},
           {"/home/me/Docs", false},
           {"/home/me/Docs2/a", false},
           {"/home/me/docs/a", false},
           {"\\home\\me\\Docs\\a", false},
           {"/opt/\xFF/a", true},
           {"/", false},
           {"", false},
       }) {
    EXPECT_EQ(store->is_excluded_path(path), excluded) << path;
  }
  for (const char* drive : {"", "/", "//"}) {
    EXPECT_EQ(store->exclude_folder(drive).error().message,
              "A whole drive cannot be excluded. Choose a folder on it.");
  }
}

TEST_F(Store, ExclusionsChangedAtOnceEndAsTheTableTells) {
  const auto store = open();
  const auto change = [&](const std::string& name) {
    for (int i = 0; i < 20; ++i) {
      const std::string folder = "/" + name + std::to_string(i);
      const auto added = store->exclude_folder(folder).value();
      // An exclusion must hold as soon as exclude_folder() returns, even while the other thread
      // changes the list.
      EXPECT_TRUE(store->is_excluded_path(folder + "/a"));
      if (i % 2 == 0) store->remove_exclusion(added.id).value();
    }
  };
  { const std::jthread one(change, "one"), two(change, "two"); }
  // The folders with even numbers were removed again, the odd ones stay. A thread that put back a
  // list read before the other's change would lose an added folder or revive a removed one.
  for (const std::string name : {"one", "two"}) {
    for (int i = 0; i < 20; ++i)
      EXPECT_EQ(store->is_excluded_path("/" + name + std::to_string(i) + "/a"), i % 2 == 1);
  }
}

}  // namespace

/*
 * Damages the files of an SQLite store in many ways and checks that opening it again still yields
 * a working store with the rows that could be read. The fixture fills a store, copies it with or
 * without its log of changes, and overwrites or cuts the copy. One test does this at random and
 * compares the result with what plain SQLite reads from the same damaged files; the others each
 * aim at one place, such as an index, the first page or the log. Across them, rows that were
 * removed must not come back, and an untouched row must not get lost.
 */
#include "db/mending.h"

#include <fmt/format.h>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <random>
#include <sys/wait.h>
#include <unistd.h>

#include "base/files.h"
#include "db/exclusions.h"
#include "db/file_hash_cache.h"
#include "db/quarantine_items.h"
#include "file_steps.h"
#include "number_from.h"
#include "private_store.h"
#include "state/types.h"

namespace {

namespace fs = std::filesystem;
using testing::IsSupersetOf;

using Rows = std::map<std::string, std::string>;

// Pages count from 1 in SQLite, so page n begins at (n - 1) * kPage in the file.
constexpr std::streamoff kPage = 4096;

/// A store that was used for a while, and then damaged.
class Mending : public PrivateStore {
 protected:
  // Gives 0 up to below - 1, so below must be at least 1.
  int random(int below) { return std::uniform_int_distribution(0, below - 1)(random_); }

  void fill(db::Database& store) {
    for (int i = 0; i < 40; ++i) {
      // Every eighth value is longer than two pages, so that its row goes on in overflow pages and
      // mending has to follow them.
      const std::string value = fmt::format("{}{}", i, std::string(i % 8 == 0 ? 9000 : 30, 'v'));
      store.set_setting(fmt::format("setting {}", i), value).value();
    }
    std::vector<std::string> removed;
    for (int i = 0; i < 120; ++i) {
      const auto added = store.exclude_folder(fmt::format("/home/someone/projects/{}", i)).value();
      // Removes 40 of the 120 folders again. Their ids are kept, since a row found in space given
      // free must not be taken for a living one.
      if (i % 3 == 0) removed.push_back(added.id);
    }
    for (const std::string& id : removed) store.remove_exclusion(id).value();
    removed_.insert(removed.begin(), removed.end());
    // Brings what was written so far into the file itself, while the changes that follow start out
    // in the log. A copy of both then has rows in either place.
    file().run("PRAGMA wal_checkpoint").value();
    for (int i = 0; i < 60; ++i) {
      const std::string id = fmt::format("found-{}", i), path = fmt::format("/home/someone/{}.exe", i);
      store.insert_quarantine_item({id, "x", path, "Test", "high", "2026-01-01T00:00:00Z", 7}).value();
      store.insert_threat({id, "Test", path, "high", "Malware", "2026-01-01T00:00:00Z"}, "usb", "quarantined")
          .value();
    }
    // Gives the remaining tables rows too, with numbers, defaults and a NULL among them, as
    // LosesNothingWithThePagesThatLeadToOthers fails for a table that has none.
    file()
        .run(R"(
      INSERT INTO scan_history (id, scan_type, started_at) VALUES ('s1', 'quick', 't'), ('s2', 'full', 't');
      INSERT INTO activity_log VALUES ('a1', 'file.deleted', 'done', 1, 'm', 't'), ('a2', 'x', 'x', 0, '', 't');
      INSERT INTO update_history VALUES ('u1', 'definitions', '1', 'd', 'completed', 't');
      INSERT INTO usage_hour (hour, in_use_ms) VALUES (495000, 7), (495001, 8);
      INSERT INTO usage_day (day, in_use_ms, first_use) VALUES ('2026-01-01', 7, 1), ('2026-01-02', 8, 0);
      INSERT INTO usage_app_day (day, app) VALUES ('2026-01-01', 'a'), ('2026-01-01', 'b');
      INSERT INTO usage_apps (app, kind) VALUES ('a', 'app'), ('b', 'app');
      INSERT INTO usage_apps VALUES ('c', 'app', 'n', 'p', 's', 5), ('d', 'app', 'n', 'p', 's', NULL);)")
        .value();
    std::vector<std::pair<std::string, db::CacheEntry>> cached;
    for (int i = 0; i < 300; ++i)
      cached.push_back(
          {fmt::format("/usr/lib/{}", i), {std::string(64, 'a'), std::string(32, 'b'), i, 1, i}});
    store.upsert_cache_entries(cached).value();
  }

  fs::path store_file() const { return folder_.path() / "quelvane.db"; }

  /// With the log of changes, where one stands beside it.
  static void copy_store(const fs::path& from, const fs::path& to) {
    // A log that already stands at the target stays there if the source has none, and would then
    // be read with the wrong file. Callers clear it away first where that can happen.
    for (const char* ending : {"", "-wal"}) {
      if (fs::exists(from.string() + ending))
        fs::copy_file(from.string() + ending, to.string() + ending, fs::copy_options::overwrite_existing);
    }
  }

  void overwrite(const fs::path& file, std::streamoff at, const std::string& bytes) {
    // Opening for reading as well as writing keeps the bytes around the place; for writing alone
    // it would empty the file.
    std::fstream(file, std::ios::in | std::ios::out | std::ios::binary).seekp(at) << bytes << std::flush;
  }

  std::string random_bytes(int count) {
    std::string bytes(static_cast<std::size_t>(count), '\0');
    // One time in three the bytes stay zero, like a page that was never written.
    if (random(3) > 0) std::ranges::generate(bytes, [&] { return static_cast<char>(random(256)); });
    return bytes;
  }

  // Reads the schema, so it has to be asked before the page that holds it is overwritten. It gives
  // 0 for a name that isn't there.
  std::streamoff first_page_of(std::string_view name) {
    std::streamoff first = 0;
    file()
        .query(
            "SELECT rootpage FROM sqlite_schema WHERE name = ?1",
            [&](const db::Row& row) { first = *row.integer(0); }, name)
        .value();
    return first;
  }

  /// Whole pages, or a few bytes, or the file's end.
  void damage(const fs::path& file) {
    const auto size = static_cast<int>(fs::file_size(file));
    const int pages = size / kPage;
    // Three times in four there is a single damage, otherwise up to as many as the file has pages.
    for (int left = random(4) == 0 ? 1 + random(pages) : 1; left > 0; --left) {
      // The first page is picked more often than chance would, because finding everything else
      // depends on it.
      const std::streamoff page = kPage * (random(6) == 0 ? 0 : random(pages));
      // Small damage stays within its page: it starts at 4031 at the latest and is at most 64
      // bytes long.
      if (random(2) == 0) overwrite(file, page, random_bytes(kPage));
      else overwrite(file, page + random(kPage - 64), random_bytes(1 + random(64)));
    }
    if (random(20) == 0) fs::resize_file(file, static_cast<std::uintmax_t>(random(size)));
  }

  /// What SQLite can read, row by row, of a file as it stands.
  Rows readable(const fs::path& folder, const std::string& what) {
    Rows found;
    auto store = db::Sqlite::open(folder / "quelvane.db", std::chrono::seconds(1)).value();
    // Each row is asked for by itself and its error ignored, so one that can't be read doesn't end
    // the search for those behind it. 200 is more than the rows that fill() gives any table read
    // this way.
    for (int row = 1; row <= 200; ++row) {
      store
          .query(
              what, [&](const db::Row& it) { found[it.text(0).value_or("")] = it.text(1).value_or(""); },
              int64_t{row})
          .ignore();
    }
    return found;
  }

  static Rows unharmed(const Rows& before, const Rows& after) {
    Rows same;
    // Key and value must both be as before. A row that SQLite still reads, but with a changed
    // value, is thus not demanded from the mended store.
    std::ranges::set_intersection(before, after, std::inserter(same, same.end()));
    return same;
  }

  // Starts from the same state in each test unless it is seeded, so a failure can be repeated.
  std::mt19937 random_;
  std::set<std::string> removed_;
};

/// As by `kill -9` after this time, whatever the work is doing.
void dies_within(int microseconds, const std::function<void()>& work) {
  // The work runs in a child process, which the alarm's signal ends on the spot, with no
  // destructor run and nothing put in order. The parent waits for that end before it touches the
  // files.
  const pid_t child = ::fork();
  if (child == 0) {
    ::ualarm(static_cast<useconds_t>(microseconds), 0);
    // If the work is done before the alarm, the child leaves without running the cleanup that
    // belongs to the parent.
    work();
    ::_exit(0);
  }
  ::waitpid(child, nullptr, 0);
}

/// By hand it runs longer, and otherwise: ROUNDS=3000 SEED=7
TEST_F(Mending, WhateverIsDamagedTheStoreOpensWithAllThatCanBeRead) {
  constexpr const char* kSettings = "SELECT key, value FROM settings WHERE rowid = ?1";
  constexpr const char* kExclusions = "SELECT id, path FROM exclusions WHERE rowid = ?1 AND kind = 'folder'";
  // The further conditions leave out rows whose other columns were hit, since get_quarantine_items
  // need not list those.
  constexpr const char* kQuarantined =
      "SELECT id, original_path FROM quarantine_items "
      "WHERE rowid = ?1 AND status = 'quarantined' AND size = 7 AND under_way = 'taking'";
  const int seed = number_from("SEED", 1);
  random_.seed(static_cast<unsigned>(seed));
  const fs::path whole = folder_.path() / "whole", logged = folder_.path() / "logged";
  {
    const auto store = open();
    // The copy has to be made while the store is open: closing the last connection moves the log
    // into the file and removes it. That is also why the copy made after this block is whole
    // without one.
    fill(*store);
    // One that ended as it should, and one whose last changes are still beside it.
    copy_store(store_file(), logged);
  }
  fs::copy_file(store_file(), whole);
  const auto settings = readable(folder_.path(), kSettings);
  const auto exclusions = readable(folder_.path(), kExclusions);
  const auto quarantined = readable(folder_.path(), kQuarantined);

  for (int round = 0; round < number_from("ROUNDS", 60); ++round) {
    SCOPED_TRACE(fmt::format("seed {}, round {}", seed, round));
    const fs::path copy = folder_.path() / "copy";
    // Clears the log and the damaged files put aside in the round before, as well as the store.
    for (const auto& entry : fs::directory_iterator(folder_.path())) {
      if (entry.path().filename().string().starts_with("quelvane.db")) fs::remove(entry.path());
    }
    fs::remove_all(copy);
    fs::create_directory(copy);
    const bool has_log = random(2) == 0;
    copy_store(has_log ? logged : whole, store_file());
    const bool damages_log = has_log && random(3) == 0;
    damage(damages_log ? store_file().string() + "-wal" : store_file().string());
    // Keeps the damaged state for comparison. It must be taken before the store is opened, because
    // opening mends the files in place.
    copy_store(store_file(), copy / "quelvane.db");

    // Some rounds break off the mending itself, at a certain step or after up to 20 milliseconds
    // or both. The next opening has to cope with what was left half done.
    if (random(3) == 0) file_steps::killed_at(random(12), [&] { open(); });
    if (random(3) == 0) dies_within(1 + random(20'000), [&] { open(); });
    const auto opened = db::Database::open(folder_.path());
    ASSERT_TRUE(opened.ok()) << opened.error().display();
    db::Database& store = **opened;
    // The mended store must take new rows as well, not just show the old ones.
    ASSERT_TRUE(store.exclude_folder("/new").ok());
    ASSERT_TRUE(store.insert_quarantine_item({"new", "x", "/x", "Test", "high", "now", 7}).ok());
    ASSERT_TRUE(store.set_setting("new", "x").ok());

    Rows exclusions_now, quarantined_now;
    for (const auto& exclusion : store.list_exclusions().value())
      exclusions_now[exclusion.id] = exclusion.path;
    for (const auto& item : store.get_quarantine_items().value())
      quarantined_now[item.id] = item.original_path;
    for (const std::string& id : removed_) ASSERT_FALSE(exclusions_now.contains(id)) << id;
    // An older state of a page that was damaged in the log could bring back what was removed since.
    if (damages_log) continue;
    // More than SQLite can read is welcome, as mending may also find rows on pages that nothing
    // leads to any more.
    ASSERT_THAT(store.get_all_settings().value(),
                IsSupersetOf(unharmed(settings, readable(copy, kSettings))));
    ASSERT_THAT(exclusions_now, IsSupersetOf(unharmed(exclusions, readable(copy, kExclusions))));
    ASSERT_THAT(quarantined_now, IsSupersetOf(unharmed(quarantined, readable(copy, kQuarantined))));
  }
}

/// A new table needs rows in fill(): here it shows whether they can be told from those of others.
TEST_F(Mending, LosesNothingWithThePagesThatLeadToOthers) {
  fill(*open());
  // Writes each row as a JSON array, so that tables of any shape can be compared whole. The
  // leading 1 is there because every column name is put after a comma.
  const auto rows_of_tables = [&] {
    std::map<std::string, std::vector<std::string>> rows;
    db::Sqlite store = file();
    const auto tables = store.list("SELECT name FROM sqlite_schema WHERE type = 'table'",
                                   [](const db::Row& row) { return row.text(0); });
    for (const std::string& table : *tables) {
      std::string columns;
      store
          .query(
              "SELECT name FROM pragma_table_info(?1)",
              [&](const db::Row& row) { columns += ", \"" + *row.text(0) + "\""; }, table)
          .value();
      rows[table] = store
                        .list(fmt::format("SELECT json_array(1{}) FROM {} ORDER BY rowid", columns, table),
                              [](const db::Row& row) { return row.text(0); })
                        .value();
    }
    return rows;
  };
  const auto before = rows_of_tables();
  for (const auto& [table, rows] : before) EXPECT_FALSE(rows.empty()) << table;
  // The first page, which says where each table begins, and the table's own first one.
  for (const std::streamoff page : {std::streamoff{1}, first_page_of("exclusions")})
    overwrite(store_file(), (page - 1) * kPage, random_bytes(kPage));
  EXPECT_NE(open()->setting_or(db::mending::kMended, ""), "");
  // The note about the mending is a row that wasn't there before, and would spoil the comparison.
  file().change("DELETE FROM settings WHERE key = ?1", std::string_view(db::mending::kMended)).value();
  EXPECT_EQ(rows_of_tables(), before);
}

TEST_F(Mending, ADamagedIndexIsMadeAnewAndNobodyTold) {
  fill(*open());
  // This is the index SQLite makes by itself for the key of settings. The 900 bytes from 3000 on
  // lie within its first page, where entries fill up from the end.
  overwrite(store_file(), (first_page_of("sqlite_autoindex_settings_1") - 1) * kPage + 3000,
            random_bytes(900));
  const auto store = open();
  // Looks the settings up by key, which is what a broken index would hinder.
  for (int i = 0; i < 40; ++i)
    EXPECT_NE(store->get_setting(fmt::format("setting {}", i)).value(), std::nullopt) << i;
  EXPECT_FALSE(fs::exists(store_file().string() + ".damaged-1"));
  EXPECT_EQ(store->setting_or(db::mending::kMended, ""), "") << "nothing is missing";
}

/// Only the log has the exclusions' page then, and it comes behind many that nobody has any more.
TEST_F(Mending, AFileThatLostItsEndStillHasWhatIsInTheLog) {
  const fs::path kept = folder_.path() / "kept";
  {
    const auto store = open();
    // Takes about 220 pages, so that the pages written after it lie far behind the place where the
    // file is cut.
    store->set_setting("large", std::string(900'000, 'x')).value();
    // Empties the log into the file, so that the folders added next stand in the log alone.
    file().run("PRAGMA wal_checkpoint(TRUNCATE)").value();
    for (int i = 0; i < 100; ++i) store->exclude_folder(fmt::format("/kept/{}", i)).value();
    copy_store(store_file(), kept);
  }
  for (const int pages : {5, 0}) {
    copy_store(kept, store_file());
    fs::resize_file(store_file(), static_cast<std::uintmax_t>(pages * kPage));
    EXPECT_EQ(open()->list_exclusions().value().size(), 100u) << pages;
  }
}

/// SQLite reads a row whose place has a wrong bit that no place can have.
TEST_F(Mending, KeepsARowWhosePlaceSQLiteStillFinds) {
  {
    const auto store = open();
    ASSERT_TRUE(store->exclude_folder("/kept").ok());
    file().run("PRAGMA wal_checkpoint(TRUNCATE)").value();
  }
  // A leaf page has a head of 8 bytes, followed by the two-byte places of its rows, high byte
  // first. Setting the top bit turns a place of 4000 into 36768, far outside a page of 4096.
  const std::streamoff place = (first_page_of("exclusions") - 1) * kPage + 8;
  std::string byte(1, '\0');
  std::ifstream(store_file(), std::ios::binary).seekg(place).read(byte.data(), 1);
  byte[0] = static_cast<char>(byte[0] | 0x80);
  overwrite(store_file(), place, byte);
  const auto exclusions = open()->list_exclusions().value();
  ASSERT_EQ(exclusions.size(), 1u);
  EXPECT_EQ(exclusions.front().path, "/kept");
}

/// Every row of this file claims to be as long as all of it, and goes on in the same page for ever.
TEST_F(Mending, AFileMadeToKeepTheReaderBusyDoesNot) {
  constexpr int kPages = 4000, kHere = 489;
  // Writes the highest byte first, as SQLite's files have it.
  const auto number = [](uint32_t value, int bytes) {
    std::string text;
    while (bytes-- > 0) text += static_cast<char>(value >> (8 * bytes));
    return text;
  };
  // Of a row this long SQLite keeps 489 bytes in the page itself and puts 4092 into each overflow
  // page, whose first four bytes name the next one. The row so claims 489 + 4092 * 3997 =
  // 16,356,213 bytes.
  const uint32_t size = kHere + 4092 * (kPages - 3);
  std::string row;
  // The length is written in groups of seven bits; the top bit says that another byte follows, so
  // the last one goes without it.
  for (const int shift : {21, 14, 7}) row += static_cast<char>((size >> shift) | 0x80);
  row += static_cast<char>(size & 0x7f);
  row += '\7' + std::string(kHere, '\1') + number(2, 4);
  const auto begin = static_cast<uint32_t>(kPage) - static_cast<uint32_t>(row.size());
  // The row takes 4 + 1 + 489 + 4 = 498 bytes and begins at 3598, which leaves room for 1795
  // places. All of them point to this one row.
  const uint32_t count = (begin - 8) / 2;
  std::string page = '\x0d' + number(0, 2) + number(count, 2) + number(begin, 2) + '\0';
  for (uint32_t i = 0; i < count; ++i) page += number(begin, 2);
  page.resize(begin);
  page += row;
  std::string whole(kPage, '\0');
  // Page 2 names itself as the next one, so a reader that follows the chain without counting would
  // not come to an end.
  whole += number(2, 4) + std::string(kPage - 4, 'x');
  for (int i = 2; i < kPages; ++i) whole += page;
  overwrite(store_file(), 0, whole);
  EXPECT_TRUE(open()->list_exclusions().value().empty());
}

/// The first page of the file tells where everything else is, and the log's head whether it counts.
TEST_F(Mending, ABadSectorTakesOnlyWhatItHolds) {
  const fs::path logged = folder_.path() / "logged", whole = folder_.path() / "whole";
  Rows settings;
  {
    const auto store = open();
    fill(*store);
    settings = store->get_all_settings().value();
    copy_store(store_file(), logged);
  }
  fs::copy_file(store_file(), whole);
  const std::string file = store_file(), log = file + "-wal";
  for (const auto& [store, damaged] :
       {std::pair(whole, file), std::pair(logged, file), std::pair(logged, log)}) {
    // copy_store brings a log only where the source has one, so an old one has to go first.
    fs::remove(log);
    copy_store(store, file);
    file_steps::damage_first_sector(damaged);
    const auto opened = db::Database::open(folder_.path());
    file_steps::damage_first_sector("");
    ASSERT_TRUE(opened.ok()) << opened.error().display();
    // Counts the old settings that are unchanged, as the mended store may hold further ones.
    EXPECT_EQ(unharmed(settings, (*opened)->get_all_settings().value()).size(), settings.size()) << damaged;
    EXPECT_EQ((*opened)->get_quarantine_items()->size(), 60u) << damaged;
  }
  // Each of the three cases left its damaged files under the next number, and the third had a log
  // to put aside.
  EXPECT_TRUE(fs::exists(file + ".damaged-3-wal"));
}

/// Its checksum is right, but pages can't have no size.
TEST_F(Mending, ALogThatSomebodyMadeUpIsPassedOver) {
  open()->set_setting("theme", "dark").value();
  // The lengths are given because a zero byte would otherwise end the text. 8 + 16 + 8 bytes make
  // up the 32 of a log's head, with no changes behind it.
  const std::string head = std::string("\x37\x7f\x06\x82\0\x2d\xe2\x18", 8) + std::string(16, '\0') +
                           "\xd4\xc7\x03\x13\x8c\x9e\xda\xb8";
  files::replace(store_file().string() + "-wal", head).value();
  EXPECT_EQ(open()->setting_or("theme", ""), "dark");
}

TEST_F(Mending, ADamagedLogOfChangesTakesNothingBack) {
  const fs::path kept = folder_.path() / "kept";
  std::string removed;
  {
    const auto store = open();
    removed = store->exclude_folder("/removed").value().id;
    // Puts the folder into the file, so that its removal stands in the log alone.
    file().run("PRAGMA wal_checkpoint(TRUNCATE)").value();
    for (int i = 0; i < 3; ++i) store->set_setting("theme", "dark").value();
    store->remove_exclusion(removed).value();
    store->set_setting("last", "x").value();
    copy_store(store_file(), kept);
  }
  copy_store(kept, store_file());
  // Skips the log's head of 32 bytes and the first change's own head of 24, and hits the page in
  // it. SQLite by itself stops at the first change whose checksum is wrong, which would lose the
  // removal and "last" behind it.
  overwrite(store_file().string() + "-wal", 32 + 24 + 2000, "damage");
  const auto store = open();
  EXPECT_TRUE(store->list_exclusions().value().empty());
  EXPECT_EQ(store->get_setting("last").value(), "x");
}

}  // namespace

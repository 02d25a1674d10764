/*
 * Tests that findings and other news are told once, across restarts, refused writes and clocks
 * that jump. The fixture keeps one store while start() replaces the notifier on it, which is how a
 * restart is played. Time is an argument of look(), so no test waits; what the notifier shows
 * lands in shown_, and look() boils it down to pages or a number. Triggers in the database make
 * chosen writes fail. One test plays hundreds of random lives against a small model, and the last
 * one checks the wording without any store.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <random>

#include "alerts/finding_notices.h"
#include "alerts/notifier.h"
#include "db/mending.h"
#include "db/quarantine_items.h"
#include "fleet/console_changes.h"
#include "private_store.h"
#include "scripted_service.h"
#include "state/types.h"

namespace {

using namespace std::chrono_literals;
using db::ThreatLogEntry;
using protection_service::Data;
using protection_service::Reply;
using testing::ElementsAre;
using testing::HasSubstr;

// The id is also the file's name in the path, and the time is kept as text, as the store has it.
types::ThreatInfo finding(const std::string& id, times::Time made) {
  return {id, "Eicar-Test", "/d/" + id, "high", "malware", times::rfc3339(made), "malicious"};
}

/// The program with its store, over many runs.
class TellingOnce : public PrivateStore {
 protected:
  // A second call is a restart: what the notifier held in memory is gone, and only what store_
  // holds carries over. Without a link it runs as if there were no service.
  void start(std::shared_ptr<protection_service::ServiceLink> link = nullptr) {
    if (link == nullptr)
      link = std::make_shared<protection_service::ServiceLink>(
          std::make_shared<protection_service::NoService>(), false);
    program_ = std::make_unique<alerts::Notifier>(store_, link, [this](const shell::Notification& notice) {
      // Thrown before the notice is recorded, so shown_ holds only what a person would have seen.
      if (dies_before_showing_) throw std::runtime_error("killed");
      shown_.push_back(notice);
      return true;
    });
  }
  /// What a look tells: the pages, and with more than one finding their number.
  std::vector<std::string> look(times::Time now) {
    // Cleared first, so that a look answers for its own notices alone.
    shown_.clear();
    program_->look(now);
    std::vector<std::string> told;
    // A title such as "9000 ..." on the quarantine page becomes "9000"; a single finding becomes
    // its page, such as "/threat/f".
    for (const auto& [title, body, page] : shown_)
      told.push_back(page == "/quarantine" ? title.substr(0, title.find(' ')) : page);
    return told;
  }
  // Makes inserts into settings fail, all of them for an empty key, else only those of that key.
  // The trigger has a fixed name, so make_room() has to come before a second call.
  void refuse(const std::string& key) {
    const std::string which = key.empty() ? "" : "WHEN NEW.key = '" + key + "'";
    run("CREATE TRIGGER full BEFORE INSERT ON settings " + which + " BEGIN SELECT RAISE(ABORT, 'full'); END");
  }
  // Also lifts a trigger on another table if it bears this name, and does nothing when there is
  // none.
  void make_room() { run("DROP TRIGGER IF EXISTS full"); }
  void run(const std::string& statement) { file().run(statement.c_str()).value(); }

  std::shared_ptr<db::Database> store_ = open();
  std::unique_ptr<alerts::Notifier> program_;
  std::vector<shell::Notification> shown_;
  bool dies_before_showing_ = false;
};

// Random choices from a fixed seed, so that a failure comes back on the next run with the same
// standard library.
class Chance {
 public:
  explicit Chance(unsigned seed) : random_(seed) {}

  bool one_in(int many) { return std::uniform_int_distribution(1, many)(random_) == 1; }
  // Both ends are possible, so 0 is among the results.
  int upto(int most) { return std::uniform_int_distribution(0, most)(random_); }

 private:
  std::mt19937 random_;
};

// The store can't write the finding, yet it has to be told. Writing it later, once there is room,
// must not make it news again.
TEST_F(TellingOnce, AFindingThatTheStoreRefusesIsToldAtOnce) {
  const times::Time now = times::now();
  start();
  look(now);
  run("CREATE TRIGGER full BEFORE INSERT ON threat_log BEGIN SELECT RAISE(ABORT, 'full'); END");
  EXPECT_FALSE(store_->insert_threat(finding("f", now), "realtime", "reported").ok());
  EXPECT_EQ(look(now + 15s).size(), 1u);
  make_room();
  store_->write_unwritten().value();
  EXPECT_EQ(look(now + 30s).size(), 0u);
}

// Each turn of the loop is a look 15 seconds after the last, and `runs` counts only restarts. The
// three lists are the model: a finding goes from waiting to news when the store has it, then to
// unsaved when told, and leaves once that is saved. A restart puts unsaved back into news, since
// the new notifier can't know that those were told.
TEST_F(TellingOnce, EveryFindingWhateverHappens) {
  Chance life(13);
  times::Time now = times::now();
  std::vector<types::ThreatInfo> waiting;  // made, but not noted yet
  std::vector<std::string> news;           // noted since the last look
  std::vector<std::string> unsaved;        // told, but that isn't stored
  bool is_full = false;
  bool notices = true;
  int made = 0;
  start();
  look(now);
  const auto restart = [&] {
    start();
    news.insert(news.end(), unsaved.begin(), unsaved.end());
    unsaved.clear();
  };

  for (int runs = 0; runs < 300;) {
    now += 15s;
    if (life.one_in(3)) {
      // Mostly 0 to 3 findings, but one time in 80 a burst of 200. Their times lie up to 2.5
      // seconds back, so they don't follow the order of the ids.
      for (int count = life.one_in(80) ? 200 : life.upto(3); count > 0; --count)
        waiting.push_back(
            finding("f" + std::to_string(made++), now - std::chrono::milliseconds(life.upto(2500))));
      // Findings then reach the store in another order than they were made in.
      std::ranges::reverse(waiting);
    }
    if (life.one_in(10)) {
      make_room();
      // Flips between full and not full. The trigger is already gone at this point, so only the
      // turn to full has to set it.
      if ((is_full = !is_full)) refuse("");
    }
    // The setting is saved through the same table, so it changes only while there is room; the
    // model's flag changes along with it.
    if (life.one_in(20) && !is_full)
      store_->set_setting("notify_threats", (notices = !notices) ? "true" : "false").value();
    // The clock jumps by up to five hours, forwards or backwards.
    if (life.one_in(30)) now += std::chrono::minutes(life.upto(600) - 300);
    if (!is_full) {
      // The predicate runs once for each element, so it can store the finding as it lets it go.
      // One in five is held back and arrives at a later look.
      std::erase_if(waiting, [&](const types::ThreatInfo& each) {
        if (life.one_in(5)) return false;
        store_->insert_threat(each, "realtime", "reported").value();
        news.push_back(each.id);
        return true;
      });
    }
    // By days only when nothing is on its way: what is a day older than the rest counts as old.
    if (waiting.empty() && news.empty() && unsaved.empty() && life.one_in(30))
      now += std::chrono::hours(life.upto(480) - 240);

    // One finding is told by its page, three as "3". With notices off nothing is expected, but the
    // news still moves on below and isn't told when they are on again.
    const std::vector<std::string> expected =
        news.empty() || !notices
            ? std::vector<std::string>()
            : std::vector{news.size() == 1 ? "/threat/" + news[0] : std::to_string(news.size())};
    // Of the 13 outcomes, 0 dies before showing, 1 and 2 die between the writes, 3 and 4 restart
    // after a whole look, and the rest run on.
    const int death = life.upto(12);
    if (death == 0 && !expected.empty()) {
      dies_before_showing_ = true;
      // Nothing was shown, so news stays as it is and has to come in full after the restart.
      EXPECT_THROW(look(now), std::runtime_error);
      dies_before_showing_ = false;
      ++runs;
      restart();
      continue;
    }
    // Killed after showing, with none or one of the two writes done.
    const bool dies_between = !is_full && (death == 1 || death == 2);
    // 1 refuses both writes. 2 refuses only alerts_last_seen, so the other one gets through.
    if (dies_between) refuse(death == 1 ? "" : "alerts_last_seen");
    ASSERT_EQ(look(now), expected) << "run " << runs;
    // Counts as told but not saved until the lines below find that a write went through.
    unsaved.insert(unsaved.end(), news.begin(), news.end());
    news.clear();
    if (dies_between) make_room();
    // Outcome 2 clears the list as well: the one write that got through has to be enough to
    // remember what was told. A look with room also saves what earlier looks couldn't.
    if (!is_full && death != 1) unsaved.clear();
    if (death <= 4) {
      ++runs;
      restart();
    }
  }
  // Guards the test itself: with few findings the loop would pass without having tried much.
  EXPECT_GT(made, 500);
}

// With nothing saved, a first look tells the finding of 2 minutes ago but not that of 10.
TEST_F(TellingOnce, TheFirstLookTellsTheLastMinutes) {
  const times::Time now = times::now();
  store_->insert_threat(finding("old", now - 10min), "realtime", "reported").value();
  store_->insert_threat(finding("recent", now - 2min), "realtime", "reported").value();
  start();
  EXPECT_THAT(look(now), ElementsAre("/threat/recent"));
  store_->insert_threat(finding("recent", now), "realtime", "quarantined").value();
  EXPECT_THAT(look(now), ElementsAre()) << "what became of it is no news";
  // By its time it is older than "old", which was passed over, yet it is told because it reached
  // the store after the first look. The one of 25 hours ago is too old even so.
  store_->insert_threat(finding("late", now - 20min), "realtime", "reported").value();
  store_->insert_threat(finding("carried over", now - 25h), "realtime", "reported").value();
  EXPECT_THAT(look(now), ElementsAre("/threat/late"));
}

TEST_F(TellingOnce, WhatBecameOfAFileOnlyOnceThatIsCertain) {
  const times::Time now = times::now();
  start();
  look(now);
  for (const std::string id : {"taken", "too large"}) {
    // The item stands in the store as a move not yet finished. While it does, the word
    // "quarantined" in the log isn't enough for a notice.
    store_->insert_quarantine_item({.id = id, .original_path = "/d/" + id}).value();
    store_->insert_threat(finding(id, now), "realtime", "quarantined").value();
    EXPECT_THAT(look(now), ElementsAre()) << "it may still stay where it is";
  }
  store_->finish_quarantine("taken", times::rfc3339(now)).value();
  EXPECT_THAT(look(now), ElementsAre("/threat/taken"));
  // The move was given up. The same id is then logged as reported, and the notice has to speak of
  // that and not of the quarantine.
  store_->forget_quarantine("too large").value();
  store_->insert_threat(finding("too large", now), "realtime", "reported").value();
  EXPECT_THAT(look(now), ElementsAre("/threat/too large"));
  EXPECT_THAT(shown_.front().body, HasSubstr("decide what to do with it"));
}

TEST_F(TellingOnce, AnAttackBeforeAllElse) {
  const times::Time now = times::now();
  start();
  look(now);
  // A note is a finding of this type that is "reported"; the attack itself is "alerted". The two
  // spellings of the type in this test have to count as one.
  const auto note = [&](const std::string& id, times::Time made) {
    types::ThreatInfo found = finding(id, made);
    found.threat_type = "Ransomware";
    store_->insert_threat(found, "realtime", "reported").value();
  };
  // It is one second old at the look, so the notifier holds it back to see whether an attack
  // follows.
  note("note", now + 14s);
  EXPECT_THAT(look(now + 15s), ElementsAre()) << "the files may be about to be encrypted";
  types::ThreatInfo alert = finding("Documents", now + 16s);
  alert.threat_type = "ransomware";
  store_->insert_threat(alert, std::nullopt, "alerted").value();
  store_->insert_threat(finding("other", now + 17s), "realtime", "quarantined").value();
  // The attack's notice stands for the held note and the other finding too: neither is told now,
  // nor at the next look.
  EXPECT_THAT(look(now + 30s), ElementsAre("/threat/Documents"));
  EXPECT_THAT(shown_.front().body, HasSubstr("as ransomware does"));
  EXPECT_THAT(look(now + 45s), ElementsAre());

  note("text", now + 59s);
  EXPECT_THAT(look(now + 60s), ElementsAre());
  // "text" is 16 seconds old at the next look and no longer waits. "another", one second old, is
  // told along with it instead of holding both back again.
  note("another", now + 74s);
  EXPECT_THAT(look(now + 75s), ElementsAre("2")) << "no attack has followed";

  // A fresh note holds back other findings as well, here the malware at the look of 90 seconds.
  store_->insert_threat(finding("malware", now + 80s), "realtime", "quarantined").value();
  note("written again and again", now + 89s);
  EXPECT_THAT(look(now + 90s), ElementsAre());
  // The same id with a new time doesn't start the wait again. Otherwise a file written over and
  // over would keep the malware untold.
  note("written again and again", now + 104s);
  EXPECT_THAT(look(now + 105s), ElementsAre("2")) << "a note silences nothing for long";
}

// Only alerts_last_seen is in the store, with no record of which findings were told. The one dated
// exactly at that time counts as told, the one half an hour later doesn't.
TEST_F(TellingOnce, AnOlderVersionKeptOnlyTheTime) {
  const times::Time now = times::now();
  store_->set_setting("alerts_last_seen", times::rfc3339(now - 1h)).value();
  store_->insert_threat(finding("told", now - 1h), "realtime", "reported").value();
  store_->insert_threat(finding("while it was off", now - 30min), "realtime", "reported").value();
  start();
  EXPECT_THAT(look(now), ElementsAre("/threat/while it was off"));
}

TEST_F(TellingOnce, ThousandsAtOnce) {
  const times::Time now = times::now();
  int made = 0;
  // Writes rows straight into the table in one statement, numbered onwards and one millisecond
  // apart: the first 9000 span just under 9 seconds.
  const auto find = [&](int count) {
    std::string rows;
    for (const int end = made + count; made < end; ++made)
      rows += fmt::format("{}('f{}', 'Eicar-Test', '/d/e', 'high', 'malware', '{}')",
                          rows.empty() ? "" : ", ", made, times::rfc3339(now + made * 1ms));
    run("INSERT INTO threat_log (id, name, path, severity, threat_type, detected_at) VALUES " + rows);
  };
  start();
  find(9000);
  EXPECT_THAT(look(now + 15s), ElementsAre("9000"));
  EXPECT_THAT(look(now + 30s), ElementsAre());
  // Their times, 9 to 11.5 seconds, lie before the look at 15 seconds, so a notifier that went by
  // the time of its last look alone would miss them.
  find(2500);
  start();
  EXPECT_THAT(look(now + 45s), ElementsAre("2500"));
  EXPECT_THAT(look(now + 60s), ElementsAre());
  // All 11,500 rows get a new time, later than the last look. A new time doesn't make a told
  // finding news.
  run(fmt::format("UPDATE threat_log SET detected_at = '{}'", times::rfc3339(now + 70s)));
  EXPECT_THAT(look(now + 75s), ElementsAre()) << "a scan found that they still wait";
  // Adding 20,000 moves these rows past the others, so no number is taken twice. A new place in
  // the table doesn't make them news either.
  run("UPDATE threat_log SET rowid = rowid + 20000 WHERE rowid BETWEEN 3000 AND 6000");
  EXPECT_THAT(look(now + 90s), ElementsAre()) << "the person quarantined them";
}

// The first notice is told ten days ahead, so what is saved then lies in the future once the clock
// is right. It may not hide findings dated before it.
TEST_F(TellingOnce, AClockThatRanAheadHidesNothingLater) {
  const times::Time now = times::now();
  start();
  store_->insert_threat(finding("ahead", now + 240h), "realtime", "reported").value();
  EXPECT_THAT(look(now + 240h), ElementsAre("/threat/ahead"));
  EXPECT_THAT(look(now), ElementsAre()) << "the clock is right again";
  // Almost two days old when it is told, but dated after the last look.
  store_->insert_threat(finding("before sleep", now + 10s), "realtime", "reported").value();
  EXPECT_THAT(look(now + 48h), ElementsAre("/threat/before sleep"));
}

// The finding is dated after all the looks, the last of which is at 135 seconds. A notifier that
// saved something for it each time would fill the table of writes.
TEST_F(TellingOnce, AQuietLookWritesNothing) {
  const times::Time now = times::now();
  start();
  store_->insert_threat(finding("of tomorrow", now + 24h), "realtime", "reported").value();
  look(now);
  run("CREATE TABLE writes (key); CREATE TRIGGER written BEFORE INSERT ON settings BEGIN INSERT INTO writes "
      "VALUES (NEW.key); END");
  for (int looks = 1; looks < 10; ++looks) look(now + looks * 15s);
  EXPECT_TRUE(file().list("SELECT key FROM writes", [](const db::Row& row) { return row.text(0); })->empty());
}

// The setting stays in the store, so the second start has to know from what the first one saved
// that it was told.
TEST_F(TellingOnce, ThatTheStoreWasMended) {
  store_->set_setting(db::mending::kMended, "2026-01-01T00:00:00Z").value();
  for (const std::size_t told : {1u, 0u}) {
    start();
    look(times::now());
    ASSERT_EQ(shown_.size(), told);
  }
}

TEST_F(TellingOnce, ChangesFromTheConsole) {
  const times::Time now = times::now();
  std::vector<fleet::ConsoleChange> changes;
  // Adds to the list and saves the whole of it, so earlier changes are still there at each look.
  const auto change = [&](const std::string& id, times::Time at) {
    changes.push_back({id, times::rfc3339(at), id + " cut this computer off the network."});
    store_->set_setting("fleet_console_changes", record::write(changes)).value();
  };
  // Joins the first word of the body and the page, so a notice for First gives "First/settings ".
  const auto told = [&] {
    look(now);
    std::string all;
    for (const auto& notice : shown_) all += notice.body.substr(0, notice.body.find(' ')) + notice.page + " ";
    return all;
  };
  // Changes from the console are told even with notices about threats off.
  store_->set_setting("notify_threats", "false").value();
  start();
  EXPECT_EQ(told(), "");
  change("First", now);
  EXPECT_EQ(told(), "First/settings ");
  // Dated before First, which was already told, so the time can't decide what is new.
  change("Second", now - 1h);  // the clock was set back
  // Second is told though that can't be saved, and the look after it stays silent from memory
  // alone. Once there is room, another look saves it, which the restart then proves.
  refuse("console_changes_told");
  EXPECT_EQ(told(), "Second/settings ");
  EXPECT_EQ(told(), "");
  make_room();
  told();
  start();
  EXPECT_EQ(told(), "");

  store_->set_setting("console_changes_told", "").value();
  run("DELETE FROM settings WHERE key = 'console_changes_told'");
  start();
  EXPECT_EQ(told(), "") << "what stood there before the first look";
}

// The alert of 6 days ago is passed on to the service and that of 8 days ago isn't. In the other
// direction, a finding from the service's log is told once, though the log lists it again.
TEST_F(TellingOnce, TheServiceHearsOfOwnAlertsAndTellsItsFindings) {
  const times::Time now = times::now();
  for (const auto& [id, age] : {std::pair("new", 24h * 6), std::pair("old", 24h * 8)}) {
    types::ThreatInfo alert = finding(id, now - age);
    alert.threat_type = "Ransomware";
    store_->insert_threat(alert, std::nullopt, "alerted").value();
  }
  const auto log = [&](const std::string& id) {
    const std::vector<ThreatLogEntry> rows = {
        {id, "Evil", "/d/x", "high", "malware", times::rfc3339(now), "quarantined", {}}};
    return Reply(Data{record::to_json(rows)});
  };
  const Reply none = Data{Json(Json::Array())};
  const Reply status = protection_service::Status{};
  // The answers are used up in this order, so a notifier that asks in another order, or more
  // often, gets the wrong ones.
  const auto service = std::make_shared<ScriptedService>(std::deque<Result<Reply>>{
      status, error::config("busy"), status, error::config("busy"), log("theirs"),  // first look
      Reply(protection_service::Done{}), status, none, log("theirs"), none,
      log("another")});  // and the others
  const auto link = std::make_shared<protection_service::ServiceLink>(service, true);
  link->refresh();
  start(link);
  EXPECT_THAT(look(now), ElementsAre("/threat/theirs"));
  // The service was busy, so nothing is known of its changes. Saving an empty list would make
  // later ones look new.
  EXPECT_FALSE(*store_->get_setting("console_changes_told")) << "an empty list would be something else";
  EXPECT_THAT(look(now), ElementsAre());
  EXPECT_EQ(*store_->get_setting("alerts_forwarded"), R"(["new"])");
  // Emptied so that only the third look's questions are judged: an alert already passed on isn't
  // sent again.
  service->asked.clear();
  EXPECT_THAT(look(now), ElementsAre("/threat/another"));
  EXPECT_THAT(service->asked, Not(HasSubstr("record_alert")));
}

// The words depend on the name, the severity, the type and what was done. A path without a file
// name is shown whole. The character that would reverse the text is spelled out, and a name
// written from right to left is wrapped in isolating characters, so that neither changes how the
// sentence reads.
TEST(FindingNotices, SayWhatItIsAndWhatBecameOfIt) {
  const struct {
    ThreatLogEntry finding;
    std::string body;
  } cases[] = {
      {{"1", "PUA.Adware.X", "/Users/a/x.dmg", "high", "malware", "", "quarantined", {}},
       "x.dmg is an unwanted program. Quelvane moved it to quarantine."},
      {{"1", "Eicar-Test", "/a/e", "high", "malware", "", "reported", {}},
       "e is a dangerous file. Click to see it and decide what to do with it."},
      {{"1", "Eicar-Test", "/", "Medium", "malware", "", "reported", {}},
       "/ is a dangerous file. Click to see it and decide what to do with it."},
      {{"1", "Some.Suspicious.Thing", "/a/e", "high", "malware", "", "quarantined", {}},
       "e is a suspicious file. Quelvane moved it to quarantine."},
      {{"1", "X", "/a/docs", "critical", "ransomware", "", "alerted", {}},
       "Many files changed at once in docs, as ransomware does. Click to see it."},
      {{"1", "X", "/a/nc", "high", "Suspicious Process", "", "alerted", {}},
       "An attack tool is running: nc. Click to see it."},
      {{"1", "X", "/a/cod\u202Eexe.doc", "high", "malware", "", "blocked_by_windows", {}},
       "cod‹U+202E›exe.doc: Windows Security or another antivirus stopped it before Quelvane read it. "
       "Windows "
       "Security shows what it did."},
      {{"1", "X", "/a/\u05D0.exe", "low", "malware", "", "quarantined", {}},
       "\u2066\u05D0.exe\u2069 is a suspicious file. Quelvane moved it to quarantine."},
  };
  for (const auto& [finding, body] : cases) EXPECT_EQ(alerts::notice_of({finding}).body, body);
  EXPECT_FALSE(alerts::worth_telling({"1", "X", "/a", "high", "Privacy", "", "alerted", {}}));
  EXPECT_FALSE(alerts::worth_telling({"1", "X", "/a", "high", "malware", "", "allowed", {}}));
}

}  // namespace

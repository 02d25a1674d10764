/*
 * Checks how the threat log turns rows into reports, findings and reviews. Most tests insert rows
 * through the fixture, change them by the store's methods and read back states or counts, since
 * the rules lie in how several rows of one path work together. Some need real files, because
 * whether a finding still stands depends on what is on the disk and when it was written. Times are
 * given as an age before one fixed moment, so a larger age means an earlier finding.
 */
#include "db/findings.h"

#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

#include "db/quarantine_items.h"
#include "private_store.h"
#include "state/detection.h"

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::Field;

// Read once for all tests, so that `ago(1h)` gives the same text each time and can be compared
// with what was stored.
const times::Time kNow = times::now();
std::string ago(std::chrono::seconds time) { return times::rfc3339(kNow - time); }

class ThreatLog : public PrivateStore {
 protected:
  // A second insert with the same id replaces the first row, which some tests rely on. No source
  // is given.
  void insert(const std::string& id, const std::string& path, std::chrono::seconds age,
              const std::string& action, const std::string& type = "trojan",
              const std::string& name = "Evil") {
    store_->insert_threat({id, name, path, "high", type, ago(age), "malicious"}, std::nullopt, action)
        .value();
  }

  std::shared_ptr<db::Database> store_ = open();
};

// The name has to match letter by letter: `evil` doesn't find the report of `Evil`.
TEST_F(ThreatLog, TheNewestRowOfAPathTellsWhetherItIsReported) {
  insert("1", "/a", 30s, "reported");
  EXPECT_TRUE(store_->open_report("/a", "Evil"));
  EXPECT_FALSE(store_->open_report("/a", "evil"));
  EXPECT_FALSE(store_->open_report("/b", "Evil"));
  insert("2", "/a", 40s, "quarantined");  // found earlier, noted later
  EXPECT_FALSE(store_->open_report("/a", "Evil"));
}

// Renewing keeps the id and takes name, severity, time and digest from the new detection. Once the
// row is allowed, the same call leaves it alone, so the time stays at one hour ago and not at now.
TEST_F(ThreatLog, AReportIsRenewedOnlyWhileItIsOpen) {
  insert("1", "/a", 2h, "reported");
  const types::Detection found{{"2", "Worse", "/a", "critical", "worm", ago(1h), ""}, "digest", "/a"};
  store_->renew_report("1", found).value();
  const db::OpenReport report = store_->open_report("/a").value();
  // One comparison for five fields: `1`, `Worse`, `critical`, the time and `digest`.
  EXPECT_EQ(report.id + report.name + report.severity + report.detected_at + report.sha256.value_or(""),
            "1Worsecritical" + ago(1h) + "digest");
  store_->mark_threat_allowed("1").value();
  store_->renew_report("1", {{"2", "Evil", "/a", "high", "worm", ago(0h), ""}, "other", "/a"}).value();
  EXPECT_EQ(store_->find_detection("1").value()->detected_at, ago(1h));
}

// A report is found again by the digest of its content and then gets the new path. A place that
// others can write to is no such path, as the file there may be theirs.
TEST_F(ThreatLog, AReportDoesNotFollowItsContentToAnotherAccount) {
  const std::filesystem::path shared = folder_.path() / "shared";
  std::filesystem::create_directory(shared);
  std::filesystem::permissions(shared, std::filesystem::perms::all);
  const auto found = [](const std::filesystem::path& path) {
    return types::Detection{{"1", "Evil", path, "high", "trojan", ago(0s), ""}, "digest", path};
  };
  const types::Detection own = found(folder_.path() / "gone");
  store_->insert_threat(own.threat, "usb", "reported", own.sha256).value();
  store_->follow_content(found(shared / "same"));
  EXPECT_EQ(store_->find_detection("1").value()->path, own.threat.path);
  store_->follow_content(found(folder_.path() / "renamed"));
  EXPECT_EQ(store_->find_detection("1").value()->path, folder_.path() / "renamed");

  // What was in a folder for everybody may have been the person's.
  types::Detection left = found(shared / "left");
  // A digest of its own, or `follow_content` could take the first report for this one.
  left.sha256 = "other", left.threat.id = "2";
  store_->insert_threat(left.threat, "usb", "reported", left.sha256).value();
  left.threat.path = left.file = folder_.path() / "moved";
  store_->follow_content(left);
  const auto moved = store_->find_detection("2").value();
  EXPECT_EQ(moved->path, left.threat.path);
  // The mark has to go with the move, or the person's own file would still be treated as that of
  // someone else.
  EXPECT_FALSE(moved->of_others);
}

// A renamed file was already there when the report was made; a copy came later and is a find of
// its own. The report has to follow the first and ignore the second, although digest and name are
// the same.
TEST_F(ThreatLog, AReportDoesNotFollowItsContentToALaterCopy) {
  const std::filesystem::path first = folder_.path() / "first", renamed = folder_.path() / "renamed",
                              copy = folder_.path() / "copy";
  const auto unpack = [](const std::filesystem::path& path) {
    std::this_thread::sleep_for(20ms);  // the disk's clock has ticks
    std::ofstream{path} << "x";
    // Gives both files a time of change before the finding, as unpacking an archive does, so that
    // this time can't tell them apart.
    std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() - 2h);
  };
  const auto place_after_finding = [&](const std::filesystem::path& path) {
    store_->follow_content({{"2", "Evil", path, "high", "trojan", ago(0s), ""}, "digest", path});
    return store_->find_detection("1").value()->path;
  };
  unpack(first);
  store_
      ->insert_threat({"1", "Evil", first, "high", "trojan", times::rfc3339(times::now()), ""}, "usb",
                      "reported", "digest")
      .value();
  std::filesystem::rename(first, renamed);
  EXPECT_EQ(place_after_finding(renamed), renamed);
  // Leaves the copy as the one file with this content. The report still keeps the path of the
  // removed file.
  std::filesystem::remove(renamed);
  unpack(copy);
  EXPECT_EQ(place_after_finding(copy), renamed);
}

// The file left its path because it was quarantined, so the same content elsewhere is another
// file.
TEST_F(ThreatLog, AReportWhoseFileIsInQuarantineFollowsNobody) {
  const types::Detection found{{"1", "Evil", "/none/a", "high", "trojan", ago(0s), ""}, "digest", "/none/a"};
  store_->insert_quarantine_item({.id = "1", .original_path = "/none/a"}).value();
  store_->insert_threat(found.threat, "usb", "reported", found.sha256).value();
  store_->follow_content({{"2", "Evil", "/none/b", "high", "trojan", ago(0s), ""}, "digest", "/none/b"});
  EXPECT_EQ(store_->find_detection("1").value()->path, "/none/a");
}

// Restoring works from `quarantined` alone, so row 1 stays reported while row 3 changes. Row 4 is
// allowed and must not be closed any more.
TEST_F(ThreatLog, ActionsChangeOnlyFromWhereTheyMay) {
  insert("1", "/a", 10s, "reported");
  insert("2", "/a", 20s, "reported");
  insert("3", "/a", 30s, "quarantined");
  insert("4", "/b", 40s, "reported");
  store_->mark_threat_restored("1").value();
  store_->mark_threat_restored("3").value();
  store_->mark_threat_allowed("4").value();
  // A row without an action counts as reported, so closing changes rows 1 and 2.
  file().run("UPDATE threat_log SET action_taken = NULL WHERE id = '2'").value();
  EXPECT_EQ(store_->close_findings({"/a", "/b"}, "cleared").value(), 2u);
  const auto action = &db::ThreatLogEntry::action;
  // Newest first, so the actions belong to rows 1, 2, 3 and 4 in this order.
  EXPECT_THAT(store_->threat_log_rows(db::ThreatFilter::Everything, 10).value(),
              ElementsAre(Field(action, "cleared"), Field(action, "cleared"), Field(action, "restored"),
                          Field(action, "allowed")));
}

TEST_F(ThreatLog, OnlyAlertsAboutBehaviourWakeTheReport) {
  // `take` also clears the signal, so two alerts in a row wake the report once and the next call
  // gives false.
  const auto raised = [&] { return store_->alert_signal().take(); };
  insert("1", "/a", 0s, "reported", "ransomware");
  insert("2", "/a", 0s, "alerted", "Privacy");
  EXPECT_FALSE(raised());
  insert("3", "/a", 0s, "alerted", "Ransomware");
  insert("4", "/a", 0s, "alerted", "suspicious process");
  EXPECT_TRUE(raised());
  EXPECT_FALSE(raised());
}

// A file that was changed well after the finding is no longer what was found. Where that can't be
// told, the finding has to stay open, so that a threat isn't dropped by mistake.
TEST_F(ThreatLog, AFindingIsTheNewestRowOfItsFile) {
  const auto write = [&](const std::string& name, std::chrono::seconds modified_after_found) {
    const auto path = folder_.path() / name;
    // The stream closes at the end of this statement. If it were still open, its last write would
    // undo the time set below.
    std::ofstream{path} << "x";
    // Counts from the finding, one hour ago: 60 s later is tolerated, 180 s means rewritten, and 2
    // h lies an hour in the future, so the clock can't be relied on.
    const auto modified = std::chrono::file_clock::from_sys(kNow - 1h + modified_after_found);
    std::filesystem::last_write_time(
        path, std::chrono::time_point_cast<std::filesystem::file_time_type::duration>(modified));
    return path.string();
  };
  // The ids name the situation. Of `old` and `new`, which share a path, the newer row alone may
  // show up; `unknown`, `alert` and `privacy` are no findings about files and must be missing.
  insert("there", write("there", 60s), 1h, "reported");
  insert("rewritten", write("rewritten", 180s), 1h, "reported");
  insert("wrong clock", write("wrong clock", 2h), 1h, "reported");
  insert("folder", folder_.path(), 1h, "reported");
  insert("missing", folder_.path() / "missing", 1h, "reported");
  insert("unreadable", "/" + std::string(300, 'x'), 1h, "reported");  // the system refuses to look
  insert("old", "/x", 2h, "reported");
  insert("new", "/x", 1h, "quarantined");
  insert("unknown", "/y", 1h, "deleted");
  insert("alert", "/z", 1h, "alerted", "ransomware");
  insert("privacy", "/z", 1h, "reported", "Privacy");

  std::map<std::string, db::FindingState> states;
  // Sorted by id in a map, so this test doesn't depend on the order of the list.
  for (const db::Finding& finding : store_->findings().value()) states[finding.entry.id] = finding.state;
  using enum db::FindingState;
  EXPECT_EQ(states, (std::map<std::string, db::FindingState>{{"there", NeedsAction},
                                                             {"rewritten", Gone},
                                                             {"wrong clock", NeedsAction},
                                                             {"folder", Gone},
                                                             {"missing", Gone},
                                                             {"unreadable", NeedsAction},
                                                             {"new", Quarantined}}));

  const types::FindingSummary summary = store_->finding_summary().value();
  // These are `there`, `wrong clock` and `unreadable`; the three to check are `rewritten`,
  // `folder` and `missing`.
  EXPECT_EQ(summary.needs_action, 3u);
  EXPECT_EQ(summary.alerts_to_review, 1u);
  EXPECT_EQ(summary.to_check, 3u);
}

// The row noted last decides for the path, even if another has a later date: `scan` is 20 s old
// and `monitor` 10 s, yet the quarantine of `scan` settles both.
TEST_F(ThreatLog, AFileThatAScanAndAMonitorReportedIsOneFinding) {
  const auto states = [&] {
    std::vector<db::FindingState> all;
    for (const db::Finding& finding : store_->findings().value()) all.push_back(finding.state);
    return all;
  };
  insert("scan", "/a", 20s, "reported");
  insert("monitor", "/a", 10s, "reported");
  insert("scan", "/a", 20s, "quarantined");
  EXPECT_THAT(states(), ElementsAre(db::FindingState::Quarantined));

  insert("scan", "/a", 20s, "reported");
  store_->mark_threat_allowed("scan").value();
  EXPECT_THAT(states(), ElementsAre(db::FindingState::MarkedSafe));
  // Allowing one row also closes the report that `monitor` left for the same path.
  EXPECT_FALSE(store_->open_report("/a", "Evil"));
}

// The cases mostly differ from a neighbour in one field, which shows what tips the result. An
// alert asks at six days but not at eight, unless it waits in the console.
TEST(Reviews, AskForWhatIsRecentOrWaitsInTheConsole) {
  const std::string long_id(60, 'i');
  // The console's id has 56 characters and must still match the row's id of 60, which begins with
  // them.
  const db::Reviews reviews{{"reviewed"}, {std::string(56, 'i')}};
  struct Case {
    std::string id, name, severity, type, action;
    std::chrono::seconds age;
    bool gone;
    std::string review;
  };
  // A file that is gone asks for a check if it was found after the last full scan and its name
  // doesn't mark a guess. Severity is compared by exact letters, so `Low` asks and `low` doesn't.
  for (const Case& c : std::vector<Case>{
           {"1", "x", "high", "Ransomware", "alerted", 6 * 24h, false, "alert"},
           {"1", "x", "high", "Ransomware", "alerted", 8 * 24h, false, ""},
           {long_id, "x", "high", "Ransomware", "alerted", 8 * 24h, false, "alert"},
           {"reviewed", "x", "high", "Ransomware", "alerted", 1h, false, ""},
           {"1", "x", "high", "Privacy", "alerted", 1h, false, ""},
           {"1", "x", "Low", "trojan", "reported", 1h, true, "check"},
           {"1", "x", "high", "trojan", "reported", 1h, false, ""},
           {"1", "x", "high", "trojan", "reported", 3h, true, ""},  // a full scan ran since
           {"1", "x", "low", "trojan", "reported", 1h, true, ""},
           {"1", "YARA.x", "high", "trojan", "reported", 1h, true, ""},
           {"1", "PUA.x", "high", "trojan", "reported", 1h, true, ""},
           {"1", "x.Suspicious", "high", "trojan", "reported", 1h, true, ""},
       }) {
    // The full scan was two hours ago: a row of one hour is newer and may ask, one of three hours
    // is settled.
    const db::ThreatLogEntry row{c.id, c.name, "/", c.severity, c.type, ago(c.age), c.action, {}};
    EXPECT_EQ(db::needs_review(row, c.gone, reviews, kNow - 2h, kNow).value_or(""), c.review)
        << c.id << " " << c.name << " " << c.severity << " " << c.type;
  }
}

// The ids are kept as one list in a setting. Two threads that read and write it back without
// excluding each other would lose ids, and fewer than 40 would be left.
TEST_F(ThreatLog, ReviewsMadeAtOnceAreAllKept) {
  for (int i = 0; i < 40; ++i) insert(std::to_string(i), "/a", 1h, "reported");
  insert("guess", "/a", 1h, "reported", "trojan", "heuristic.x");
  // A guess and an unknown id are refused with false and add nothing to the count below.
  EXPECT_FALSE(store_->mark_reviewed("guess").value());
  EXPECT_FALSE(store_->mark_reviewed("unknown").value());
  // Takes every second id from `first`, so the two threads never mark the same one.
  const auto review = [&](int first) {
    for (int i = first; i < 40; i += 2) EXPECT_TRUE(store_->mark_reviewed(std::to_string(i)).value());
  };
  { const std::jthread even(review, 0), odd(review, 1); }
  // The threads were joined at the closing brace above, so the list is complete here.
  EXPECT_EQ(store_->reviewed_ids().value().size(), 40u);

  // Fills the list to its limit with the ids from 0 on. One more pushes out the oldest, `0`, and
  // `1` moves to the front.
  std::vector<std::string> full;
  for (uint32_t i = 0; i < db::kMostAlerts; ++i) full.push_back(std::to_string(i));
  store_->set_setting("reviewed_detections", record::write(full)).value();
  store_->add_reviewed("new").value();
  const auto kept = store_->get_list<std::string>("reviewed_detections").value();
  EXPECT_EQ(kept.size(), db::kMostAlerts) << "as many as alerts count";
  EXPECT_EQ(kept.front(), "1");
}

// Being an alert takes both the action and the type: row 4 is merely reported, and row 5 is about
// privacy. The rest come by age, 1 h, 2 h and 3 h, whatever the order of insertion.
TEST_F(ThreatLog, TellsTheAlertsAboutBehaviourAlone) {
  insert("1", "/a", 1h, "alerted", "Ransomware");
  insert("2", "/a", 3h, "alerted", "ransomware");
  insert("3", "/a", 2h, "alerted", "suspicious process");
  insert("4", "/a", 2h, "reported", "ransomware");
  insert("5", "/a", 2h, "alerted", "Privacy");
  const auto id = &db::ThreatLogEntry::id;
  EXPECT_THAT(store_->threat_log_rows(db::ThreatFilter::Alerts, 10).value(),
              ElementsAre(Field(id, "1"), Field(id, "3"), Field(id, "2")));
}

// Modules without alerts are in the map too, so `at` finds `webcam`, which has no latest time.
TEST_F(ThreatLog, CountsAlertsForEachModule) {
  for (const char* id : {"1", "2"}) insert(id, "/a", 1h, "alerted", "ransomware");
  const auto alerts = store_->module_alerts().value();
  EXPECT_EQ(alerts.size(), 5u);
  EXPECT_EQ(alerts.at("ransomware").count, 2u);
  EXPECT_EQ(alerts.at("ransomware").latest, ago(1h));
  EXPECT_EQ(alerts.at("webcam").latest, std::nullopt);
}

}  // namespace

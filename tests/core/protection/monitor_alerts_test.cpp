/*
 * Runs monitors::settle_finding against a real store and checks what it leaves there for a file
 * that is found more than once, renamed, replaced or excluded. Each test builds a threat with
 * engine::new_threat, hands it over with its digest and path, and reads the outcome back through
 * the findings, their summary or the rows of the threat log. The quarantine callback runs in the
 * middle of settle_finding, so tests use it to record what was passed in or to change the store at
 * that very moment.
 */
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

#include "db/exclusions.h"
#include "db/findings.h"
#include "engine/scan_file.h"
#include "private_store.h"
#include "protection/monitors/file_findings.h"

namespace {

using MonitorAlerts = PrivateStore;

TEST_F(MonitorAlerts, AFileThatGoesIntoQuarantineLaterStaysOneFinding) {
  const auto store = open();
  const std::string path = folder_.path() / "a.com";
  std::ofstream{path} << "bad";
  std::vector<std::string> ids;
  // Every call makes a new ThreatInfo, so equal ids in the callback mean that settle_finding
  // recognised the file and did not simply pass on what it was given.
  const auto settle = [&] {
    const types::ThreatInfo threat =
        engine::new_threat(path, "Evil", "high", "Malware", types::Verdict::Malicious);
    const auto quarantine = [&](const types::Detection& found, auto) {
      ids.push_back(found.threat.id);
      return false;
    };
    return monitors::settle_finding({threat, "", path}, types::Verdict::Malicious, "realtime", *store,
                                    quarantine);
  };
  // The trigger makes every insert into threat_log fail, so the first two calls must remember the
  // finding without a row there. Once it is dropped, the third call may write its row but must
  // still not count as new malware.
  file()
      .run("CREATE TRIGGER full BEFORE INSERT ON threat_log BEGIN SELECT RAISE(ABORT, 'full'); END")
      .value();
  EXPECT_TRUE(settle().is_new_malware);
  EXPECT_FALSE(settle().is_new_malware);
  file().run("DROP TRIGGER full").value();
  EXPECT_FALSE(settle().is_new_malware);
  // This also fixes that the callback ran once for each of the three calls.
  EXPECT_THAT(ids, testing::ElementsAre(ids[0], ids[0], ids[0]));
}

TEST_F(MonitorAlerts, WhatIsMarkedSafeSinceTheLookAtItIsNotReported) {
  const auto store = open();
  const std::string path = folder_.path() / "a.com";
  std::ofstream{path} << "bad";
  const types::Detection found{engine::new_threat(path, "Evil", "high", "Malware", types::Verdict::Malicious),
                               "digest", path};
  // The exclusion has the same path and digest as the finding and is stored after the finding was
  // made but before it is reported. The callback then returns false, which says that the file was
  // not taken away.
  const auto quarantine = [&](const auto&, auto) {
    return !store->add_exclusion("file", path, "digest").ok();
  };
  const auto outcome =
      monitors::settle_finding(found, types::Verdict::Malicious, "realtime", *store, quarantine);
  EXPECT_FALSE(outcome.is_to_go || outcome.is_new_malware);
  EXPECT_THAT(store->findings().value(), testing::IsEmpty());
}

TEST_F(MonitorAlerts, AFileThatIsRenamedAsItIsFoundIsOneFinding) {
  const auto store = open();
  const auto find = [&](const std::string& name, bool is_taken) {
    const std::string path = folder_.path() / name;
    const types::ThreatInfo threat =
        engine::new_threat(path, "Evil", "high", "Malware", types::Verdict::Malicious);
    // With is_taken false nothing is inserted. Otherwise the callback writes the "quarantined" row
    // itself, under the id that settle_finding passed to it.
    const auto quarantine = [&](const types::Detection& found, std::string_view source) {
      return is_taken && store->insert_threat(found.threat, std::string(source), "quarantined").ok();
    };
    monitors::settle_finding({threat, "digest", path}, types::Verdict::Malicious, "realtime", *store,
                             quarantine);
  };
  put_file(folder_.path() / "copy.com", "bad");
  put_file(folder_.path() / "new.com", "bad");
  find("copy.com", false);
  // There is no new.tmp on the disk, only new.com, as if the file had been renamed between being
  // found and being settled.
  find("new.tmp", false);
  EXPECT_EQ(store->finding_summary()->to_check, 1u);
  // Taken before new.com is heard of. When the row for new.com carries this id later, the earlier
  // report was continued and three calls have left two rows.
  const std::string id = store->findings()->at(0).entry.id;
  find("new.com", true);
  const auto log = store->threat_log_rows(db::ThreatFilter::Everything, 10).value();
  ASSERT_EQ(log.size(), 2u);
  EXPECT_EQ(log[0].id, id);
  EXPECT_EQ(log[0].path, folder_.path() / "new.com");
  EXPECT_EQ(log[0].action, "quarantined");
  EXPECT_EQ(log[1].path, folder_.path() / "copy.com") << "it still waits in its place";
  EXPECT_EQ(store->finding_summary()->to_check, 0u);
}

TEST_F(MonitorAlerts, AFileThatIsUnpackedOverItselfKeepsItsReportUnderAnotherName) {
  using namespace std::chrono_literals;
  const auto store = open();
  const std::filesystem::path first = folder_.path() / "run.bat", renamed = folder_.path() / "renamed.bat";
  const auto find = [&](const std::filesystem::path& path) {
    const types::ThreatInfo threat =
        engine::new_threat(path, "Evil", "high", "Malware", types::Verdict::Suspicious);
    monitors::settle_finding({threat, "digest", path}, types::Verdict::Suspicious, "realtime", *store, {});
  };
  // The second turn puts another file with the same digest at the same path, so the report must
  // follow the newer file when that one is renamed.
  for (int unpacked = 0; unpacked < 2; ++unpacked) {
    std::filesystem::remove(first);
    std::this_thread::sleep_for(20ms);  // the disk's clock has ticks
    std::ofstream{first} << "bad";
    // Unpacking tools often restore old times, so the modification time can't tell when this file
    // arrived.
    std::filesystem::last_write_time(first, std::filesystem::file_time_type::clock::now() - 2h);
    find(first);
  }
  std::filesystem::rename(first, renamed);
  find(renamed);
  const auto log = store->threat_log_rows(db::ThreatFilter::Everything, 10).value();
  ASSERT_EQ(log.size(), 1u);
  EXPECT_EQ(log[0].path, renamed);
}

TEST_F(MonitorAlerts, AReportedFileThatComesBackNeedsActionAgain) {
  const auto store = open();
  const std::string path = folder_.path() / "run.bat";
  // The file is written now whatever time is passed; only detected_at is moved into the past.
  const auto find = [&](times::Time now) {
    std::ofstream{path} << "bad";
    types::ThreatInfo threat =
        engine::new_threat(path, "Evil", "high", "Malware", types::Verdict::Suspicious);
    threat.detected_at = times::rfc3339(now);
    monitors::settle_finding({threat, "", path}, types::Verdict::Suspicious, "realtime", *store, {});
  };
  const auto reports = [&] { return store->threat_log_rows(db::ThreatFilter::Everything, 10)->size(); };
  // The file on the disk is newer than a report from 30 hours ago, so what was reported counts as
  // gone.
  find(times::now() - std::chrono::hours(30));
  EXPECT_EQ(store->findings()->at(0).state, db::FindingState::Gone);
  // This is 29 hours after the first report and adds a second one. The next call comes one hour
  // later and adds none, but the finding needs action again.
  find(times::now() - std::chrono::hours(1));
  EXPECT_EQ(reports(), 2u);
  find(times::now());
  EXPECT_EQ(store->findings()->at(0).state, db::FindingState::NeedsAction);
  EXPECT_EQ(reports(), 2u);
}

}  // namespace

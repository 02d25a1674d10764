#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "db/findings.h"
#include "engine/scan_file.h"
#include "private_store.h"
#include "protection/monitors/alerts.h"
#include "protection/monitors/file_findings.h"

namespace {

using MonitorAlerts = PrivateStore;

TEST_F(MonitorAlerts, WhatTheStoreRefusesIsRaisedAgain) {
  const auto store = open();
  monitors::Alerts alerts(store);
  const auto names = [&] {
    std::vector<std::string> names;
    for (const auto& row : *store->threat_log_rows(db::ThreatFilter::Everything, 10))
      names.push_back(row.name + " " + row.action);
    return names;
  };
  const auto alert = [](const char* name) {
    return engine::new_threat("/a", name, "high", "ransomware", types::Verdict::Suspicious);
  };
  file()
      .run("CREATE TRIGGER full BEFORE INSERT ON threat_log BEGIN SELECT RAISE(ABORT, 'full'); END")
      .value();
  EXPECT_FALSE(alerts.raise(alert("one")).ok());
  EXPECT_FALSE(alerts.raise(alert("two"), "usb", "reported").ok());
  alerts.raise_waiting();
  EXPECT_TRUE(alerts.is_waiting("/a", "two"));
  EXPECT_EQ(alerts.problem(), "two was found at /a, which could not be noted: full");

  file().run("DROP TRIGGER full").value();
  alerts.raise_waiting();
  EXPECT_FALSE(alerts.any_waiting());
  EXPECT_EQ(alerts.problem(), "");
  EXPECT_THAT(names(), testing::UnorderedElementsAre("one alerted", "two reported"));
}

TEST_F(MonitorAlerts, AReportThatWaitedIsNoNewsOnceItsFileIsInQuarantine) {
  const auto store = open();
  monitors::Alerts alerts(store);
  const types::Detection found = {
      engine::new_threat("/a", "Evil", "high", "Malware", types::Verdict::Malicious), "", "/a"};
  const auto settle = [&](bool can_be_moved) {
    monitors::settle_finding(
        found, types::Verdict::Malicious, "realtime", *store, [&](auto&&...) { return can_be_moved; },
        alerts);
  };
  file()
      .run("CREATE TRIGGER full BEFORE INSERT ON threat_log BEGIN SELECT RAISE(ABORT, 'full'); END")
      .value();
  settle(false);
  EXPECT_TRUE(alerts.is_waiting("/a", "Evil"));
  file().run("DROP TRIGGER full").value();
  settle(true);
  EXPECT_FALSE(alerts.any_waiting());
  EXPECT_EQ(alerts.problem(), "");
}

TEST_F(MonitorAlerts, AReportedFileThatComesBackNeedsActionAgain) {
  const auto store = open();
  monitors::Alerts alerts(store);
  const std::string path = folder_.path() / "run.bat";
  const auto find = [&](times::Time now) {
    std::ofstream{path} << "bad";
    types::ThreatInfo threat =
        engine::new_threat(path, "Evil", "high", "Malware", types::Verdict::Suspicious);
    threat.detected_at = times::rfc3339(now);
    monitors::settle_finding({threat, "", path}, types::Verdict::Suspicious, "realtime", *store, {}, alerts);
  };
  const auto reports = [&] { return store->threat_log_rows(db::ThreatFilter::Everything, 10)->size(); };
  find(times::now() - std::chrono::hours(30));
  EXPECT_EQ(store->findings()->at(0).state, db::FindingState::Gone);
  find(times::now() - std::chrono::hours(1));
  EXPECT_EQ(reports(), 2u);
  find(times::now());
  EXPECT_EQ(store->findings()->at(0).state, db::FindingState::NeedsAction);
  EXPECT_EQ(reports(), 2u);
}

}  // namespace

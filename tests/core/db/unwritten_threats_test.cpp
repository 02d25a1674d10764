/*
 * Checks what the store does with threats that it can't write. It holds them back, shows them
 * together with the written rows, and writes them when write_unwritten() is called and the table
 * takes rows again. fill() brings the failure about with a trigger that aborts each insert or
 * update on threat_log, and make_room() drops it.
 */
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "db/findings.h"
#include "engine/scan_file.h"
#include "private_store.h"
#include "state/detection.h"
#include "state/modules.h"

namespace {

using testing::ElementsAre;

/// What is found while the store's file takes no rows, as on a full disk.
class UnwrittenThreats : public PrivateStore {
 protected:
  // Writes the file anew at each call, so two calls with one name give two threats on the same
  // path, and the file's time is that of the last call.
  types::ThreatInfo find(const char* name) {
    const std::filesystem::path path = folder_.path() / name;
    std::ofstream(path) << "bad";
    return engine::new_threat(path, "Evil", "high", "Malware", types::Verdict::Suspicious);
  }
  void fill(const char* change = "INSERT") {
    const std::string trigger = "CREATE TRIGGER full BEFORE " + std::string(change) +
                                " ON threat_log BEGIN SELECT RAISE(ABORT, 'full'); END";
    file().run(trigger.c_str()).value();
  }
  void make_room() { file().run("DROP TRIGGER full").value(); }
  std::vector<std::string> actions(db::ThreatFilter filter = db::ThreatFilter::Everything) {
    std::vector<std::string> actions;
    for (const auto& row : store_->threat_log_rows(filter, 10).value()) actions.push_back(row.action);
    return actions;
  }

  std::shared_ptr<db::Database> store_ = open();
};

TEST_F(UnwrittenThreats, AreReadLikeAllOthersAndWrittenOnceThereIsRoom) {
  const types::ThreatInfo older = find("a"), newer = find("a");
  store_->insert_threat(older, "usb", "quarantined").value();
  fill();
  EXPECT_FALSE(store_->insert_threat(newer, "realtime", "reported").ok());
  const auto alert = engine::new_threat("/b", "Alert", "high", "ransomware", types::Verdict::Suspicious);
  EXPECT_FALSE(store_->insert_threat(alert, std::nullopt, "alerted").ok());
  // This one is not held back. The lists below have three entries, and their "quarantined" is the
  // older row.
  EXPECT_FALSE(store_->insert_threat(find("c"), "usb", "quarantined").ok());

  const state::Module& realtime = state::all_modules()[0];
  // The checks are the same before and after the writing, since a reader must not notice which
  // threats still wait. Only write_unwritten() and untold() tell the difference.
  for (const bool is_full : {true, false}) {
    if (!is_full) make_room();
    EXPECT_EQ(store_->write_unwritten().ok(), !is_full);
    EXPECT_THAT(actions(), ElementsAre("alerted", "reported", "quarantined"));
    EXPECT_THAT(actions(db::ThreatFilter::Alerts), ElementsAre("alerted"));
    EXPECT_EQ(store_->find_detection(newer.id).value()->source, "realtime");
    EXPECT_EQ(store_->open_report(newer.path, "Evil")->id, newer.id);
    const auto summary = store_->finding_summary().value();
    EXPECT_EQ(summary.total, 1u);
    EXPECT_EQ(summary.needs_action, 1u);
    EXPECT_EQ(summary.alerts_to_review, 1u);
    // The "full" at the end is the trigger's own message, handed on as the cause.
    EXPECT_EQ(store_->untold(realtime),
              is_full ? "Evil was found at " + newer.path + ", which could not be noted: full" : "");
  }
}

TEST_F(UnwrittenThreats, KeepThePersonsOwnHoweverManyAnotherAccountCauses) {
  fill();
  const types::ThreatInfo own = find("own");
  EXPECT_FALSE(store_->insert_threat(own, "realtime", "reported").ok());
  // What is found from here on may be another account's doing, as anyone can now write to the
  // folder. If these reports could push out waiting ones, the person's own, which is the oldest,
  // would be the first to go.
  std::filesystem::permissions(folder_.path(), std::filesystem::perms::all);
  for (int i = 0; i < 1000; ++i)
    EXPECT_FALSE(store_->insert_threat(find("others'"), "realtime", "reported").ok());
  EXPECT_EQ(store_->findings()->front().entry.id, own.id);
}

TEST_F(UnwrittenThreats, ADecisionComesAfterTheReportThatWaited) {
  const types::ThreatInfo found = find("a");
  fill();
  store_->insert_threat(found, "scan:quick", "reported").ignore();
  make_room();
  // The report still waits when the decision comes. Writing it afterwards must neither put
  // "reported" over "allowed" nor add a second row.
  store_->mark_threat_allowed(found.id).value();
  store_->write_unwritten().value();
  EXPECT_THAT(actions(), ElementsAre("allowed"));
}

TEST_F(UnwrittenThreats, AReportOfAFileThatCameBackIsRenewedAllTheSame) {
  types::ThreatInfo found = find("a");
  // Dated an hour back, the report is older than the file now at its path, and so it counts as
  // gone.
  found.detected_at = times::rfc3339(times::now() - std::chrono::hours(1));
  store_->insert_threat(found, "scan:quick", "reported").value();
  EXPECT_EQ(store_->finding_summary()->gone, 1u);
  // Updates fail here and inserts do not, because a renewal changes the row that is there.
  fill("UPDATE");
  EXPECT_FALSE(store_->renew_report(found.id, {find("a"), "", found.path}).ok());
  EXPECT_EQ(store_->finding_summary()->needs_action, 1u);
  make_room();
  store_->write_unwritten().value();
  EXPECT_EQ(store_->finding_summary()->needs_action, 1u);
  // The renewed report keeps its id and the source that first found it.
  EXPECT_EQ(store_->find_detection(found.id).value()->source, "scan:quick");
}

}  // namespace

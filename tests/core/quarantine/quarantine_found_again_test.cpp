/*
 * Kills one action on a quarantined file at step after step and checks that the next start finds
 * the file in its place or in the vault, with the same content. Both tests act through happen(),
 * which keeps one finding id across repeated takings; the killed action runs with a store and
 * vault of its own, after store_ has been closed. settle_last_run() then repairs the state before
 * anything is asserted.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include "file_steps.h"
#include "quarantine_fixture.h"

namespace {

namespace fs = std::filesystem;

enum What { Found, Restored, NoLongerExcluded, Deleted };

/// A file that goes into quarantine more than once, always as the same finding.
class FoundAgain : public Quarantine {
 protected:
  static void happen(What what, types::Detection& file, db::Database& store,
                     quarantine::QuarantineVault& vault) {
    const std::string& id = file.threat.id;
    if (what == Found) {
      // The id stays and the time moves on, so a second taking is a new look at the same finding.
      file.threat.detected_at = times::rfc3339(times::now());
      quarantine::quarantine_threat(file, "realtime", store, vault);
    }
    if (what == Restored) quarantine::restore_item(id, store, vault).ignore();
    if (what == Deleted) quarantine::delete_item(id, store, vault).ignore();
    if (what != NoLongerExcluded) return;
    // Clears the whole list, so a test must not rely on another exclusion staying.
    for (const db::Exclusion& known : store.list_exclusions().value()) {
      store.remove_exclusion(known.id).value();
      store.reopen_findings(known).value();
    }
  }
  void happen(What what, types::Detection& file) { happen(what, file, *store_, vault_); }
};

TEST_F(FoundAgain, WheneverTheProgramDiesItIsInItsPlaceOrCanComeBack) {
  struct Case {
    std::vector<What> before;
    What killed;
  };
  const std::vector<Case> cases = {
      {{Found, Restored, NoLongerExcluded}, Found},
      {{Found, Restored}, NoLongerExcluded},
      {{Found, Restored, NoLongerExcluded, Found}, Restored},
      {{Found, Restored, NoLongerExcluded, Found, Restored, NoLongerExcluded}, Found},
      {{Found, Restored, NoLongerExcluded, Found}, Deleted},
  };
  for (const auto& [before, last] : cases) {
    bool killed = true;
    for (int step = 0; killed; ++step) {
      // Content differs per case and step, so trust in one round's hash can't cover another's
      // file: the first case starts with "3 0 0", for three actions before, Found and step 0.
      const std::string content = fmt::format("{} {} {}", before.size(), int{last}, step);
      SCOPED_TRACE(content);
      types::Detection file = find("a.com", content, true);
      const std::string& id = file.threat.id;
      for (const What what : before) happen(what, file);
      const bool was_there = fs::exists(file.file);
      store_.reset();
      killed = file_steps::killed_at(step, [&] {
        quarantine::QuarantineVault vault(data_);
        happen(last, file, *db::Database::open(data_).value(), vault);
      });

      store_ = db::Database::open(data_).value();
      quarantine::settle_last_run(*store_, vault_).value();
      const bool is_there = fs::exists(file.file), is_held = vault_.has_file(id);
      // Just one of the two places holds the file; a deletion may leave neither, but not the file
      // in its place.
      ASSERT_TRUE(is_there != is_held || (last == Deleted && !is_there));
      ASSERT_EQ(listed(), is_held ? 1u : 0u);
      ASSERT_TRUE(!is_there || was_there || last == Restored) << "it came back by itself";
      ASSERT_TRUE(last != Found || !store_->is_trusted(file.sha256));
      if (is_held) happen(Restored, file);
      ASSERT_TRUE((!is_there && !is_held) || read(file.file) == content);
      fs::remove(file.file);
      happen(NoLongerExcluded, file);
    }
  }
}

TEST_F(FoundAgain, ItStaysInQuarantineWhileWhatIsUnderWayIsSettled) {
  // Both are listed as restored, and one of them is still on its way back.
  types::Detection late = find("late.com", "bad", true), again = find("again.com", "worse", true);
  happen(Found, late);
  happen(Found, again);
  happen(Restored, again);
  happen(NoLongerExcluded, again);
  // Only the store notes this restore, so the vault copy of late.com is still to be brought back.
  store_->restore_quarantine_item(late.threat.id).value();
  // The taking runs inside the settling below, while again.com counts as restored there; its fresh
  // copy must not be treated as a leftover.
  file_steps::interrupt(0, [&] { happen(Found, again); });
  quarantine::settle_under_way(*store_, vault_).value();
  EXPECT_EQ(read(late.file), "bad");
  EXPECT_FALSE(fs::exists(again.file));
  EXPECT_EQ(action(again.threat.id), "quarantined");
  happen(Restored, again);
  EXPECT_EQ(read(again.file), "worse");
}

}  // namespace

/*
 * Checks how scans are launched and steered, without scanning anything. The first test builds an
 * app piece by piece and lets its task threads end before launching, so each launch fails after it
 * has begun to set up the shared scan state. The second runs pause, resume and cancel against
 * single states and looks at the status and at the run's stop signal.
 */
#include "scans/scans.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "api/client.h"
#include "db/database.h"
#include "engine/ai.h"
#include "engine/cache.h"
#include "engine/yara.h"
#include "private_folder.h"
#include "quarantine/vault.h"
#include "shell/windowless/windowless_desktop.h"

namespace {

using state::ScanStatus;

TEST(Scans, AScanWithoutAThreadLeavesNothingRunning) {
  const PrivateFolder folder;
  shell::App app({}, {}, {}, std::make_unique<shell::WindowlessDesktop>());
  const auto state = std::make_shared<state::AppState>();
  const auto store = db::Database::open(folder.path()).value();
  // Tried before any part is placed: the launch has to answer with an error instead of using parts
  // that aren't there.
  EXPECT_EQ(scans::launch_scan(app, "quick").error().message, "The app is still starting.");
  app.place(state);
  app.place(store);
  app.place(std::make_shared<quarantine::QuarantineVault>(folder.path()));
  app.place(engine::FileHashCache::open(*store));
  app.place(std::make_shared<engine::YaraEngine>(folder.path() / "rules"));
  app.place(std::make_shared<engine::AiEngine>(folder.path() / "models"));
  app.place(api::ApiClient::make(app.tasks().stopping()).value());

  app.tasks().stop();  // gives no thread any more
  // The second round shows that the first refusal gave the scan slot back; otherwise the status
  // would not be Idle again.
  for (int round = 0; round < 2; ++round) {
    EXPECT_THAT(scans::launch_scan(app, "quick").error().message, testing::HasSubstr("ending"));
    EXPECT_EQ(scans::scan_progress(*state)->status, ScanStatus::Idle);
  }
  EXPECT_EQ(scans::scan_progress(*state)->current_file, "Initializing scan...");

  // A mark: the refused scheduled start changes the text of the progress but must leave the
  // duration as it was.
  state->scan.lock_anyway()->duration = 77;
  EXPECT_FALSE(scans::launch_scheduled_scan(app, "quick").ok());
  EXPECT_EQ(scans::scan_progress(*state)->current_file, "Scheduled scan starting...");
  EXPECT_EQ(scans::scan_progress(*state)->duration, 77u);
}

TEST(Scans, PauseResumeAndCancelOnlyDoWhatFits) {
  struct Case {
    ScanStatus before;
    Result<> (*steer)(state::AppState&);
    ScanStatus after;
  };
  // Steering that doesn't fit the status succeeds and changes nothing, such as pausing an idle
  // scan. Cancel is wider: it also turns Completed into Cancelled.
  for (const auto& [before, steer, after] :
       std::initializer_list<Case>{{ScanStatus::Scanning, scans::pause, ScanStatus::Paused},
                                   {ScanStatus::Idle, scans::pause, ScanStatus::Idle},
                                   {ScanStatus::Cancelled, scans::pause, ScanStatus::Cancelled},
                                   {ScanStatus::Paused, scans::resume, ScanStatus::Scanning},
                                   {ScanStatus::Completed, scans::resume, ScanStatus::Completed},
                                   {ScanStatus::Paused, scans::cancel, ScanStatus::Cancelled},
                                   {ScanStatus::Completed, scans::cancel, ScanStatus::Cancelled}}) {
    state::AppState state;
    // Copies of a stop source share one state, so a stop requested through the scan's copy shows
    // here.
    std::stop_source run;
    *state.scan.lock_anyway() = {.run = run, .status = before};
    EXPECT_TRUE(steer(state).ok());
    EXPECT_EQ(scans::scan_progress(state)->status, after);
    // Only a change to Cancelled requests the stop. Pausing a scan already Cancelled ends in that
    // status too, but leaves the signal alone.
    EXPECT_EQ(run.stop_requested(), after == ScanStatus::Cancelled && before != after);
  }
}

}  // namespace

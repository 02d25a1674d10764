/*
 * Gives a test all that a whole scan needs and starts scans in the two steps a caller takes.
 * begin() marks the state as scanning and returns a stop token, and run() hands that token to
 * engine::run_scan, which leaves its result in state_. scan() does both at once; tests that pause
 * or end a scan call them apart and run it in a thread of its own.
 */
#pragma once

#include <fstream>
#include <gtest/gtest.h>

#include "db/database.h"
#include "engine/ai.h"
#include "engine/cache.h"
#include "engine/scan_run.h"
#include "engine/yara.h"
#include "private_folder.h"
#include "test_clock.h"

/// Scans of a folder of its own, without a cloud service that knows anything.
class ScanRun : public testing::Test {
 protected:
  void SetUp() override { std::filesystem::create_directory(files_); }

  std::string write(const std::string& name, const std::string& content) {
    std::ofstream(files_ / name) << content;
    return files_ / name;
  }

  /// As whoever starts a scan does it.
  std::stop_token begin(const std::string& type) {
    const auto scan = state_.scan.lock_anyway();
    *scan = {.status = state::ScanStatus::Scanning, .scan_type = type};
    // A stop source that was stopped stays so, hence a new one for each scan. Tokens of an earlier
    // scan don't hear of this one's end.
    scan->run = std::stop_source();
    return scan->run.get_token();
  }
  void end() { state_.scan.lock_anyway()->end(); }
  void pause() { state_.scan.lock_anyway()->pause(); }
  void resume() { state_.scan.lock_anyway()->resume(); }
  // A copy made under the lock, so a test can look at it while a scan goes on.
  state::ScanState now() { return *state_.scan.lock_anyway(); }

  void run(const std::string& type, const std::stop_token& stop) {
    engine::run_scan({type, {{files_.native()}}}, services_, stop);
  }
  void scan(const std::string& type) { run(type, begin(type)); }

  // The order matters: what follows is built from the folder, and the services from all of it.
  PrivateFolder folder_;
  const std::filesystem::path files_ = folder_.path() / "files";
  TestClock clock_;
  state::AppState state_;
  std::shared_ptr<db::Database> store_ = db::Database::open(folder_.path()).value();
  std::shared_ptr<engine::FileHashCache> cache_ = engine::FileHashCache::open(*store_, clock_);
  const engine::YaraEngine rules_{folder_.path() / "rules"};
  const engine::AiEngine classifier_{folder_.path() / "models"};
  std::vector<std::filesystem::path> quarantined_;
  engine::ScanServices services_{
      state_,
      *store_,
      *cache_,
      rules_,
      classifier_,
      [](const auto&, const auto&) -> Result<engine::CloudDetections> { return engine::CloudDetections(); },
      [this](const types::Detection& found, std::string_view) {
        // Notes the path and claims success but leaves the file in place, so a second scan meets
        // it again.
        quarantined_.push_back(found.file);
        return true;
      }};
};

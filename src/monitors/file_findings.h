#pragma once

#include <memory>
#include <stop_token>
#include <string>

#include "engine/ai.h"
#include "engine/cache.h"
#include "engine/scan_file.h"
#include "engine/scan_run.h"
#include "engine/yara.h"
#include "monitors/alerts.h"
#include "state.h"

namespace monitors {

/// What monitors examine files with, and what counts their findings.
struct FileScanning {
  std::shared_ptr<state::AppState> state;
  std::shared_ptr<db::Database> store;
  std::shared_ptr<engine::FileHashCache> cache;
  std::shared_ptr<engine::YaraEngine> rules;
  std::shared_ptr<engine::AiEngine> classifier;
  engine::QuarantineThreat quarantine;

  engine::FileScanResult scan(const std::filesystem::path& file, std::stop_token stop) const;
};

struct FindingOutcome {
  bool quarantined = false;
  /// Malicious, and not told before under the same name.
  bool is_new_malware = false;
};

/// Quarantines what is certainly malicious and no file of the system, and reports everything else once.
/// `source` is "realtime" or "usb".
FindingOutcome settle_finding(const engine::Detection& found, types::Verdict verdict,
                              const std::string& source, const FileScanning& with, Alerts& alerts);

}  // namespace monitors

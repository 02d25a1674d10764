#pragma once

#include <memory>
#include <optional>

#include "engine/scan_run.h"
#include "shell/app.h"

namespace quarantine {
class QuarantineVault;
}

namespace scans {

/// What scans and monitors work with, all of it shared with the rest of the program.
struct Services {
  std::shared_ptr<state::AppState> state;
  std::shared_ptr<db::Database> store;
  std::shared_ptr<quarantine::QuarantineVault> vault;
  std::shared_ptr<engine::FileHashCache> cache;
  std::shared_ptr<const engine::YaraEngine> rules;
  std::shared_ptr<const engine::AiEngine> classifier;
  engine::CloudLookup cloud;
  engine::QuarantineThreat quarantine;

  /// Nothing until the start has placed every one.
  static std::optional<Services> from_app(const shell::App& app);
};

}  // namespace scans

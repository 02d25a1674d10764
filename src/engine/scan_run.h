#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "engine/cloud_questions.h"
#include "state/app_state.h"

namespace engine {

struct ScanRequest {
  /// "quick", "full", "custom", "recheck", or a type of a console's own
  std::string scan_type;
  /// For "custom" and "recheck"; a quick scan without them has its usual places.
  std::optional<std::vector<std::string>> paths = {};
};

/// Moves the file away. False when it is still where it was found.
using QuarantineThreat = std::function<bool(const types::Detection&, std::string_view source)>;

/// What a scan works with. All of it outlives the scan, and what still waits for a distant file holds
/// `owner`.
struct ScanServices {
  state::AppState& state;
  db::Database& store;
  FileHashCache& cache;
  const YaraEngine& rules;
  const AiEngine& classifier;
  CloudLookup cloud;
  QuarantineThreat quarantine;
  std::shared_ptr<const void> owner = nullptr;
};

/// Performs one whole scan on the calling thread, which may take hours, and keeps the shared ScanState
/// current. The caller has set the state up for it and given it a stop source of its own, whose token this
/// is. Pausing and ending it is done to that state: files are let go of at once, also in their middle. Once
/// `stop` is requested the scan ends soon and writes nothing more, so another one may begin at once.
void run_scan(const ScanRequest& request, const ScanServices& services, std::stop_token stop);

}  // namespace engine

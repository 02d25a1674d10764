#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/locked.h"
#include "state/detection.h"
#include "state/modules.h"
#include "state/types.h"

/// What the running program knows in memory. Commands reach it as the managed value state::AppState.
namespace state {

using types::ScanStatus;

/// The current or last scan: what types::ScanProgress tells of it, and how to end it.
struct ScanState {
  /// Each run has its own. A run whose stop is requested writes nothing here any more.
  std::stop_source run{std::nostopstate};
  ScanStatus status = ScanStatus::Idle;
  std::string scan_type;
  double progress = 0;
  uint64_t duration = 0;
  uint64_t files_scanned = 0;
  std::string current_file;
  std::vector<types::ThreatInfo> threats;
  std::unordered_set<std::string> quarantined_ids;
  /// What the person may decide on, by the detection's id.
  std::unordered_map<std::string, types::Detection> reviewable_ids;
  uint64_t cloud_unchecked = 0;
  uint64_t not_checked = 0;
  uint64_t unchanged = 0;
  uint64_t skipped_folders = 0;

  /// Running or paused: then no other scan may begin.
  bool is_under_way() const { return status == ScanStatus::Scanning || status == ScanStatus::Paused; }
};

/// One protection module and its switch.
struct ModuleState : Module {
  bool enabled = true;
  /// What keeps it from doing as its switch says, for the person; empty when nothing does.
  std::string problem = {};
};

struct ProtectionState {
  std::optional<uint64_t> known_threats;
  /// Every one.
  std::vector<ModuleState> modules;
  std::string definition_version;
  std::string last_definition_update;

  ProtectionState();

  /// The share of the modules that can work here and are active, from 0 to 100.
  static uint32_t security_score_from(const std::vector<types::ModuleStatus>& modules);
};

struct AppState {
  Locked<ScanState> scan;
  Locked<ProtectionState> protection;
  /// Held by whoever switches protection modules, who may have to wait for a monitor. Comes before
  /// `protection`, which is never held that long: pages ask for it every few seconds.
  std::mutex switching;
  /// Whether the monitors were last driven as the protection service carries the work. Under `switching`.
  bool driven_for_service = false;
  /// The last counts that could be read.
  Locked<std::optional<types::FindingSummary>> findings;
  Locked<types::AppStats> stats;
  std::atomic<bool> gaming_mode = false;
};

}  // namespace state

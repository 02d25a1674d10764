#pragma once

#include <atomic>
#include <chrono>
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
  /// Requested by a pause and by the end: whoever reads files lets go of them. After a pause there is a new
  /// one.
  std::stop_source reading;
  /// There once every file was looked at and only the cloud service's last answers are missing. From then on
  /// the scan always completes; with a request, at once and with what is known by then.
  std::stop_source last_answers{std::nostopstate};
  /// Files about which they are missing.
  uint64_t cloud_left = 0;
  ScanStatus status = ScanStatus::Idle;
  std::string scan_type;
  double progress = 0;
  uint64_t duration = 0;
  /// When the last pause began, and how long those before it were.
  std::chrono::steady_clock::time_point paused_at;
  std::chrono::steady_clock::duration paused_for{};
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

  bool is_under_way() const { return status == ScanStatus::Scanning || status == ScanStatus::Paused; }
  /// Whether it makes room for another scan as soon as one is asked for.
  bool is_completing() const { return is_under_way() && last_answers.stop_possible(); }

  /// False where these don't fit; then they change nothing.
  bool pause() {
    if (status != ScanStatus::Scanning || is_completing()) return false;
    status = ScanStatus::Paused;
    paused_at = std::chrono::steady_clock::now();
    reading.request_stop();
    return true;
  }
  bool resume() {
    if (status != ScanStatus::Paused) return false;
    status = ScanStatus::Scanning;
    paused_for += std::chrono::steady_clock::now() - paused_at;
    reading = std::stop_source();
    return true;
  }
  /// Cancels the scan, or completes it where it is completing.
  void end() {
    if (is_completing()) last_answers.request_stop();
    if (last_answers.stop_requested()) return;  // also when somebody asks twice
    status = ScanStatus::Cancelled;
    run.request_stop();
    reading.request_stop();
  }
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

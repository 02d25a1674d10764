#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

/// How the computer and its applications were used. Times are milliseconds.
namespace db {

/// One day ("2025-03-01", hour 0) or one hour (Unix seconds, no day).
struct PeriodRow {
  std::string day;
  int64_t hour = 0;
  int64_t in_use_ms = 0;
  int64_t idle_ms = 0;
  int64_t screen_off_ms = 0;
  int64_t locked_ms = 0;
  int64_t away_ms = 0;
  int64_t asleep_ms = 0;
  int64_t not_running_ms = 0;
  std::optional<int64_t> first_use;
  std::optional<int64_t> last_use;
};

/// One application's sums over some days; mem_peak is the largest.
struct AppRow {
  std::string app;
  int64_t front_ms = 0;
  int64_t in_use_ms = 0;
  int64_t cpu_ms = 0;
  int64_t cpu_bg_ms = 0;
  int64_t mem_sum = 0;
  int64_t mem_samples = 0;
  int64_t mem_peak = 0;
  int64_t read_bytes = 0;
  int64_t written_bytes = 0;
  int64_t net_down = 0;
  int64_t net_up = 0;
};

enum class AppKind { Program, StoreApp, Service, Windows };
constexpr std::array<std::pair<AppKind, std::string_view>, 4> names(AppKind) {
  return {{{AppKind::Program, "program"},
           {AppKind::StoreApp, "store_app"},
           {AppKind::Service, "service"},
           {AppKind::Windows, "windows"}}};
}

struct AppInfo {
  AppKind kind = AppKind::Program;
  std::string name;
  std::optional<std::string> path;
  std::optional<std::string> service;
  std::optional<int64_t> last_front;
};

}  // namespace db

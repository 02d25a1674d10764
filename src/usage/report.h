#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "base/times.h"
#include "db/usage.h"
#include "usage/period.h"

/// How the computer and its programs were used in a period. Durations are milliseconds, and times are written
/// with the offset that the clocks had then; one that no calendar holds is an empty text.
namespace usage {

/// What became of the time of an hour, a day or a period.
struct Times {
  int64_t in_use_ms = 0;
  /// The screen was on, and nobody at it.
  int64_t idle_ms = 0;
  int64_t screen_off_ms = 0;
  int64_t locked_ms = 0;
  /// Somebody else was signed in, or the person was disconnected.
  int64_t away_ms = 0;
  int64_t asleep_ms = 0;
  /// This program was not.
  int64_t not_running_ms = 0;

  static constexpr auto fields = record::fields(
      record::field("in_use_ms", &Times::in_use_ms), record::field("idle_ms", &Times::idle_ms),
      record::field("screen_off_ms", &Times::screen_off_ms), record::field("locked_ms", &Times::locked_ms),
      record::field("away_ms", &Times::away_ms), record::field("asleep_ms", &Times::asleep_ms),
      record::field("not_running_ms", &Times::not_running_ms));
};

/// One hour or one day.
struct Bar {
  std::string start;
  /// Whether anything is known of it.
  bool counted = false;
  Times times;

  static constexpr auto fields =
      record::fields(record::field("start", &Bar::start), record::field("counted", &Bar::counted),
                     record::field("times", &Bar::times));
};

/// A process of a program, as "end_process" takes it.
struct Running {
  uint32_t pid = 0;
  std::string name;
  uint64_t started_at = 0;

  static constexpr auto fields =
      record::fields(record::field("pid", &Running::pid), record::field("name", &Running::name),
                     record::field("started_at", &Running::started_at));
};

/// Why a program that is busy in the background may not be needed.
struct ToCheck {
  /// "windows": the system's own record says when it was last opened. "counted": it was not since we count.
  std::string why;
  std::optional<std::string> last_opened;

  static constexpr auto fields = record::fields(record::field("why", &ToCheck::why),
                                                record::field("last_opened", &ToCheck::last_opened));
};

struct AppUsage {
  /// The program's key.
  std::string id;
  std::string name;
  db::AppKind kind = db::AppKind::Program;
  std::optional<std::string> service;
  bool windows_part = false;
  int64_t front_ms = 0;
  int64_t in_use_ms = 0;
  int64_t cpu_ms = 0;
  int64_t cpu_bg_ms = 0;
  std::optional<int64_t> memory_avg;
  std::optional<int64_t> memory_peak;
  int64_t read_bytes = 0;
  int64_t written_bytes = 0;
  int64_t net_down = 0;
  int64_t net_up = 0;
  /// Its folder can be opened.
  bool has_folder = false;
  std::optional<Running> running;
  std::optional<ToCheck> to_check;

  static constexpr auto fields = record::fields(
      record::field("id", &AppUsage::id), record::field("name", &AppUsage::name),
      record::field("kind", &AppUsage::kind), record::field("service", &AppUsage::service),
      record::field("windows_part", &AppUsage::windows_part), record::field("front_ms", &AppUsage::front_ms),
      record::field("in_use_ms", &AppUsage::in_use_ms), record::field("cpu_ms", &AppUsage::cpu_ms),
      record::field("cpu_bg_ms", &AppUsage::cpu_bg_ms), record::field("memory_avg", &AppUsage::memory_avg),
      record::field("memory_peak", &AppUsage::memory_peak),
      record::field("read_bytes", &AppUsage::read_bytes),
      record::field("written_bytes", &AppUsage::written_bytes),
      record::field("net_down", &AppUsage::net_down), record::field("net_up", &AppUsage::net_up),
      record::field("has_folder", &AppUsage::has_folder), record::field("running", &AppUsage::running),
      record::field("to_check", &AppUsage::to_check));
};

struct UsageReport {
  /// Whether this system can be counted on at all.
  bool supported = false;
  bool counting = false;
  std::optional<std::string> since;
  Period range = Period::Today;
  /// "hour" or "day"
  std::string by;
  std::vector<Bar> bars;
  Times totals;
  /// Of a single day.
  std::optional<std::string> first_use;
  std::optional<std::string> last_use;
  std::vector<AppUsage> apps;
  /// The first day of the period with any traffic.
  std::optional<std::string> internet_from;

  static constexpr auto fields = record::fields(
      record::field("supported", &UsageReport::supported), record::field("counting", &UsageReport::counting),
      record::field("since", &UsageReport::since), record::field("range", &UsageReport::range),
      record::field("by", &UsageReport::by), record::field("bars", &UsageReport::bars),
      record::field("totals", &UsageReport::totals), record::field("first_use", &UsageReport::first_use),
      record::field("last_use", &UsageReport::last_use), record::field("apps", &UsageReport::apps),
      record::field("internet_from", &UsageReport::internet_from));
};

/// What the store holds of a period.
struct Counted {
  std::vector<db::PeriodRow> periods;
  std::vector<db::AppRow> apps;
  std::map<std::string, db::AppInfo> about;
  std::optional<int64_t> since;
  std::optional<std::string> internet_from;
};

/// `windows_folder` tells programs from parts of the system; may be empty.
UsageReport assemble(Period period, times::Time now, const Counted& counted, std::string_view windows_folder);

/// A time of the usage tables, which are Unix seconds.
std::string show_moment(int64_t unix_seconds);

/// The sum, or the largest number where it doesn't fit.
int64_t sum(int64_t a, int64_t b);

}  // namespace usage

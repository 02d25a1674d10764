#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "base/files.h"
#include "base/times.h"
#include "db/threat_log.h"

/// What the threat log's rows mean today: which files are findings, what state each is in, and what still
/// asks for a person's attention.
namespace db {

enum class FindingState { Quarantined, NeedsAction, MarkedSafe, Restored, Gone, Cleared, BlockedByWindows };
constexpr std::array<std::pair<FindingState, std::string_view>, 7> names(FindingState) {
  return {{{FindingState::Quarantined, "quarantined"},
           {FindingState::NeedsAction, "needs_action"},
           {FindingState::MarkedSafe, "marked_safe"},
           {FindingState::Restored, "restored"},
           {FindingState::Gone, "gone"},
           {FindingState::Cleared, "cleared"},
           {FindingState::BlockedByWindows, "blocked_by_windows"}}};
}

/// How long a detection may ask for a review.
inline constexpr std::chrono::hours kWorthALook{7 * 24};
/// How many alerts about behaviour are looked at for a review, the newest.
inline constexpr uint32_t kMostAlerts = 10'000;

struct Finding {
  ThreatLogEntry entry;
  FindingState state = FindingState::NeedsAction;

  static constexpr auto fields =
      record::fields(record::flattened(&Finding::entry), record::field("state", &Finding::state));
};

/// The console knows a detection by the first 56 bytes of its id.
std::string review_key(std::string_view id);

/// What was looked at already, here or in the company's console.
struct Reviews {
  std::unordered_set<std::string> reviewed;
  /// Review keys.
  std::unordered_set<std::string> waiting;

  bool waiting_in_console(std::string_view id) const;
};

/// What stands where a file was found. Fails after a second or two when nobody answers for it; so never while
/// a lock is held that others need.
Result<files::Facts> look_at_found(const std::string& path);
/// Whether the found file is still there as it was found. A file whose facts may not be read is.
bool found_file_there(const std::string& path, std::string_view detected_at);
/// Whether the found file still has the content that was reported, which now is `sha256`.
bool is_as_reported(const OpenReport& report, std::string_view sha256);
/// Whether a file was written again, more than two minutes after it was found.
bool written_after_found(times::Time modified, std::string_view detected_at, times::Time now);
/// Whether this file came into being after that one was found: it is another, though unpackers give it the
/// old date. No where the disk doesn't tell. Asks it as look_at_found() does.
bool created_after_found(const std::filesystem::path& file, std::string_view detected_at);
/// Whether the name stands for a known threat and not for a guess.
bool is_known_threat(const ThreatLogEntry& row);

/// "alert", "check" or nothing. `gone` says that the row's file has left its place.
std::optional<std::string> needs_review(const ThreatLogEntry& row, bool gone, const Reviews& reviews,
                                        std::optional<times::Time> last_full_scan, times::Time now);

struct Attention {
  uint32_t alerts = 0;
  uint32_t checks = 0;
};
Attention attention(const std::vector<ThreatLogEntry>& rows, const std::vector<Finding>& findings,
                    const Reviews& reviews, std::optional<times::Time> last_full_scan, times::Time now);

}  // namespace db

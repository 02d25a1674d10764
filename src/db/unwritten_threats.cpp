/*
 * Holds detections that the store's file refused in memory, shows them to readers, and writes them
 * once the file takes them. keep_unwritten puts a row into unwritten_ and raises refused_, which
 * wakes the loop in go_on_writing; write_unwritten then moves rows to disk, oldest first. Until
 * that succeeds, with_unwritten mixes them into what a query returned, and untold words the latest
 * one for a module. The list is reached through its lock.
 */
#include "db/unwritten_threats.h"

#include <algorithm>
#include <fmt/format.h>
#include <ranges>
#include <unordered_set>

#include "base/text.h"
#include "db/database.h"
#include "state/modules.h"

namespace db {

namespace {

using namespace std::chrono_literals;

constexpr std::size_t kMostWaiting = 1000;

/// As condition() of the threat log has it in SQL.
bool wants(ThreatFilter filter, const ThreatLogEntry& row) {
  const bool is_alert = row.action == actions::kAlerted;
  const bool is_private = text::same_ignoring_case(row.threat_type, "privacy");
  switch (filter) {
    case ThreatFilter::Everything:
    case ThreatFilter::Settled: return true;
    case ThreatFilter::NotPrivacy: return !is_private;
    case ThreatFilter::Findings:
    case ThreatFilter::Reports: return !is_alert;
    case ThreatFilter::Alerts: return is_alert && !is_private;
  }
  return true;
}

}  // namespace

std::vector<ThreatLogEntry> with_unwritten(std::vector<ThreatLogEntry> written,
                                           const UnwrittenThreats& unwritten, ThreatFilter filter,
                                           uint32_t limit) {
  if (unwritten.empty()) return written;
  // Unwritten rows go in first, newest first, so they win over a written row with the same key:
  // the path for findings and reports, otherwise the id. Both sorts are stable and keep that order
  // among equals. The cut to the limit comes last, or a row that sorts high could be lost.
  std::vector<ThreatLogEntry> rows;
  std::unordered_set<std::string> known;
  const bool is_by_file = filter == ThreatFilter::Findings || filter == ThreatFilter::Reports;
  const auto add = [&](ThreatLogEntry row) {
    if (known.insert(is_by_file ? row.path : row.id).second) rows.push_back(std::move(row));
  };
  for (const auto& row : std::views::reverse(unwritten)) {
    if (wants(filter, row->entry)) add(row->entry);
  }
  for (ThreatLogEntry& row : written) add(std::move(row));
  if (is_by_file) std::ranges::stable_sort(rows, comes_before);
  else if (filter != ThreatFilter::Settled)
    std::ranges::stable_sort(rows, std::greater(), &ThreatLogEntry::detected_at);
  if (rows.size() > limit) rows.resize(limit);
  return rows;
}

void Database::keep_unwritten(UnwrittenThreat row, const AppError& why) {
  row.why_refused = why.message;
  const auto waiting = unwritten_.lock_anyway();
  // Making room for the same id first means that replacing a row in a full list pushes out no
  // other one.
  std::erase_if(*waiting, [&](const auto& older) { return older->entry.id == row.entry.id; });
  if (waiting->size() == kMostWaiting) {
    // When full, the oldest row of other accounts goes first, so that a flood of those can't
    // displace the person's own; without any, the oldest row goes.
    const auto others = std::ranges::find_if(*waiting, [](const auto& row) { return row->entry.of_others; });
    waiting->erase(others == waiting->end() ? waiting->begin() : others);
  }
  waiting->push_back(std::make_shared<UnwrittenThreat>(std::move(row)));
  refused_.raise();
}

std::shared_ptr<const UnwrittenThreat> Database::last_unwritten(
    const std::function<bool(const UnwrittenThreat&)>& wanted) {
  const auto waiting = unwritten_.lock_anyway();
  const auto last =
      std::ranges::find_if(std::views::reverse(*waiting), [&](const auto& row) { return wanted(*row); });
  return last == waiting->rend() ? nullptr : *last;
}

Result<> Database::write_unwritten(Sqlite& writer) {
  const UnwrittenThreats waiting = *unwritten_.lock_anyway();  // no reader waits for the disk
  for (const auto& row : waiting) {
    TRY(write_threat(writer, *row));
    // This compares pointers, not ids: a newer row with the same id that arrived during the write
    // is another object and stays. A failed write returns before this, so that row and those after
    // it keep waiting.
    std::erase(*unwritten_.lock_anyway(), row);
  }
  return {};
}

Result<> Database::write_unwritten() { return write_unwritten(*TRY(conn())); }

void Database::go_on_writing(const Clock& clock, const std::stop_token& stop) {
  // After a failure the next try comes within 5 seconds; otherwise the loop sleeps until refused_
  // is raised or a day has passed.
  bool all_written = true;
  while (clock.wait(stop, all_written ? 24h : 5s, {&refused_})) all_written = write_unwritten().ok();
  write_unwritten().ignore();  // there may be room by now, and nobody else remembers them
}

std::string Database::untold(const state::Module& module) {
  const bool by_source = module.alerts.column == "source";
  const auto row = last_unwritten([&](const UnwrittenThreat& row) {
    return (by_source ? row.entry.source.value_or("") : row.entry.threat_type) == module.alerts.text;
  });
  if (row == nullptr) return "";
  return fmt::format("{} was found at {}, which could not be noted: {}", row->entry.name, row->entry.path,
                     row->why_refused);
}

}  // namespace db

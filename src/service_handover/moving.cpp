#include "service_handover/moving.h"

#include <fmt/format.h>

#include "base/logging.h"
#include "base/text.h"
#include "db/quarantine_items.h"
#include "db/threat_log.h"
#include "protection_service/batches.h"
#include "protection_service/settings.h"
#include "service_handover/answers.h"
#include "service_handover/membership.h"
#include "state/types.h"

namespace service_handover {

namespace {

using protection_service::Ipc;
using protection_service::Request;
using protection_service::settings::has_moved_across;
using protection_service::settings::kMovedAcross;

constexpr std::string_view kTries = "service.move_tries";
constexpr uint32_t kMostTries = 3;
constexpr uint32_t kMostRows = 5000;

Result<> move_quarantine(const Belongings& mine, Ipc& service, Moved& moved) {
  const std::vector<db::QuarantineItem> items = TRY(mine.store.get_quarantine_items());
  if (items.empty()) return {};
  const auto vault = TRY(mine.vault.hand_over());
  for (const db::QuarantineItem& item : items) {
    // JSON can't carry any other path, and the file would never come back under its name.
    std::optional<std::string> refused = "Its path is no valid text.";
    if (text::is_valid_utf8(item.original_path)) {
      refused = TRY(refusal(
          service, {"import_quarantine",
                    {{"item", record::to_json(item)}, {"vault_dir", vault.folder}, {"key", vault.key}}}));
    }
    if (refused) logging::warn("Quarantine item {} stays in the old vault: {}", item.id, *refused);
    ++(refused ? moved.left_behind : moved.items);
  }
  return {};
}

template <class Row>
Result<> move_rows(std::vector<Row> rows, const std::string& op, Ipc& service, Moved& moved) {
  std::size_t left = rows.size();  // with those that are too large for any request
  for (const std::vector<Row>& batch : protection_service::batches(std::move(rows))) {
    if (!TRY(refusal(service, {op, {{"rows", record::to_json(batch)}}}))) left -= batch.size();
  }
  moved.left_behind += left;
  return {};
}

/// One side alone makes the planned scans: the service only once it took the schedule, or there is none.
Result<> move_schedule(schedule::ScanSchedule& schedule, Ipc& service, Moved& moved) {
  const auto view = schedule.view();
  if (!view.ok()) {
    ++moved.left_behind;
    return schedule.note_taken_over(false);
  }
  if (!view->saved || !view->config.enabled) return schedule.note_taken_over(true);
  const auto refused =
      TRY(refusal(service, {"import_schedule", {{"config", record::to_json(view->config)}}}));
  if (refused) ++moved.left_behind;
  return schedule.note_taken_over(!refused);
}

Result<> move_stats(db::Database& store, Ipc& service, Moved& moved) {
  const auto stats = store.get_app_stats();
  const bool taken =
      stats.ok() && !TRY(refusal(service, {"import_stats", {{"stats", record::to_json(*stats)}}}));
  if (!taken) ++moved.left_behind;
  return {};
}

/// Only a move without a remainder ends before the last try.
Result<> finish(db::Database& store, Ipc& service, Moved& moved) {
  const uint32_t tries = record::read<uint32_t>(store.setting_or(kTries, "")).value_or(0) + 1;
  const bool is_last = tries >= kMostTries;
  // The service may add the figures to its own, so no try before tells them.
  if (moved.left_behind == 0 || is_last) TRY(move_stats(store, service, moved));
  if (moved.left_behind == 0 || is_last) {
    const bool agreed = !TRY(refusal(service, {"import_done"}));
    moved.finished = agreed || is_last;
  }
  if (moved.left_behind != 0 || !moved.finished) TRY(store.set_setting(kTries, std::to_string(tries)));
  if (moved.finished) TRY(store.set_setting(kMovedAcross, "true"));
  return {};
}

}  // namespace

std::string Moved::describe() const {
  return fmt::format("Moved {{ items: {}, left_behind: {}, finished: {} }}", items, left_behind, finished);
}

Result<Moved> move_across(const Belongings& mine, Ipc& service) {
  if (has_moved_across(mine.store)) return Moved{.finished = true};
  if (TRY(says_yes(service, {"import_status"}))) {
    // Its planned scans are the service's too, unless it refused them before this move was cut off.
    if (!mine.schedule.was_offered()) TRY(mine.schedule.note_taken_over(true));
    TRY(mine.store.set_setting(kMovedAcross, "true"));
    return Moved{.finished = true};
  }
  Moved moved;
  TRY(move_quarantine(mine, service, moved));
  TRY(move_rows(TRY(mine.store.threat_log_rows(db::ThreatFilter::NotPrivacy, kMostRows)), "import_threats",
                service, moved));
  TRY(move_rows(TRY(mine.store.get_scan_history(kMostRows)), "import_scans", service, moved));
  TRY(move_schedule(mine.schedule, service, moved));
  if (!TRY(hand_over_membership(mine.store, service))) ++moved.left_behind;
  TRY(finish(mine.store, service, moved));
  return moved;
}

}  // namespace service_handover

/*
 * Keeps the schedule and the time up to which its runs are settled in the store, and tells from
 * both whether a scan is due. view() reports this to the page and changes nothing, while due_now()
 * is for starting and may move the settled time. It doesn't settle a run that it gives, so the
 * same run comes again until settle() is called.
 */
#include "scans/schedule/scan_schedule.h"

#include "base/logging.h"
#include "base/wall_clock.h"
#include "scans/schedule/calendar.h"

namespace schedule {

namespace {

constexpr std::string_view kSchedule = "scan_schedule";
constexpr std::string_view kSettled = "schedule_last_run";

Result<> check(const ScheduleConfig& schedule) {
  if (schedule.scan_type != "full" && schedule.scan_type != "quick") {
    return error::config(schedule.scan_type + " is not a scan that can be scheduled");
  }
  if (schedule.frequency != "daily" && schedule.frequency != "weekly" && schedule.frequency != "monthly") {
    return error::config("Choose how often: daily, weekly or monthly.");
  }
  if (!parse_time(schedule.time)) return error::config("Choose a time for the scan, such as 02:00.");
  // Checked for any frequency. An unset day passes, as has_run_on() takes Monday then.
  if (schedule.day_of_week.value_or(0) > 6) return error::config("Choose a day of the week.");
  return {};
}

}  // namespace

Result<> ScanSchedule::save(const ScheduleConfig& schedule) {
  // A refused schedule must not get as far as settle(), which would drop a run still owed under
  // the old one.
  TRY(check(schedule));
  // In this order: a look between the two must not find the new schedule with runs from before it.
  settle();
  return store_->set_setting(kSchedule, record::write(schedule));
}

Result<ScheduleView> ScanSchedule::view() {
  ScheduleView view;
  if (const auto stored = TRY(store_->get_setting(kSchedule))) {
    auto schedule = record::read<ScheduleConfig>(*stored);
    if (!schedule.ok()) return error::config(schedule.error().message);
    view.config = std::move(schedule).value();
    view.saved = true;
  }
  if (!view.config.enabled) return view;

  const times::Time now = clock_.now();
  const auto settled = TRY(settled_until());
  // Without a settled time nothing is owed. One that lies ahead gives false as well, since the
  // last run is never after `now`.
  view.owed = settled && run_is_due(view.config, *settled, now);
  if (view.owed) return view;
  if (const auto next = next_occurrence(view.config, now)) view.next_run = wall_clock::rfc3339(*next);
  return view;
}

bool ScanSchedule::runs_here(protection_service::ServiceLink& link) {
  return !link.delegated() || store_->setting_or(kTakenOver, "") != "true";
}

Result<> ScanSchedule::note_taken_over(bool taken) {
  return store_->set_setting(kTakenOver, taken ? "true" : "false");
}

std::optional<ScheduleConfig> ScanSchedule::due_now() {
  // A store that can't be read now may hold a schedule that is switched off, or a run that was made.
  const auto stored = store_->get_setting(kSchedule);
  if (!stored.ok()) return std::nullopt;
  const ScheduleConfig schedule = record::read<ScheduleConfig>(stored->value_or("")).value_or({});
  if (!schedule.enabled) return std::nullopt;
  const auto settled = settled_until();
  if (!settled.ok()) return std::nullopt;

  const times::Time now = clock_.now();
  // From a clock that was wrong, it would hold back every run until that time comes.
  const bool lies_ahead = *settled && **settled > now;
  // With no settled time yet, counting starts now. On a Wednesday, with the default of Monday at
  // 12:00, the Monday just past is not made up for; the first run is the next Monday's.
  if (!*settled || lies_ahead) {
    settle();
    return std::nullopt;
  }
  return run_is_due(schedule, **settled, now) ? std::optional(schedule) : std::nullopt;
}

void ScanSchedule::settle() {
  const times::Time now = clock_.now();
  // Held during the write, so that two calls at once can't leave the store and not_written_ with
  // times that don't belong together.
  auto not_written = not_written_.lock_anyway();
  // If this fails, the time is kept in memory, so a run that was settled is not due again while
  // this object lives.
  const Result<> written = store_->set_setting(kSettled, times::rfc3339(now));
  if (written.ok()) {
    not_written->reset();
  } else {
    *not_written = now;
    logging::warn("The time of the last scheduled scan was not stored: {}", written.error().display());
  }
}

Result<std::optional<times::Time>> ScanSchedule::settled_until() {
  // Looked at first: when it is set, the stored time is from an earlier call, as a successful
  // write clears it.
  if (const auto not_written = not_written_.lock_anyway(); *not_written) return *not_written;
  return times::parse_rfc3339(TRY(store_->get_setting(kSettled)).value_or(""));
}

}  // namespace schedule

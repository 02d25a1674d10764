/*
 * Answers the usage page's commands out of the database. A report passes through three steps: the
 * counted rows are read for the period, assembled, and then given advice, after which the folders
 * it names are remembered for revealing. Starting to count and the battery view have only fixed
 * answers here, while status, stop, delete and report work on what is stored.
 */
#include "usage/commands.h"

#include <cstdlib>

#include "base/wall_clock.h"
#include "platform/program.h"
#include "shell/reveal.h"
#include "usage/advice.h"
#include "usage/battery.h"

namespace usage {

namespace {

constexpr std::string_view kFolders = "usage";

struct UsageStatus {
  /// Whether this system can be counted on at all.
  bool supported = false;
  bool counting = false;
  std::optional<std::string> since;
  bool has_data = false;

  static constexpr auto fields = record::fields(
      record::field("supported", &UsageStatus::supported), record::field("counting", &UsageStatus::counting),
      record::field("since", &UsageStatus::since), record::field("has_data", &UsageStatus::has_data));
};

Result<UsageStatus> status(db::Database& store) {
  const std::optional<int64_t> since = TRY(store.usage_since());
  // Counting has no flag of its own: a stored beginning means that it is on. `supported` keeps its
  // default, false.
  UsageStatus status{.counting = since.has_value()};
  if (since) status.since = show_moment(*since);
  status.has_data = TRY(store.usage_has_data());
  return status;
}

Result<Period> read_period(const std::string& range) {
  const auto period = record::from_json<Period>(range);
  if (!period.ok()) return error::config("That is not a period the page offers.");
  return period;
}

Result<Counted> read_counted(db::Database& store, Period period, const Days& days) {
  const std::string first = day_key(days.first), last = day_key(days.last);
  Counted counted;
  if (is_one_day(period)) {
    const auto begin = wall_clock::beginning_of(days.first);
    // The end is looked up as the next day's own beginning, not reckoned as 24 hours after the
    // first, which would be wrong on a day when the clocks change.
    const auto end = wall_clock::beginning_of(days.last + std::chrono::days(1));
    counted.periods = TRY(store.usage_hours(times::unix_seconds(begin), times::unix_seconds(end)));
  } else {
    counted.periods = TRY(store.usage_days(first, last));
  }
  // Programs are read by whole days even when the periods are hours; for one day, both keys are
  // the same.
  counted.apps = TRY(store.usage_app_days(first, last));
  counted.about = TRY(store.usage_apps());
  counted.since = TRY(store.usage_since());
  counted.internet_from = TRY(store.usage_internet_from(first));
  return counted;
}

std::string windows_folder() {
  for (const char* variable : {"SystemRoot", "windir"}) {
    if (const char* folder = std::getenv(variable)) return folder;
  }
  return "";
}

std::string own_folder() {
  const auto program = platform::program_file();
  return program.ok() ? program->parent_path().string() : "";
}

}  // namespace

// Takes `now` once, so the days, the report and the 30-day limit are reckoned from the same
// moment, also around midnight.
Result<UsageReport> usage_report(db::Database& store, Period period, times::Time now) {
  const Counted counted = TRY(read_counted(store, period, days_of(period, now)));
  UsageReport report = assemble(period, now, counted, windows_folder());
  // Running programs and last launches are left empty, so advise() can mark a program only by the
  // length of the count.
  advise(report, counted, {.own_folder = own_folder()}, now);

  reveal::Listed folders;
  for (const AppUsage& app : report.apps) {
    // Relies on has_folder being set only where the program has an entry with a path: at() throws
    // without the entry, and the path is read unchecked.
    if (app.has_folder) folders[app.id] = *counted.about.at(app.id).path;
  }
  reveal::remember(kFolders, std::move(folders));
  return report;
}

void add_usage_commands(shell::Commands& commands) {
  commands.add("usage_status", [](Shared<db::Database> store) { return status(*store); });
  commands.add("usage_start", []() -> Result<UsageStatus> {
    return error::config("Usage counts on Windows only, for now.");
  });
  commands.add("usage_stop", [](Shared<db::Database> store) -> Result<UsageStatus> {
    // Clearing the beginning is what makes status() say that counting is off.
    TRY(store->usage_set_since({}));
    return status(*store);
  });
  commands.add("usage_delete", [](Shared<db::Database> store) -> Result<UsageStatus> {
    TRY(store->usage_delete_all());
    // Otherwise the folders of the last report would stay remembered after its data is gone.
    reveal::remember(kFolders, {});
    return status(*store);
  });
  commands.add("usage_report",
               [](Shared<db::Database> store, Arg<"range", std::string> range) -> Result<UsageReport> {
                 return usage_report(*store, TRY(read_period(range)), times::now());
               });
  commands.add("usage_battery", [](Arg<"range", std::string> range) -> Result<BatteryView> {
    // An unknown period fails here as it does for the report, though the answer does not depend on
    // it.
    TRY(read_period(range));
    return BatteryView{.why = "Windows only."};
  });
}

}  // namespace usage

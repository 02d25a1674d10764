/*
 * Reads the usage tables into periods, applications and sums for reports, and keeps the setting
 * that says since when there are figures. Queries put the key in column 0 and the figures behind
 * it, and read_figures copies those by position into the members that an array lists. So a column
 * list and its array have to change together. A required column that can't be read ends the query
 * with an error instead of a partial report.
 */
#include "db/usage.h"

#include <charconv>
#include <fmt/format.h>

#include "db/database.h"

namespace db {

namespace {

// usage_delete_all spells this key out in its SQL, so a new name has to go there too.
constexpr std::string_view kSince = "usage_since";

constexpr std::string_view kPeriodColumns =
    "in_use_ms, idle_ms, screen_off_ms, locked_ms, away_ms, asleep_ms, not_running_ms, first_use, last_use";
constexpr std::array kPeriodFigures = {
    &PeriodRow::in_use_ms, &PeriodRow::idle_ms,   &PeriodRow::screen_off_ms, &PeriodRow::locked_ms,
    &PeriodRow::away_ms,   &PeriodRow::asleep_ms, &PeriodRow::not_running_ms};
// In the order of the SELECT in usage_app_days: six sums in columns 1 to 6, the peak in 7, four
// more sums in 8 to 11.
constexpr std::array kAppFigures = {&AppRow::front_ms,  &AppRow::in_use_ms,  &AppRow::cpu_ms,
                                    &AppRow::cpu_bg_ms, &AppRow::mem_sum,    &AppRow::mem_samples,
                                    &AppRow::mem_peak,  &AppRow::read_bytes, &AppRow::written_bytes,
                                    &AppRow::net_down,  &AppRow::net_up};

/// A report with a gap would be wrong, so a row that can't be read fails the whole.
template <class T>
Result<T> required(std::optional<T> value) {
  if (!value) return error::database("A row of the usage tables can't be read");
  return *std::move(value);
}

/// Reads the columns behind the first into these fields.
template <class Record, std::size_t count>
Result<> read_figures(const Row& row, Record& record, const std::array<int64_t Record::*, count>& figures) {
  // Raised before each read, so the first figure comes from column 1 and the key in column 0 is
  // left to the caller.
  int column = 0;
  for (const auto figure : figures) record.*figure = TRY(required(row.integer(++column)));
  return {};
}

Result<> read_period(const Row& row, PeriodRow& period) {
  TRY(read_figures(row, period, kPeriodFigures));
  // Column 0 is the day or hour and the seven figures fill 1 to 7, which leaves 8 and 9. These two
  // may be missing without failing the row.
  period.first_use = row.integer(8);
  period.last_use = row.integer(9);
  return {};
}

/// The columns' sums, each behind a comma. SUM() would fail where one doesn't fit; this gives the largest
/// number.
std::string sums(std::initializer_list<std::string_view> columns) {
  std::string text;
  // The leading comma lets the text stand directly behind another column, as in "app{}". TOTAL
  // gives 0 rather than NULL when there is nothing to add, so required() accepts it.
  for (const std::string_view column : columns) text += fmt::format(", CAST(TOTAL({}) AS INTEGER)", column);
  return text;
}

AppKind kind_of(std::string_view stored) {
  for (const auto& [kind, name] : names(AppKind{})) {
    if (name == stored) return kind;
  }
  // A word that names() doesn't list counts as a program, so one unknown kind doesn't fail the
  // whole list.
  return AppKind::Program;
}

}  // namespace

Result<std::map<std::string, AppInfo>> Database::usage_apps() {
  std::map<std::string, AppInfo> apps;
  TRY(read()->query("SELECT app, kind, name, path, service, last_front FROM usage_apps",
                    [&](const Row& row) -> Result<> {
                      auto [app, kind, name] = TRY(required(row.texts<3>()));
                      apps[app] = {kind_of(kind), name, row.text(3), row.text(4), row.integer(5)};
                      return {};
                    }));
  return apps;
}

// Both ends are included. Days are compared as texts, which works because "2025-03-01" puts the
// year first and pads with zeros.
Result<std::vector<PeriodRow>> Database::usage_days(std::string_view from, std::string_view to) {
  std::vector<PeriodRow> days;
  TRY(read()->query(
      fmt::format("SELECT day, {} FROM usage_day WHERE day >= ?1 AND day <= ?2 ORDER BY day", kPeriodColumns),
      [&](const Row& row) -> Result<> {
        PeriodRow& period = days.emplace_back();
        period.day = TRY(required(row.text(0)));
        return read_period(row, period);
      },
      from, to));
  return days;
}

// Unlike in usage_days, the end is left out: from 3600 to 7200 takes in the hour 3600 but not
// 7200, so adjoining ranges share no hour.
Result<std::vector<PeriodRow>> Database::usage_hours(int64_t from, int64_t to) {
  std::vector<PeriodRow> hours;
  TRY(read()->query(
      fmt::format("SELECT hour, {} FROM usage_hour WHERE hour >= ?1 AND hour < ?2 ORDER BY hour",
                  kPeriodColumns),
      [&](const Row& row) -> Result<> {
        PeriodRow& period = hours.emplace_back();
        period.hour = TRY(required(row.integer(0)));
        return read_period(row, period);
      },
      from, to));
  return hours;
}

Result<std::vector<AppRow>> Database::usage_app_days(std::string_view from, std::string_view to) {
  std::vector<AppRow> apps;
  TRY(read()->query(
      fmt::format(
          "SELECT app{}, MAX(mem_peak){} FROM usage_app_day WHERE day >= ?1 AND day <= ?2 GROUP BY app",
          sums({"front_ms", "in_use_ms", "cpu_ms", "cpu_bg_ms", "mem_sum", "mem_samples"}),
          sums({"read_bytes", "written_bytes", "net_down", "net_up"})),
      [&](const Row& row) -> Result<> {
        AppRow app{.app = TRY(required(row.text(0)))};
        TRY(read_figures(row, app, kAppFigures));
        apps.push_back(std::move(app));
        return {};
      },
      from, to));
  return apps;
}

Result<bool> Database::usage_has_data() {
  bool has_data = false;
  // EXISTS stops at the first row it finds. Hours alone don't count as data here.
  TRY(read()->query("SELECT EXISTS (SELECT 1 FROM usage_day) OR EXISTS (SELECT 1 FROM usage_app_day)",
                    [&](const Row& row) { has_data = row.integer(0) == 1; }));
  return has_data;
}

Result<std::optional<int64_t>> Database::usage_since() {
  const std::string stored = TRY(get_setting(kSince)).value_or("");
  const char* end = stored.data() + stored.size();
  int64_t since = 0;
  // from_chars takes a minus but no plus, so a leading plus is skipped: "+5" gives 5. With "12x"
  // it stops before the end, and the check below turns that into nothing.
  const auto [read_to, failure] = std::from_chars(stored.data() + stored.starts_with('+'), end, since);
  return failure == std::errc() && read_to == end ? std::optional(since) : std::nullopt;
}

Result<> Database::usage_set_since(std::optional<int64_t> since) {
  // Nothing removes the setting instead of storing a value for it.
  if (since) return set_setting(kSince, std::to_string(*since));
  TRY(TRY(conn())->change("DELETE FROM settings WHERE key = ?1", kSince));
  return {};
}

Result<std::optional<std::string>> Database::usage_internet_from(std::string_view from) {
  std::optional<std::string> first;
  TRY(read()->query(
      "SELECT MIN(day) FROM usage_app_day WHERE day >= ?1 AND (net_down > 0 OR net_up > 0)",
      [&](const Row& row) { first = row.text(0); }, from));
  return first;
}

Result<> Database::usage_delete_all() {
  const auto writer = TRY(conn());
  // One transaction for the tables and their settings, so that no start date is left behind for
  // figures that are gone.
  return writer->in_transaction([&] {
    return writer->run(
        "DELETE FROM usage_hour; DELETE FROM usage_day; DELETE FROM usage_app_day; DELETE FROM usage_apps;"
        "DELETE FROM settings WHERE key IN ('usage_since', 'usage_last_seen', 'usage_net_final');");
  });
}

}  // namespace db

/*
 * Writes times as UTC text and reads them back from two formats. Both parsers run a Reader over
 * the text from left to right; a failed step only clears `ok`, later steps still run, and the
 * result is refused at the end, as it is when text is left over. RFC 3339 text first becomes a
 * Moment, whole seconds and a fraction apart, from which the two public functions take what their
 * types can hold.
 */
#include "base/times.h"

#include <algorithm>
#include <array>
#include <fmt/format.h>

#include "base/text.h"

namespace times {

namespace {

using namespace std::chrono;

constexpr std::array<std::string_view, 12> kMonths = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                                      "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};

std::string date_and_time(Time time) {
  // floor, not a plain cast, keeps the time of day from being negative before 1970: one second
  // before it is 1969-12-31T23:59:59.
  const auto day = floor<days>(time);
  const year_month_day date(day);
  const hh_mm_ss clock(floor<seconds>(time - day));
  return fmt::format("{:04}-{:02}-{:02}T{:02}:{:02}:{:02}", static_cast<int>(date.year()),
                     static_cast<unsigned>(date.month()), static_cast<unsigned>(date.day()),
                     clock.hours().count(), clock.minutes().count(), clock.seconds().count());
}

/// Reads a text from its front; every step fails by leaving `ok` false.
struct Reader {
  std::string_view rest;
  bool ok = true;

  // Needs exactly `count` digits. On failure it consumes nothing and returns 0, a value that
  // counts for nothing because `ok` is false.
  int digits(std::size_t count) {
    int value = 0;
    for (std::size_t i = 0; i < count; ++i) {
      if (i >= rest.size() || !text::is_ascii_digit(rest[i])) {
        ok = false;
        return 0;
      }
      value = value * 10 + (rest[i] - '0');
    }
    rest.remove_prefix(count);
    return value;
  }

  char one_of(std::string_view choices) {
    if (rest.empty() || choices.find(rest.front()) == std::string_view::npos) {
      ok = false;
      return 0;
    }
    const char found = rest.front();
    rest.remove_prefix(1);
    return found;
  }

  nanoseconds fraction() {
    if (rest.empty() || rest.front() != '.') return 0ns;
    rest.remove_prefix(1);
    int64_t value = 0;
    int read = 0;
    for (; !rest.empty() && text::is_ascii_digit(rest.front()); rest.remove_prefix(1), ++read) {
      // Digits after the ninth are consumed but dropped, so the value is cut, not rounded, and
      // can't overflow.
      if (read < 9) value = value * 10 + (rest.front() - '0');
    }
    if (read == 0) ok = false;
    // Scales to nanoseconds: ".5" reads one digit, and eight more factors of ten make 500,000,000.
    for (; read < 9; ++read) value *= 10;
    return nanoseconds(value);
  }

  seconds time_of_day() {
    const int hour = digits(2);
    one_of(":");
    const int minute = digits(2);
    one_of(":");
    const int second = digits(2);
    // Second 60 is let through for leap seconds; the sum then lands on the start of the next
    // minute.
    if (hour > 23 || minute > 59 || second > 60) ok = false;
    return hours(hour) + minutes(minute) + seconds(second);
  }

  // How far local time is ahead of UTC, so callers subtract it. RFC 3339 writes "+02:00" with a
  // colon, mail dates "+0200" without.
  minutes offset(bool has_colon) {
    const char sign = one_of("Zz+-");
    if (!ok || sign == 'Z' || sign == 'z') return 0min;
    const int hour = digits(2);
    if (has_colon) one_of(":");
    const int minute = digits(2);
    if (hour > 23 || minute > 59) ok = false;
    const minutes size = hours(hour) + minutes(minute);
    return sign == '-' ? -size : size;
  }
};

// Kept in two parts because years 0 to 9999 don't fit into 64 bits of nanoseconds.
struct Moment {
  sys_seconds second;
  nanoseconds fraction;
};

std::optional<Moment> read_rfc3339(std::string_view text) {
  Reader reader{text};
  const int year = reader.digits(4);
  reader.one_of("-");
  const int month = reader.digits(2);
  reader.one_of("-");
  const int day = reader.digits(2);
  reader.one_of("Tt ");
  const seconds time = reader.time_of_day();
  const nanoseconds fraction = reader.fraction();
  const minutes offset = reader.offset(true);
  const year_month_day date{std::chrono::year(year), std::chrono::month(month), std::chrono::day(day)};
  // date.ok() refuses days that the calendar lacks, such as 30 February.
  if (!reader.ok || !reader.rest.empty() || !date.ok()) return std::nullopt;
  // 10:00 at +02:00 is 08:00 UTC; the date may change with it.
  return Moment{sys_days(date) + time - offset, fraction};
}

}  // namespace

Time now() { return time_point_cast<nanoseconds>(system_clock::now()); }

int64_t unix_seconds(Time time) { return floor<seconds>(time).time_since_epoch().count(); }

std::string rfc3339(Time time) {
  // From 0 to 999,999,999 also before 1970, since floor rounds down.
  const auto fraction = (time - floor<seconds>(time)).count();
  std::string digits;
  // Takes the shortest of the forms that loses nothing: 500,000,000 gives ".500", 123,456,000
  // gives ".123456".
  if (fraction % 1'000'000 == 0) digits = fraction == 0 ? "" : fmt::format(".{:03}", fraction / 1'000'000);
  else if (fraction % 1'000 == 0) digits = fmt::format(".{:06}", fraction / 1'000);
  else digits = fmt::format(".{:09}", fraction);
  return date_and_time(time) + digits + "+00:00";
}

std::string rfc3339_seconds(Time time) { return date_and_time(time) + "Z"; }

std::optional<Time> parse_rfc3339(std::string_view text) {
  const std::optional<Moment> moment = read_rfc3339(text);
  // Nanoseconds in 64 bits reach from 1678 to 2262.
  constexpr sys_seconds kFirst = sys_days(year(1678) / 1 / 1), kLast = sys_days(year(2262) / 1 / 1);
  // Must come before the next line, where the conversion to nanoseconds would overflow for years
  // outside this range.
  if (!moment || moment->second < kFirst || moment->second >= kLast) return std::nullopt;
  return Time(moment->second) + moment->fraction;
}

std::optional<sys_seconds> parse_rfc3339_seconds(std::string_view text) {
  const std::optional<Moment> moment = read_rfc3339(text);
  // The fraction is dropped, which rounds down.
  return moment ? std::optional(moment->second) : std::nullopt;
}

std::optional<sys_seconds> parse_http_date(std::string_view text) {
  Reader reader{text::trim(text)};
  if (const std::size_t comma = reader.rest.find(','); comma != std::string_view::npos) {
    reader.rest = text::trim(reader.rest.substr(comma + 1));  // what weekday it is follows from the date
  }
  // A day may have one digit: in "6 Nov 1994" the first space is at 1.
  const std::size_t day_digits = reader.rest.find(' ') == 1 ? 1 : 2;
  const int day = reader.digits(day_digits);
  reader.one_of(" ");
  // May be shorter than three characters at the end of the text; then no month matches.
  const std::string_view name = reader.rest.substr(0, 3);
  const auto found = std::find_if(kMonths.begin(), kMonths.end(), [&](std::string_view known) {
    return text::same_ignoring_case(known, name);
  });
  if (!reader.ok || found == kMonths.end()) return std::nullopt;
  reader.rest.remove_prefix(name.size());
  // Places count from 0, months from 1: "Nov" is at 10 and becomes 11.
  const auto month = static_cast<unsigned>(found - kMonths.begin() + 1);
  reader.one_of(" ");
  const int year = reader.digits(4);
  reader.one_of(" ");
  const seconds time = reader.time_of_day();
  reader.one_of(" ");
  // Only these names are known; anything else must be a numeric offset or "Z".
  const bool is_utc = reader.rest == "GMT" || reader.rest == "UTC" || reader.rest == "UT";
  if (is_utc) reader.rest = {};
  const minutes offset = is_utc ? 0min : reader.offset(false);
  const year_month_day date{std::chrono::year(year), std::chrono::month(month),
                            std::chrono::day(static_cast<unsigned>(day))};
  if (!reader.ok || !reader.rest.empty() || !date.ok()) return std::nullopt;
  return sys_days(date) + time - offset;
}

// The month must be from 1 to 12; for others, 0 included, at() throws std::out_of_range.
std::string_view month_name(month month) { return kMonths.at(static_cast<unsigned>(month) - 1); }

}  // namespace times

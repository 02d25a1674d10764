#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <string_view>

/// The one place that writes and reads times. Lists sort these texts byte by byte, so there is one form.
namespace times {

using Time = std::chrono::time_point<std::chrono::system_clock, std::chrono::nanoseconds>;

Time now();
/// Whole seconds since 1970, rounded down.
int64_t unix_seconds(Time time);

/// "2025-03-01T10:15:30.123456+00:00": UTC, never "Z", a fraction of 0, 3, 6 or 9 digits as the value needs.
std::string rfc3339(Time time);
/// "2025-03-01T10:15:30Z": whole seconds, for the few records that want this form.
std::string rfc3339_seconds(Time time);
/// Reads any RFC 3339 time, whatever its offset; nothing for any other text.
std::optional<Time> parse_rfc3339(std::string_view text);

/// The same in whole seconds, for what may lie beyond the years 1678 to 2261 that a Time holds, such as the
/// end of a certificate.
std::optional<std::chrono::sys_seconds> parse_rfc3339_seconds(std::string_view text);
/// Reads the time in a header of HTTP or of a mail: "Sun, 06 Nov 1994 08:49:37 GMT".
std::optional<std::chrono::sys_seconds> parse_http_date(std::string_view text);
/// "Jan" to "Dec", whatever the locale.
std::string_view month_name(std::chrono::month month);

}  // namespace times

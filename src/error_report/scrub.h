#pragma once

#include <string>
#include <string_view>

namespace error_report {

/// What the cloud service puts at the head of every device token it issues.
inline constexpr std::string_view kDeviceTokenPrefix = "qvdt_";

/// Takes out of a text what must not leave the computer: tokens and passwords, e-mail addresses, the queries
/// of web addresses, and the personal part of file paths. Takes time in proportion to the text, whatever is
/// in it.
std::string scrub(std::string_view text);

}  // namespace error_report

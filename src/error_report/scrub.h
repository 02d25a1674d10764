#pragma once

#include <string>
#include <string_view>

namespace error_report {

/// Takes out of a text what must not leave the computer: tokens and passwords, e-mail addresses, the queries
/// of web addresses, and the personal part of file paths. Takes time in proportion to the text, whatever is
/// in it.
std::string scrub(std::string_view text);

}  // namespace error_report

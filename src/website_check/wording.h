#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// Pieces of the check's sentences.
namespace website_check {

/// A name from a certificate within a sentence: “Example Trust”
std::string quoted(std::string_view name);
/// "example.org and 3 more"
std::string few(const std::vector<std::string>& names);
/// "made by Example Trust, until 07-Jan-2025". The maker is given as it is to be shown.
std::string made_by(std::string_view maker, std::optional<std::chrono::sys_seconds> until);
/// "3 hours ahead"
std::string how_wrong(std::chrono::seconds clock_offset);

}  // namespace website_check

#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// Pieces of the check's sentences.
namespace website_check {

/// A name from a certificate within a sentence: “Example Trust”. Whoever made the certificate chose the name,
/// so it can't end the quotation itself.
std::string quoted(std::string_view name);
/// "“example.org” and 3 more"
std::string few(const std::vector<std::string>& names);
/// "made by “Example Trust” (“Example R1”), until 07-Jan-2025". The second name is left out when it says
/// nothing more.
std::string made_by(std::string_view maker, std::string_view second_name,
                    std::optional<std::chrono::sys_seconds> until);
/// "3 hours ahead"
std::string how_wrong(std::chrono::seconds clock_offset);

}  // namespace website_check

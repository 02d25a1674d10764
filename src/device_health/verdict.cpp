/*
 * Makes names and summaries fit to show, by joining or cutting them.
 */
#include "device_health/verdict.h"

#include <fmt/format.h>

#include "base/text.h"

namespace device_health {

std::string listed(const std::vector<std::string>& names) {
  // The line below needs a last name and at least one before it.
  if (names.size() < 2) return names.empty() ? "" : names.front();
  return fmt::format("{} and {}", fmt::join(names.begin(), names.end() - 1, ", "), names.back());
}

std::string cut_summary(std::string_view summary) { return cut_name(summary, 300); }

// Trims first, so that blanks at the start don't use up the length.
std::string cut_name(std::string_view name, std::size_t longest) {
  return std::string(text::first_characters(text::trim(name), longest));
}

}  // namespace device_health

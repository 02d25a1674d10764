/*
 * Puts an advisory into one line, and reads a stored check back so that one that can't be parsed
 * becomes nothing rather than an error.
 */
#include "software/software_check.h"

#include <fmt/ranges.h>

namespace software {

std::string AppAdvisory::reason() const {
  std::vector<std::string> parts = cves;
  if (exploited) parts.push_back("being exploited");
  return parts.empty() ? title : fmt::format("{}", fmt::join(parts, ", "));
}

std::optional<SoftwareCheck> read(db::Database& store, std::string_view setting) {
  return record::read<SoftwareCheck>(store.setting_or(setting, "")).optional();
}

}  // namespace software

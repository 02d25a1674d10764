#pragma once

#include <filesystem>
#include <vector>

#include "base/record.h"

/// A browser that was told to look names up by itself goes past web protection.
namespace web_protection::browsers {

struct GoesPast {
  std::string browser;
  /// Where a person switches that off: to be typed into the browser's address bar.
  std::string settings;

  static constexpr auto fields = record::fields(record::field("browser", &GoesPast::browser),
                                                record::field("settings", &GoesPast::settings));
};

/// Reads the browsers' own settings below the account's two folders for applications. What can't be read does
/// not count.
std::vector<GoesPast> going_past(const std::filesystem::path& local, const std::filesystem::path& roaming);

/// Whether a profile's "prefs.js" says so.
bool firefox_goes_past(const std::string& preferences);

}  // namespace web_protection::browsers

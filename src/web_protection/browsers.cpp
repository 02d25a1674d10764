/*
 * Finds the browsers whose own settings make them look names up past web protection. going_past()
 * goes through the table of browsers that keep a JSON state file, then through the Firefox
 * profiles, and returns a name and a settings address for each browser found. Files are only read
 * here, and one that can't be read or understood counts as not going past.
 */
#include "web_protection/browsers.h"

#include <sstream>

#include "base/files.h"
#include "base/folder_entries.h"
#include "base/text.h"

namespace web_protection::browsers {

namespace {

constexpr uint64_t kLargestSettings = 64 * 1024 * 1024;

struct Browser {
  const char* name;
  bool is_roaming;
  const char* folder;
  const char* settings;
};
constexpr Browser kBrowsers[] = {
    {"Google Chrome", false, R"(Google\Chrome\User Data)", "chrome://settings/security"},
    {"Microsoft Edge", false, R"(Microsoft\Edge\User Data)", "edge://settings/privacy"},
    {"Brave", false, R"(BraveSoftware\Brave-Browser\User Data)", "brave://settings/security"},
    {"Opera", true, R"(Opera Software\Opera Stable)", "opera://settings/system"},
};

bool goes_past(const std::filesystem::path& state_file) {
  // A file that can't be read becomes empty text, and text that doesn't parse becomes an empty
  // value, so both end in false below.
  const Json state = json::parse(files::read(state_file, kLargestSettings).value_or("")).value_or({});
  const Json* lookup = state.find("dns_over_https");
  const Json* mode = lookup != nullptr ? lookup->find("mode") : nullptr;
  return mode != nullptr && *mode == Json("secure");
}

bool any_firefox_goes_past(const std::filesystem::path& profiles) {
  for (const auto& profile : FolderEntries(profiles)) {
    const Result<std::string> preferences = files::read(profile.path() / "prefs.js", kLargestSettings);
    if (preferences.ok() && text::is_valid_utf8(*preferences) && firefox_goes_past(*preferences)) return true;
  }
  return false;
}

}  // namespace

std::vector<GoesPast> going_past(const std::filesystem::path& local, const std::filesystem::path& roaming) {
  std::vector<GoesPast> found;
  for (const Browser& browser : kBrowsers) {
    const std::filesystem::path& folder = browser.is_roaming ? roaming : local;
    if (goes_past(folder / browser.folder / "Local State")) found.push_back({browser.name, browser.settings});
  }
  // One entry stands for Firefox, however many of its profiles match.
  if (any_firefox_goes_past(roaming / R"(Mozilla\Firefox\Profiles)")) {
    found.push_back({"Firefox", "about:preferences#privacy"});
  }
  return found;
}

bool firefox_goes_past(const std::string& preferences) {
  constexpr std::string_view kPreference = R"(user_pref("network.trr.mode",)";
  std::istringstream lines(preferences);
  for (std::string line; std::getline(lines, line);) {
    std::string_view rest = text::trim(line);
    if (!rest.starts_with(kPreference)) continue;
    rest = text::trim(rest.substr(kPreference.size()));
    // For user_pref("network.trr.mode", 2); the rest is now "2);", which counts. The bracket keeps
    // 25 from passing as 2.
    if (rest.starts_with("2)") || rest.starts_with("3)")) return true;
  }
  return false;
}

}  // namespace web_protection::browsers

/*
 * Lists the programs that start at login, one for each entry the platform gives, and finds one by
 * its id. Nothing is kept between calls: each function reads the entries anew.
 */
#include "performance/startup_items.h"

#include <algorithm>

#include "base/text.h"
#include "platform/start_at_login.h"

namespace performance {

std::vector<StartupItem> startup_items(std::string_view identifier) {
  std::vector<StartupItem> items;
  for (const std::filesystem::path& entry : platform::login_entries()) {
    // The name lacks the extension, but `own` compares the whole file name: "agent.desktop" is
    // named "agent" and is own only if the identifier is "agent.desktop".
    const std::string name = entry.stem();
    items.push_back(
        {.name = name, .display_name = name, .path = entry, .own = entry.filename() == identifier});
  }
  return items;
}

std::optional<std::string> startup_item_path(std::string_view identifier, std::string_view id) {
  for (StartupItem& item : startup_items(identifier)) {
    // The page knows the name as valid text alone.
    if (item.scope + ":" + text::valid_utf8(item.name) == id) return std::move(item.path);
  }
  return std::nullopt;
}

Result<std::vector<StartupItem>> set_startup_enabled(std::string_view identifier, std::string_view scope,
                                                     std::string_view name) {
  const auto is_own = [&](const StartupItem& item) {
    return item.own && item.scope == scope && item.name == name;
  };
  // Both ways fail; this only chooses the sentence, so that the person's own setting is named
  // where there is one.
  if (std::ranges::any_of(startup_items(identifier), is_own)) {
    return error::config("Quelvane's own start is set in Settings, under Start on Boot.");
  }
  return error::config("Startup programs can be changed on Windows only.");
}

}  // namespace performance

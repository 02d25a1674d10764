#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"

namespace performance {

/// A program that starts by itself when this person logs in. `scope` and `name` together tell it from others.
struct StartupItem {
  std::string name;
  std::string display_name;
  /// What starts.
  std::string path;
  std::string arguments;
  bool enabled = true;
  std::string publisher;
  /// "user", or "computer" for what starts for everyone.
  std::string scope = "user";
  /// This very program.
  bool own = false;

  static constexpr auto fields = record::fields(
      record::field("name", &StartupItem::name), record::field("display_name", &StartupItem::display_name),
      record::field("path", &StartupItem::path), record::field("arguments", &StartupItem::arguments),
      record::field("enabled", &StartupItem::enabled), record::field("publisher", &StartupItem::publisher),
      record::field("scope", &StartupItem::scope), record::field("own", &StartupItem::own));
};

/// In no order; what can't be read is left out. `identifier` is this program's.
std::vector<StartupItem> startup_items(std::string_view identifier);

/// Where the item lies that a page calls "user:backup-agent"; nothing when there is none.
std::optional<std::string> startup_item_path(std::string_view identifier, std::string_view id);

/// Never changes one here: fails with a sentence for the person.
Result<std::vector<StartupItem>> set_startup_enabled(std::string_view identifier, std::string_view scope,
                                                     std::string_view name);

}  // namespace performance

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "db/database.h"

namespace console {

/// A site that web protection stopped. Only the protection service stops any, and tells the console itself:
/// here wait only those that the store brings along.
struct WebBlock {
  std::string ref;
  std::string host;
  std::optional<std::string> category;
  /// For which the site passes itself off.
  std::optional<std::string> brand;
  std::string reason;
  std::string action;
  std::string at;

  static constexpr auto fields =
      record::fields(record::field("ref", &WebBlock::ref), record::field("host", &WebBlock::host),
                     record::field("category", &WebBlock::category), record::field("brand", &WebBlock::brand),
                     record::field("reason", &WebBlock::reason), record::field("action", &WebBlock::action),
                     record::field("at", &WebBlock::at));
};

/// Those that the console hasn't heard of. None when the store can't tell.
std::vector<WebBlock> web_blocks(db::Database& store);
Result<> forget_sent_web_blocks(db::SettingsInHand& settings, const std::vector<WebBlock>& sent);

}  // namespace console

#include "console/web_blocks.h"

#include <algorithm>

#include "fleet/settings.h"

namespace console {

using fleet::settings::kWebBlocks;

std::vector<WebBlock> web_blocks(db::Database& store) {
  return store.get_list<WebBlock>(kWebBlocks).value_or({});
}

Result<> forget_sent_web_blocks(db::SettingsInHand& settings, const std::vector<WebBlock>& sent) {
  if (sent.empty()) return {};
  return settings.change_list<WebBlock>(kWebBlocks, [&](std::vector<WebBlock>& waiting) {
    std::erase_if(waiting, [&](const WebBlock& block) {
      return std::ranges::find(sent, block.ref, &WebBlock::ref) != sent.end();
    });
  });
}

}  // namespace console

/*
 * Reads the waiting web blocks from one settings list, and hands those already sent to
 * fleet::forget_sent(), to be matched by ref.
 */
#include "console/web_blocks.h"

#include "fleet/forget_sent.h"
#include "fleet/settings.h"

namespace console {

using fleet::settings::kWebBlocks;

std::vector<WebBlock> web_blocks(db::Database& store) {
  return store.get_list<WebBlock>(kWebBlocks).value_or({});
}

Result<> forget_sent_web_blocks(db::SettingsInHand& settings, const std::vector<WebBlock>& sent) {
  return fleet::forget_sent(settings, kWebBlocks, sent, &WebBlock::ref);
}

}  // namespace console

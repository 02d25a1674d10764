/*
 * Tracks reading and saving with separate flags, so that a text whose write failed is remembered
 * at once and still written by the next call.
 */
#include "db/remembered.h"

namespace db {

Result<std::optional<std::string>> Remembered::recall() {
  if (!is_read_) text_ = TRY(store_->get_setting(key_));
  is_read_ = true;
  return text_;
}

void Remembered::remember(std::string text) {
  if (is_stored_ && text_ == text) return;
  text_ = std::move(text);
  is_read_ = true;
  is_stored_ = store_->set_setting(key_, *text_).ok();
}

}  // namespace db

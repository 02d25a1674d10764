#pragma once

#include <memory>
#include <optional>

#include "db/database.h"
#include "platform/file_events.h"
#include "protection/monitors/moment.h"

namespace monitors {

/// Until when real-time protection has scanned every change, kept in the store: what waits when the program
/// ends, however it does, is found by the next start. For one thread at a time.
class ScannedUntil {
 public:
  explicit ScannedUntil(std::shared_ptr<db::Database> store) : store_(std::move(store)) {}

  /// To be called once by each start: since when to look for changes. Nothing for the first start, and after
  /// several in a row that broke off before they got through them: a file that ends the program must not end
  /// it for ever.
  std::optional<platform::ToldUntil> begin();
  /// Writes at most once a minute.
  void reached(const platform::ToldUntil& until);
  /// To be called at an orderly end, without a moment while files wait.
  void ended(const std::optional<platform::ToldUntil>& until);

 private:
  const std::shared_ptr<db::Database> store_;
  /// What the store holds.
  platform::ToldUntil written_;
  std::optional<Moment> written_at_;
};

}  // namespace monitors

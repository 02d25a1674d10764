#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>

#include "db/database.h"
#include "platform/file_events.h"
#include "protection/monitors/moment.h"

namespace monitors {

/// Until when real-time protection has scanned every change in a folder, kept in the store: what waits when
/// the program ends, however it does, is found by the next start. For one thread at a time.
class ScannedUntil {
 public:
  /// Each reach has a note of its own.
  ScannedUntil(std::shared_ptr<db::Database> store, const std::filesystem::path& folder,
               platform::Reach reach = platform::Reach::Here);

  /// Since when to look for changes. Nothing for the first start, and after several in a row that broke off
  /// before they got through them: a file that ends the program must not end it for ever.
  const std::optional<platform::ToldUntil>& since() const { return since_; }
  /// To be called once by each start, before the first file is scanned.
  void begin();
  /// Writes at most once a minute.
  void reached(const platform::ToldUntil& until);
  /// To be called at an orderly end, without a moment while files wait.
  void ended(const std::optional<platform::ToldUntil>& until);

 private:
  void write(const platform::ToldUntil& until, int starts = 0);

  std::shared_ptr<db::Database> store_;
  std::string setting_;
  std::optional<platform::ToldUntil> since_;
  /// How many starts have begun with what the store holds, and broke off.
  int starts_ = 0;
  platform::ToldUntil written_;
  std::optional<Moment> written_at_;
};

}  // namespace monitors

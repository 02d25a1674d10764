#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>

#include "base/locked.h"
#include "base/record.h"
#include "base/turns.h"
#include "db/database.h"
#include "platform/file_events.h"
#include "protection/monitors/moment.h"

namespace monitors {

/// Until when real-time protection has scanned every change in a folder, kept in the store: what waits when
/// the program ends, however it does, is found by the next start. A file that ends the program must not end
/// it for ever: once a start broke off before it got through what waited, each file is noted while it is
/// scanned, and one that was in hand as three of them broke off is passed over. For one thread, but for
/// scan_noted().
class ScannedUntil {
 public:
  /// Each reach has a note of its own. Files that were in hand when a start broke off take `turns`.
  ScannedUntil(std::shared_ptr<db::Database> store, const std::filesystem::path& folder,
               platform::Reach reach = platform::Reach::Here,
               std::shared_ptr<Turns> turns = std::make_shared<Turns>());

  /// Since when to look for changes. Nothing for the first start.
  const std::optional<platform::ToldUntil>& since() const { return since_; }
  /// To be called once by each start, before the first file is scanned.
  void begin();
  /// Every scan of a file goes through here. Doesn't call `scan` for one that is passed over, or when `stop`
  /// is requested first: only the program's end may do that.
  void scan_noted(const std::string& file, const std::stop_token& stop, const std::function<void()>& scan);
  /// Writes at most once a minute.
  void reached(const platform::ToldUntil& until);
  /// To be called at an orderly end, without a moment while files wait.
  void ended(const std::optional<platform::ToldUntil>& until);

 private:
  struct Note {
    std::string moment;
    std::map<std::string, uint64_t> folders = {};
    /// How many starts have begun with it, and none got through what waited.
    int starts = 0;
    /// How many of them broke off while a file was scanned.
    std::map<std::string, int> in_hand = {};
    static constexpr auto fields =
        record::fields(record::field("moment", &Note::moment), record::field("folders", &Note::folders),
                       record::field("starts", &Note::starts), record::left_out("in_hand", &Note::in_hand));
  };
  static Note note_of(const platform::ToldUntil& until);
  void write(const std::function<void(Note&)>& change);
  /// In how many starts. Nothing while no file needs to be noted.
  std::optional<int> broken_off_with(const std::string& file);

  const std::shared_ptr<db::Database> store_;
  const std::shared_ptr<Turns> turns_;
  std::string setting_;
  std::optional<platform::ToldUntil> since_;
  std::optional<Moment> written_at_;
  Locked<Note> note_;
};

}  // namespace monitors

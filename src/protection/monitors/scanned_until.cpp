#include "protection/monitors/scanned_until.h"

#include "base/record.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;

constexpr std::string_view kSetting = "realtime_scanned_until";
constexpr int kMostStarts = 3;

struct Note {
  std::string moment;
  std::map<std::string, uint64_t> folders;
  /// How many starts have begun with it.
  int starts = 0;
  static constexpr auto fields =
      record::fields(record::field("moment", &Note::moment), record::field("folders", &Note::folders),
                     record::field("starts", &Note::starts));
};

/// After a failure an earlier note stays, which costs the next start some time and nothing else.
void write(db::Database& store, const Note& note) {
  store.set_setting(kSetting, record::write(note)).ignore();
}

}  // namespace

std::optional<platform::ToldUntil> ScannedUntil::begin() {
  Note note = record::read<Note>(store_->setting_or(kSetting, "")).value_or({});
  const auto moment = times::parse_rfc3339(note.moment);
  if (moment && note.starts < kMostStarts) {
    ++note.starts;
    write(*store_, note);
    return platform::ToldUntil{*moment, note.folders};
  }
  // A kill before the first files are scanned must not lose them.
  write(*store_, {times::rfc3339(times::now()), {}});
  return std::nullopt;
}

void ScannedUntil::reached(const platform::ToldUntil& until, bool last) {
  const Moment now = Moment::clock::now();
  if (written_at_ && !last && now - *written_at_ < 1min) return;
  written_at_ = now;
  write(*store_, {times::rfc3339(until.moment), until.folders});
}

}  // namespace monitors

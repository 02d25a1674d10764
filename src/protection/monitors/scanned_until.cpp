#include "protection/monitors/scanned_until.h"

#include "base/record.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;

constexpr std::string_view kSetting = "realtime_scanned_until";
constexpr int kMostStarts = 3;

/// What a clock that ran ahead has left tells nothing. Without folders that are known, all they hold is news.
const platform::ToldUntil kNever = {};

struct Note {
  std::string moment;
  std::map<std::string, uint64_t> folders;
  /// How many starts have begun with it and broke off.
  int starts = 0;
  static constexpr auto fields =
      record::fields(record::field("moment", &Note::moment), record::field("folders", &Note::folders),
                     record::field("starts", &Note::starts));
};

/// After a failure an earlier note stays, which costs the next start some time and nothing else.
void write(db::Database& store, const platform::ToldUntil& until, int starts) {
  const Note note{times::rfc3339(until.moment), until.folders, starts};
  store.set_setting(kSetting, record::write(note)).ignore();
}

}  // namespace

std::optional<platform::ToldUntil> ScannedUntil::begin() {
  const Note note = record::read<Note>(store_->setting_or(kSetting, "")).value_or({});
  const auto moment = times::parse_rfc3339(note.moment);
  const bool is_first = !moment || note.starts >= kMostStarts;
  if (is_first) written_ = {times::now(), {}};
  else if (*moment > times::now()) written_ = kNever;
  else written_ = {*moment, note.folders};
  write(*store_, written_, is_first ? 0 : note.starts + 1);
  return is_first ? std::nullopt : std::optional(written_);
}

void ScannedUntil::reached(const platform::ToldUntil& until) {
  const Moment now = Moment::clock::now();
  if (written_at_ && now - *written_at_ < 1min) return;
  written_at_ = now;
  written_ = until;
  write(*store_, written_, 0);
}

void ScannedUntil::ended(const std::optional<platform::ToldUntil>& until) {
  write(*store_, until.value_or(written_), 0);
}

}  // namespace monitors

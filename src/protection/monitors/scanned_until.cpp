#include "protection/monitors/scanned_until.h"

#include "base/record.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;

constexpr std::string_view kSetting = "realtime_scanned_until";
constexpr int kMostStarts = 2;

struct Note {
  std::string until;
  /// How many starts have begun with it.
  int starts = 0;
  static constexpr auto fields =
      record::fields(record::field("until", &Note::until), record::field("starts", &Note::starts));
};

}  // namespace

std::optional<times::Time> ScannedUntil::begin() {
  const auto note = record::read<Note>(store_->setting_or(kSetting, "")).optional();
  const auto until = note ? times::parse_rfc3339(note->until) : std::nullopt;
  if (until && note->starts < kMostStarts) {
    write(*until, note->starts + 1);
    return until;
  }
  write(times::now(), 0);
  return std::nullopt;
}

void ScannedUntil::reached(times::Time until, bool last) {
  if (is_through_ && !last && until < written_ + 1min) return;
  is_through_ = true;
  write(until, 0);
}

/// After a failure an earlier moment stays, which costs the next start some time and nothing else.
void ScannedUntil::write(times::Time until, int starts) {
  written_ = until;
  store_->set_setting(kSetting, record::write(Note{times::rfc3339(until), starts})).ignore();
}

}  // namespace monitors

#include "protection/monitors/scanned_until.h"

#include "base/record.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;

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

}  // namespace

ScannedUntil::ScannedUntil(std::shared_ptr<db::Database> store, const std::filesystem::path& folder,
                           platform::Reach reach)
    : store_(std::move(store)) {
  const std::string of_all_folders =  // as earlier versions noted it
      reach == platform::Reach::Here ? "realtime_scanned_until" : "realtime_scanned_until_elsewhere";
  setting_ = of_all_folders + ":" + folder.native();
  const std::string stored = store_->setting_or(setting_, store_->setting_or(of_all_folders, ""));
  const Note note = record::read<Note>(stored).value_or({});
  const auto moment = times::parse_rfc3339(note.moment);
  written_ = {times::now(), {}};
  if (!moment || note.starts >= kMostStarts) return;
  written_ = *moment > times::now() ? kNever : platform::ToldUntil{*moment, note.folders};
  since_ = written_;
  starts_ = note.starts + 1;
}

void ScannedUntil::begin() { write(written_, starts_); }

/// After a failure an earlier note stays, which costs the next start some time and nothing else.
void ScannedUntil::write(const platform::ToldUntil& until, int starts) {
  written_ = until;
  const Note note{times::rfc3339(until.moment), until.folders, starts};
  store_->set_setting(setting_, record::write(note)).ignore();
}

void ScannedUntil::reached(const platform::ToldUntil& until) {
  const Moment now = Moment::clock::now();
  if (written_at_ && now - *written_at_ < 1min) return;
  written_at_ = now;
  write(until);
}

void ScannedUntil::ended(const std::optional<platform::ToldUntil>& until) { write(until.value_or(written_)); }

}  // namespace monitors

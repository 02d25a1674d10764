#include "protection/monitors/scanned_until.h"

#include "base/logging.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;

/// A kill may hit a good file, and another one the same file again.
constexpr int kMostBrokenOff = 3;

/// What a clock that ran ahead has left tells nothing. Without folders that are known, all they hold is news.
const platform::ToldUntil kNever = {};

}  // namespace

ScannedUntil::ScannedUntil(std::shared_ptr<db::Database> store, const std::filesystem::path& folder,
                           platform::Reach reach, std::shared_ptr<Turns> turns)
    : store_(std::move(store)), turns_(std::move(turns)) {
  const std::string of_all_folders =  // as earlier versions noted it
      reach == platform::Reach::Here ? "realtime_scanned_until" : "realtime_scanned_until_elsewhere";
  setting_ = of_all_folders + ":" + folder.native();
  const std::string stored = store_->setting_or(setting_, store_->setting_or(of_all_folders, ""));
  Note note = record::read<Note>(stored).value_or({});
  if (const auto moment = times::parse_rfc3339(note.moment)) {
    since_ = *moment > times::now() ? kNever : platform::ToldUntil{*moment, note.folders};
    ++note.starts;
  }
  const platform::ToldUntil begun = since_.value_or(platform::ToldUntil{times::now(), {}});
  note.moment = times::rfc3339(begun.moment);
  note.folders = begun.folders;
  *note_.lock_anyway() = std::move(note);
}

ScannedUntil::Note ScannedUntil::note_of(const platform::ToldUntil& until) {
  return {times::rfc3339(until.moment), until.folders};
}

/// After a failure an earlier note stays, which costs the next start some time and nothing else.
void ScannedUntil::write(const std::function<void(Note&)>& change) {
  const auto note = note_.lock_anyway();
  change(*note);
  store_->set_setting(setting_, record::write(*note)).ignore();
}

void ScannedUntil::begin() {
  write([](Note&) {});
}

std::optional<int> ScannedUntil::broken_off_with(const std::string& file) {
  const auto note = note_.lock_anyway();
  if (note->starts < 2) return std::nullopt;
  const auto known = note->in_hand.find(file);
  return known == note->in_hand.end() ? 0 : known->second;
}

void ScannedUntil::scan_noted(const std::string& file, const std::stop_token& stop,
                              const std::function<void()>& scan) {
  const std::optional<int> broken_off = broken_off_with(file);
  if (!broken_off) return scan();
  if (*broken_off >= kMostBrokenOff) {
    return logging::error("Real-time protection: passed over {}, which was in hand when {} starts broke off",
                          logging::Path{file}, *broken_off);
  }
  // Several are in hand at once, and one of them ended the program. Which, they show one by one.
  const auto turn = *broken_off > 0 ? turns_->take(stop) : turns_;
  if (turn == nullptr) return;
  write([&](Note& note) { note.in_hand[file] = *broken_off + 1; });
  scan();
  write([&](Note& note) { note.in_hand.erase(file); });
}

void ScannedUntil::reached(const platform::ToldUntil& until) {
  const Moment now = Moment::clock::now();
  if (written_at_ && now - *written_at_ < 1min) return;
  written_at_ = now;
  write([&](Note& note) { note = note_of(until); });
}

void ScannedUntil::ended(const std::optional<platform::ToldUntil>& until) {
  write([&](Note& note) { note = until ? note_of(*until) : Note{note.moment, note.folders}; });
}

}  // namespace monitors

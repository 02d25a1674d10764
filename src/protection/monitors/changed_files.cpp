#include "protection/monitors/changed_files.h"

#include <algorithm>

#include "base/files.h"
#include "engine/archive.h"
#include "engine/path_rules.h"
#include "platform/accounts.h"

namespace monitors {

namespace {

/// Whether browsers call a file like this while they download it. It gets its last name right after it was
/// written: whoever takes it in that moment makes the download fail, and tells of a name that nobody knows.
bool is_unfinished_download(const std::filesystem::path& file) {
  constexpr std::array kEndings = {".crdownload", ".part", ".download", ".opdownload", ".wkdownload"};
  constexpr std::array kBeginnings = {".org.chromium.Chromium.", ".com.google.Chrome."};
  const std::string name = file.filename();
  return std::ranges::any_of(kEndings, [&](const char* ending) { return name.ends_with(ending); }) ||
         std::ranges::any_of(kBeginnings, [&](const char* beginning) { return name.starts_with(beginning); });
}

}  // namespace

void ChangedFiles::hear(const std::vector<platform::FileEvent>& events) {
  for (const platform::FileEvent& event : events) {
    if (event.kind == platform::FileEventKind::FolderRenamed) {
      // First: who puts a path into a queue meanwhile looks here before.
      renames_.lock_anyway()->emplace_back(event.was, event.path);
      for (PathQueue* queue : queues()) queue->folder_renamed(event.was, event.path);
    } else if (!platform::removes_name(event.kind)) {
      hear_of(event.path);
    }
  }
  for (PathQueue* queue : queues()) queue->events_heard();
}

/// A pipe is not even opened: that would let whoever waits at its other end go on. What is gone may have
/// moved along with its folder, as the next event tells.
void ChangedFiles::hear_of(const std::filesystem::path& file) {
  const Result<files::Facts> facts = files::facts(file, files::Links::Refuse);
  const bool may_be_file =
      facts.ok() ? facts->is_regular : files::is_gone(facts.error()) || files::may_pass(facts.error());
  if (!may_be_file) return;
  PathQueue& queue = queue_of(file);
  if (!facts.ok() || platform::is_another_accounts(facts->owner)) queue.push_last(file);
  else if (is_unfinished_download(file)) queue.push_unfinished(file);
  else queue.push(file, engine::quick_scan_wants(file));
}

std::optional<platform::ToldUntil> ChangedFiles::scanned_until() {
  std::optional<platform::ToldUntil> heard = *heard_until_.lock_anyway();  // first: what comes later may wait
  if (!heard) return std::nullopt;
  for (PathQueue* queue : queues()) {
    const auto done = queue->done_until();
    if (!done) return std::nullopt;
    heard->moment = std::min(heard->moment, times::now() - (Moment::clock::now() - *done));
  }
  return heard;
}

void ChangedFiles::heard_until(const platform::ToldUntil& until) {
  *heard_until_.lock_anyway() = until;
  const auto finish_at = *finish_at_.lock_anyway();
  if (finish_at && until.moment >= *finish_at) end_watch();
}

void ChangedFiles::close() {
  for (PathQueue* queue : queues()) queue->close();
  end_watch();
}

void ChangedFiles::finish(std::shared_ptr<platform::FileWatch> watch) {
  *last_watch_.lock_anyway() = std::move(watch);
  *finish_at_.lock_anyway() = times::now();
  files_.wake();
}

bool ChangedFiles::is_finished() {
  const auto finish_at = *finish_at_.lock_anyway();
  if (!finish_at) return false;
  const auto until = scanned_until();
  return until && until->moment >= *finish_at;
}

/// The watch knows this object, so it must not stay in here.
void ChangedFiles::end_watch() {
  const std::shared_ptr<platform::FileWatch> ended = std::exchange(*last_watch_.lock_anyway(), nullptr);
}

PathQueue& ChangedFiles::queue_of(const std::string& path) {
  return engine::archive::is_zip(path) ? archives_ : files_;
}

}  // namespace monitors

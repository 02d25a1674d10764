/*
 * Runs one thread's loop over changed files. Each turn applies renames, starts a cloud question on
 * another thread if one is due, scans and settles the next path, then settles finished archive
 * scans, and notes progress and saves the cache once their deadlines have passed. settle() sets
 * those deadlines and puts what must be tried again back into the queues, while wake_up_at() turns
 * them into the limit of the next wait. The loop ends on a stop, on closed queues, or when cloud,
 * queues and archives have nothing left to wait for.
 */
#include "protection/monitors/scan_loop.h"

#include <algorithm>

#include "base/clock.h"
#include "base/logging.h"
#include "base/panic.h"
#include "engine/cache.h"
#include "platform/accounts.h"
#include "platform/answering.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;

/// Thousands of rows at once cost hardly more than one.
constexpr auto kBetweenSavedRows = 5s;
constexpr auto kBetweenNotes = 200ms;
constexpr auto kBetweenLooksAtTheEnd = 50ms;

}  // namespace

ScanLoop::ScanLoop(scans::Services services, std::shared_ptr<ChangedFiles> changed,
                   std::shared_ptr<ArchiveScans> archives, std::shared_ptr<ScannedUntil> scanned_until,
                   std::shared_ptr<RealtimeCloud> cloud, Tasks::Start start_thread)
    : services_(std::move(services)),
      changed_(std::move(changed)),
      archives_(std::move(archives)),
      scanned_until_(std::move(scanned_until)),
      start_thread_(std::move(start_thread)),
      cloud_(std::move(cloud)) {}

void ScanLoop::run(const std::stop_token& stop) {
  struct Closing {
    ChangedFiles& changed;
    ArchiveScans& archives;
    ~Closing() {
      changed.close();
      archives.take();  // nobody else comes for what they wait to hand over
    }
  } const closing{*changed_, *archives_};
  scanned_until_->begin();
  while (!stop.stop_requested() && !changed_->files().is_closed() && !is_finished()) turn(stop);
  scanned_until_->ended(scanned_until());
  services_.cache->save(*services_.store);
  checker_.save_counts();
}

// The cloud must come first: a file it knows stops being pending only after it is in the queue, so
// the later look at changed_ sees it. In the other order it could slip through between the two.
bool ScanLoop::is_finished() { return cloud_->is_settled() && changed_->is_finished() && !archives_->any(); }

void ScanLoop::turn(const std::stop_token& stop) {
  cloud_->follow_renames(*changed_);
  ask_cloud(Moment::clock::now());
  const auto path = changed_->files().next(stop, wake_up_at());
  if (path) settle(*path, scan_changed(*path, services_, *scanned_until_, stop), stop);
  // The path has left the queue but its scan may be incomplete, so scanned_until() gives no moment
  // from here on.
  if (path && stop.stop_requested()) was_cut_short_ = true;
  for (auto& [archive, result] : archives_->take()) settle(archive, std::move(result), stop);
  if (!path) note_progress(Moment::clock::now());
  save_cache(Moment::clock::now());
}

void ScanLoop::settle(const std::string& path, std::optional<engine::FileScanResult> result,
                      const std::stop_token& stop) {
  const bool is_unread = result && result->readable_later;
  // Stays true when the checker throws, so a file that causes an exception is not tried again.
  bool is_settled = true;
  try {
    is_settled = !result || checker_.settle(path, std::move(*result));
  } catch (...) {
    report_panic();  // one odd file must not end the protection from all others
  }
  // Set only when unset, so a steady stream of files cannot keep pushing the deadline back.
  if (!save_cache_at_) save_cache_at_ = Moment::clock::now() + kBetweenSavedRows;
  if (!note_progress_at_) note_progress_at_ = Moment::clock::now() + kBetweenNotes;
  if (is_settled) return retries_.settled(path);
  PathQueue& queue = changed_->queue_of(path);
  if (!platform::answers(path)) {  // silence is no try, and all else here waits for the same computer
    queue.push_last(path);
    system_clock().wait(stop, 1s);
    return;
  }
  const bool is_others = platform::may_be_another_accounts(path);
  if (const auto next_try = retries_.failed(path, Moment::clock::now(), is_others)) {
    queue.push_later(path, *next_try, is_others);
  } else if (is_unread) {
    logging::warn("Real-time protection: gave up trying to read {}", path);
  } else {
    logging::warn("Real-time protection: gave up trying to quarantine {}: it stays reported", path);
  }
}

std::optional<platform::ToldUntil> ScanLoop::scanned_until() {
  auto until = changed_->scanned_until();
  return archives_->any() || was_cut_short_ ? std::nullopt : until;
}

void ScanLoop::note_progress(Moment now) {
  if (!note_progress_at_ || now < *note_progress_at_) return;
  const auto until = scanned_until();
  if (until) scanned_until_->reached(*until);
  // Without a moment to note, tries again in 200 ms; otherwise rests until settle() sets it.
  note_progress_at_ = until ? std::nullopt : std::optional(now + kBetweenNotes);
}

void ScanLoop::ask_cloud(Moment now) {
  auto digests = cloud_->ask(changed_->files().is_urgent(), now);
  if (digests.empty()) return;
  // Shares ownership of the cloud state and does not use `this`, since nothing here waits for the
  // thread to end.
  const auto take = [cloud = cloud_](const Result<engine::CloudDetections>& answer) {
    if (!answer.ok()) logging::warn("Cloud hash lookup failed: {}", answer.error().message);
    cloud->take_answer(answer, Moment::clock::now());
  };
  const auto ask = [=, lookup = services_.cloud, digests = std::move(digests)](const std::stop_token& stop) {
    // Begins as a failure, so that an exception in the lookup still reaches take() and makes room
    // for the next question.
    engine::CloudAnswer answer(error::scan("the question broke off"));
    try {
      answer = lookup(digests, stop);
    } catch (...) {
      report_panic();  // without an answer, no folder could ask any more
    }
    if (!stop.stop_requested()) take(answer.detections);
  };
  const Result<> started = start_thread_("cloud-lookup", ask);
  // The files are already in question, so a thread that did not start is answered like a failed
  // lookup.
  if (!started.ok()) take(started.error());
}

void ScanLoop::save_cache(Moment now) {
  if (!save_cache_at_ || now < *save_cache_at_) return;
  services_.cache->save(*services_.store);
  save_cache_at_.reset();
}

std::optional<Moment> ScanLoop::wake_up_at() {
  const Moment now = Moment::clock::now();
  std::optional<Moment> earliest = cloud_->next_question(changed_->files().is_urgent(), now);
  // The cloud and the archives may finish without a new path, so the end is looked for every 50
  // ms.
  if (changed_->is_finishing()) earliest = now + kBetweenLooksAtTheEnd;
  for (const auto& at : {save_cache_at_, note_progress_at_}) {
    if (at) earliest = std::min(earliest.value_or(*at), *at);
  }
  return earliest;
}

}  // namespace monitors

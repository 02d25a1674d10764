#include "protection/monitors/scan_loop.h"

#include <algorithm>

#include "base/logging.h"
#include "base/panic.h"
#include "engine/cache.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;

/// Thousands of rows at once cost hardly more than one.
constexpr auto kBetweenSavedRows = 5s;
constexpr auto kBetweenRaisedAlerts = 5s;

/// The earlier of two moments that may not come at all.
std::optional<Moment> earlier(std::optional<Moment> a, std::optional<Moment> b) {
  if (!a || !b) return a ? a : b;
  return std::min(*a, *b);
}

}  // namespace

ScanLoop::ScanLoop(WatcherServices services, std::shared_ptr<PathQueue> queue, std::shared_ptr<Alerts> alerts,
                   Tasks& tasks)
    : services_(std::move(services)), queue_(std::move(queue)), alerts_(std::move(alerts)), tasks_(tasks) {}

void ScanLoop::run(const std::stop_token& stop) {
  struct Closing {
    PathQueue& queue;
    ~Closing() { queue.close(); }
  } const closing{*queue_};
  while (!stop.stop_requested() && !queue_->is_closed()) turn(stop);
  services_.cache->save(*services_.store);
}

void ScanLoop::turn(const std::stop_token& stop) {
  const Moment now = Moment::clock::now();
  take_cloud_answer();
  ask_cloud(now);
  for (const std::string& path : retries_.take_due(now)) queue_->push_first(path);
  const auto path = queue_->next(stop, wake_up_at());
  if (const uint64_t dropped = queue_->take_dropped(); dropped != 0) {
    logging::warn("Real-time protection: {} file changes were not checked: more than {} files were waiting",
                  dropped, PathQueue::kMostPaths);
  }
  if (path) check(*path, stop);
  raise_alerts(Moment::clock::now());
  save_cache(Moment::clock::now());
}

void ScanLoop::check(const std::string& path, const std::stop_token& stop) {
  bool is_settled = true;
  try {
    is_settled = checker_.check(path, stop);
  } catch (...) {
    report_panic();  // one odd file must not end the protection from all others
  }
  if (!save_cache_at_) save_cache_at_ = Moment::clock::now() + kBetweenSavedRows;
  if (is_settled) retries_.settled(path);
  else if (!retries_.failed(path, Moment::clock::now())) {
    logging::warn("Real-time protection: gave up trying to quarantine {}: it stays reported", path);
  }
}

void ScanLoop::take_cloud_answer() {
  const auto answer = std::exchange(*cloud_answer_->lock_anyway(), std::nullopt);
  if (!answer) return;
  for (const std::string& path : cloud_.take_answer(*answer, Moment::clock::now())) queue_->push_first(path);
}

void ScanLoop::ask_cloud(Moment now) {
  const auto next = cloud_.next_question(queue_->is_urgent(), now);
  if (!next || *next > now) return;
  const auto ask = [lookup = services_.cloud, digests = cloud_.ask(now), answer = cloud_answer_,
                    queue = queue_, stop = tasks_.stopping()] {
    auto given = lookup(digests, stop);
    *answer->lock_anyway() = std::move(given);
    queue->wake();
  };
  const Result<> started = tasks_.run(ask);
  if (!started.ok()) *cloud_answer_->lock_anyway() = Result<engine::CloudDetections>(started.error());
}

/// Also when no further file comes.
void ScanLoop::raise_alerts(Moment now) {
  if (raise_alerts_at_ && now >= *raise_alerts_at_) {
    alerts_->raise_waiting();
    raise_alerts_at_.reset();
  }
  if (alerts_->any_waiting() && !raise_alerts_at_) raise_alerts_at_ = now + kBetweenRaisedAlerts;
}

void ScanLoop::save_cache(Moment now) {
  if (!save_cache_at_ || now < *save_cache_at_) return;
  services_.cache->save(*services_.store);
  save_cache_at_.reset();
}

std::optional<Moment> ScanLoop::wake_up_at() {
  const Moment now = Moment::clock::now();
  return earlier(earlier(earlier(retries_.next_due(), save_cache_at_), raise_alerts_at_),
                 cloud_.next_question(queue_->is_urgent(), now));
}

}  // namespace monitors

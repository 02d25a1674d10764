#include "protection/monitors/path_queue.h"

#include <utility>

namespace monitors {

void PathQueue::push(const std::string& path, bool is_program) {
  {
    const std::lock_guard lock(mutex_);
    if (closed_ || waiting_.contains(path)) return;
    if (waiting_.size() >= kMostPaths) {
      ++dropped_;
      return;
    }
    (is_program ? first_ : rest_).push_back({path, number(path)});
  }
  changed_.notify_one();
}

void PathQueue::push_first(const std::string& path) {
  {
    const std::lock_guard lock(mutex_);
    if (closed_) return;
    first_.push_front({path, number(path)});
  }
  changed_.notify_one();
}

void PathQueue::close() {
  {
    const std::lock_guard lock(mutex_);
    closed_ = true;
  }
  changed_.notify_all();
}

void PathQueue::wake() {
  {
    const std::lock_guard lock(mutex_);
    woken_ = true;
  }
  changed_.notify_one();
}

std::optional<std::string> PathQueue::next(const std::stop_token& stop, std::optional<Moment> until) {
  std::unique_lock lock(mutex_);
  const auto has_news = [&] { return closed_ || woken_ || !waiting_.empty(); };
  if (until) changed_.wait_until(lock, stop, *until, has_news);
  else changed_.wait(lock, stop, has_news);
  woken_ = false;
  if (closed_ || stop.stop_requested()) return std::nullopt;
  return take();
}

void PathQueue::drop_outdated(Lane& lane) {
  while (!lane.empty()) {
    const auto waiting = waiting_.find(lane.front().path);
    if (waiting != waiting_.end() && waiting->second == lane.front().number) return;
    lane.pop_front();
  }
}

std::optional<std::string> PathQueue::take() {
  for (Lane* lane : {&first_, &rest_}) {
    drop_outdated(*lane);
    if (lane->empty()) continue;
    std::string path = std::move(lane->front().path);
    lane->pop_front();
    waiting_.erase(path);
    return path;
  }
  return std::nullopt;
}

bool PathQueue::is_closed() {
  const std::lock_guard lock(mutex_);
  return closed_;
}

bool PathQueue::is_urgent() {
  const std::lock_guard lock(mutex_);
  drop_outdated(first_);
  return !first_.empty();
}

uint64_t PathQueue::take_dropped() {
  const std::lock_guard lock(mutex_);
  return std::exchange(dropped_, 0);
}

}  // namespace monitors

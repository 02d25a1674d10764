/*
 * Counts the inotify watches of this process's queues and remembers which belong to other
 * accounts. Each queue enters a shared set when it is made and leaves it when it ends, and the
 * lock of that set guards the numbers in every queue too. take_from_others may end a watch in a
 * queue other than the caller's, and leaves a note there that was_taken reads and remove clears.
 */
#include "platform/linux/watch_queue.h"

#include <algorithm>
#include <sys/inotify.h>

#include "base/locked.h"

namespace platform {

namespace {

/// Whoever holds this may also reach what is in them.
Locked<std::set<WatchQueue*>> queues;

}  // namespace

WatchQueue::WatchQueue(OpenFile queue) : queue_(std::move(queue)) { queues.lock_anyway()->insert(this); }

WatchQueue::~WatchQueue() { queues.lock_anyway()->erase(this); }

void WatchQueue::add(int watch, bool is_others) {
  const auto held = queues.lock_anyway();
  ++count_;
  if (is_others) of_others_.insert(watch);
}

void WatchQueue::remove(int watch) {
  const auto held = queues.lock_anyway();
  // take_from_others lowered the count already. This also drops the note, so was_taken has to be
  // asked before.
  if (taken_.erase(watch) != 0) return;
  --count_;
  of_others_.erase(watch);
}

bool WatchQueue::was_taken(int watch) const {
  const auto held = queues.lock_anyway();
  return taken_.contains(watch);
}

WatchQueue::Count WatchQueue::count_all() {
  const auto held = queues.lock_anyway();
  Count count;
  for (const WatchQueue* queue : *held) {
    count.all += queue->count_;
    count.of_others += queue->of_others_.size();
  }
  return count;
}

bool WatchQueue::take_from_others() {
  const auto held = queues.lock_anyway();
  const auto most =
      std::ranges::max_element(*held, {}, [](const WatchQueue* queue) { return queue->of_others_.size(); });
  if (most == held->end() || (*most)->of_others_.empty()) return false;
  WatchQueue& queue = **most;
  // inotify numbers a queue's watches upwards, so the highest is the latest: of 3, 8 and 12 it is
  // 12.
  const int watch = *queue.of_others_.rbegin();
  ::inotify_rm_watch(queue.number(), watch);
  queue.of_others_.erase(watch);
  queue.taken_.insert(watch);
  --queue.count_;
  return true;
}

}  // namespace platform

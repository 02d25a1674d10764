/*
 * Hands paths from many threads to a single taker, in order of urgency. Pushes sort them into
 * first_, programs_, rest_ and others_, while later_ holds those with a set time; all share one
 * mutex. Each call of next() also says that the path given before is dealt with: begin_rest()
 * turns the time it was in hand into a rest. When take() meets a path that still rests, it moves
 * it to later_, from where it returns once the rest has ended.
 */
#include "protection/monitors/path_queue.h"

#include <algorithm>
#include <utility>

namespace monitors {

template <class Change>
void PathQueue::change_and_wake(Change change_it) {
  {
    const std::lock_guard lock(mutex_);
    // After close() nothing gets in any more, but waiters are still woken, to see that it is
    // closed.
    if (!closed_) change_it();
  }
  changed_.notify_all();
}

void PathQueue::push(const std::string& path, bool is_program) {
  change_and_wake([&] { (is_program ? programs_ : rest_).add(path); });
}

void PathQueue::push_last(const std::string& path) {
  change_and_wake([&] { others_.add(path); });
}

void PathQueue::push_first(const std::string& path) {
  change_and_wake([&] { first_.push_front(path); });
}

void PathQueue::push_later(const std::string& path, Moment when, bool is_others) {
  change_and_wake([&] {
    later_.emplace(when, Later{path, is_others});
    // next() set its deadline from the earliest entry before it began to wait, and has_news does
    // not look at later_. The taker therefore wakes, may get nothing, and has to call again.
    woken_ = true;  // it may have to wait less long
  });
}

void PathQueue::close() {
  change_and_wake([&] { closed_ = true; });
}

void PathQueue::wake() {
  change_and_wake([&] { woken_ = true; });
}

/// Whether the file has to wait until its rest has ended.
bool PathQueue::is_put_off(const std::string& path, bool is_others, Moment now) {
  const auto resting = resting_.find(path);
  if (resting == resting_.end() || resting->second.until <= now) return false;
  auto& [since, until, has_changed] = resting->second;
  // Only the first change during a rest makes an entry in later_; further ones are covered by it.
  if (!std::exchange(has_changed, true)) later_.emplace(until, Later{path, is_others});
  return true;
}

void PathQueue::push_unfinished(const std::string& path) {
  constexpr std::chrono::seconds kUntilNamed{2};
  constexpr std::size_t kMostResting = 1000;  // each turn goes over all of them
  {
    const std::lock_guard lock(mutex_);
    if (resting_.size() < kMostResting) {
      const Moment now = Moment::clock::now();
      Rest& rest = resting_[path];
      if (rest.until <= now) rest.has_changed = false;  // that rest is over
      // Once has_changed is set, an entry in later_ is already due at the old time, so the rest
      // must not grow past it.
      if (!rest.has_changed) rest.until = std::max(rest.until, now + kUntilNamed);
    }
  }
  push(path, false);
}

void PathQueue::begin_rest(Moment now) {
  constexpr int kRest = 9;
  std::erase_if(resting_, [&](const auto& rest) { return rest.second.until <= now; });
  if (in_hand_) {
    Rest& rest = resting_[in_hand_->path];
    // A file in hand for 0.2 seconds rests for 1.8, which makes one tenth of the time. A longer
    // rest that was already set is kept.
    rest = {in_hand_->since, std::max(rest.until, now + kRest * (now - in_hand_->since))};
  }
  in_hand_.reset();
}

void PathQueue::folder_renamed(const std::string& from, const std::string& to) {
  change_and_wake([&] {
    for (std::string& path : first_) follow_folder(path, from, to);
    for (auto& [when, later] : later_) follow_folder(later.path, from, to);
    for (WaitingFiles* files : {&programs_, &rest_, &others_}) files->folder_renamed(from, to);
    for (std::string& path : just_taken_) {
      // It may have been looked for under its old name, so it is queued again under the new one.
      if (follow_folder(path, from, to)) rest_.add(path);
    }
  });
}

void PathQueue::events_heard() {
  const std::lock_guard lock(mutex_);
  for (WaitingFiles* files : {&programs_, &rest_, &others_}) files->events_heard();
}

std::optional<std::string> PathQueue::next(const std::stop_token& stop, std::optional<Moment> until) {
  std::unique_lock lock(mutex_);
  begin_rest(Moment::clock::now());
  if (!later_.empty()) until = std::min(until.value_or(Moment::max()), later_.begin()->first);
  const auto has_news = [&] { return closed_ || woken_ || any_waits(); };
  if (until) changed_.wait_until(lock, stop, *until, has_news);
  else changed_.wait(lock, stop, has_news);
  woken_ = false;
  if (closed_ || stop.stop_requested()) return std::nullopt;
  const Moment now = Moment::clock::now();
  while (!later_.empty() && later_.begin()->first <= now) {
    const Later due = later_.extract(later_.begin()).mapped();
    // Goes to first_, which take() empties without asking for rests, so a path that is due is not
    // put off again.
    if (due.is_others) others_.add(due.path);
    else first_.push_back(due.path);
  }
  return take(now);
}

std::optional<std::string> PathQueue::take(Moment now) {
  constexpr std::size_t kMostJustTaken = 1000;
  std::optional<std::string> path;
  if (!first_.empty()) {
    path = std::move(first_.front());
    first_.pop_front();
  } else {
    bool is_others = false;
    do {
      // Another account's files get their turn only when both other queues are empty; the flag
      // goes along into later_ if the file is put off.
      is_others = programs_.empty() && rest_.empty();
      path = (is_others ? others_ : programs_.empty() ? rest_ : programs_).take();
    } while (path && is_put_off(*path, is_others, now));
  }
  if (!path) return path;
  in_hand_ = {*path, Moment::clock::now()};
  just_taken_.push_back(*path);
  if (just_taken_.size() > kMostJustTaken) just_taken_.pop_front();
  return path;
}

bool PathQueue::is_closed() {
  const std::lock_guard lock(mutex_);
  return closed_;
}

std::optional<Moment> PathQueue::done_until() {
  const std::lock_guard lock(mutex_);
  if (in_hand_ || any_waits()) return std::nullopt;
  Moment until = Moment::clock::now();
  std::size_t resting = 0;
  for (const auto& [path, rest] : resting_) {
    if (!rest.has_changed || !rest.in_hand_since) continue;
    until = std::min(until, *rest.in_hand_since);
    ++resting;
  }
  // Entries in later_ beyond the counted rests are retries or files never in hand, for which no
  // moment can be given: with 3 entries and 2 such rests, the answer is nothing.
  return later_.size() > resting ? std::nullopt : std::optional(until);
}

bool PathQueue::is_urgent() {
  const std::lock_guard lock(mutex_);
  return !first_.empty() || !programs_.empty();
}

}  // namespace monitors

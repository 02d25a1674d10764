#include "base/tasks.h"

#include <chrono>
#include <system_error>
#include <utility>

#include "base/panic.h"
#include "base/unstoppable.h"
#include "platform/thread_name.h"

namespace {

constexpr std::chrono::seconds kIdleThreadLives{10};

void run_guarded(const Tasks::Task& task) {
  try {
    task();
  } catch (...) {
    report_panic();
  }
}

}  // namespace

Result<> Tasks::run(Task task) {
  const std::lock_guard lock(mutex_);
  if (stop_.stop_requested()) return error::config("the program is ending");
  waiting_.push_back(std::move(task));
  if (idle_ >= waiting_.size()) {
    changed_.notify_one();
    return {};
  }
  Result<> spawned = spawn([this] { work(); });
  if (!spawned.ok()) {
    task = std::move(waiting_.back());  // ends with this call, after the lock
    waiting_.pop_back();
  }
  return spawned;
}

Result<> Tasks::start(std::string name, Loop loop) {
  const std::lock_guard lock(mutex_);
  if (stop_.stop_requested()) return error::config("the program is ending");
  return spawn([this, name = std::move(name), loop = std::move(loop)] {
    if (!name.empty()) platform::name_this_thread(name);
    run_guarded([&] { loop(stop_.get_token()); });
  });
}

Tasks::Start Tasks::unawaited() const {
  return [stop = stop_.get_token()](std::string name, Loop loop) {
    return unstoppable::start_thread(std::move(name), [=] { loop(stop); });
  };
}

void Tasks::stop() {
  stop_.request_stop();
  std::unique_lock lock(mutex_);
  std::deque<Task> dropped = std::exchange(waiting_, {});
  changed_.notify_all();
  lock.unlock();
  dropped.clear();  // what a task holds may call back, or wake one that waits for it
  lock.lock();
  while (!workers_.empty()) {
    changed_.wait(lock, [&] {
      for (const Worker& worker : workers_) {
        if (worker.ended) return true;
      }
      return false;
    });
    join_ended();
  }
}

/// With the lock held.
Result<> Tasks::spawn(std::function<void()> work) {
  join_ended();
  Worker& worker = workers_.emplace_back();
  try {
    worker.thread = std::thread([this, &worker, work = std::move(work)]() mutable {
      work();
      work = nullptr;  // what it holds may call back, which must not wait for the one that joins this thread
      const std::lock_guard lock(mutex_);
      worker.ended = true;
      changed_.notify_all();
    });
  } catch (const std::system_error& failure) {
    workers_.pop_back();
    return error::io(failure.code().value());
  }
  return {};
}

/// The life of a pool thread: it ends when there was nothing to do for a while.
void Tasks::work() {
  std::unique_lock lock(mutex_);
  for (;;) {
    ++idle_;
    changed_.wait_for(lock, kIdleThreadLives, [&] { return !waiting_.empty() || stop_.stop_requested(); });
    --idle_;
    if (waiting_.empty()) return;
    Task task = std::move(waiting_.front());
    waiting_.pop_front();
    lock.unlock();
    run_guarded(task);
    task = nullptr;
    lock.lock();
  }
}

/// With the lock held: an ended worker only has its last instructions left, so this does not wait.
void Tasks::join_ended() {
  for (auto worker = workers_.begin(); worker != workers_.end();) {
    if (!worker->ended) {
      ++worker;
      continue;
    }
    worker->thread.join();
    worker = workers_.erase(worker);
  }
}

#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <list>
#include <mutex>
#include <stop_token>
#include <string>
#include <thread>

#include "base/result.h"

/// Owns the program's threads: every task, command and loop starts here. An exception that escapes one of
/// them goes to the panic hook and ends that task alone. stop() asks all of them to end and waits until they
/// have.
class Tasks {
 public:
  using Task = std::function<void()>;
  using Loop = std::function<void(std::stop_token)>;
  using Start = std::function<Result<>(std::string name, Loop loop)>;

  Tasks() = default;
  ~Tasks() { stop(); }
  Tasks(const Tasks&) = delete;

  /// Runs `task` soon on a thread of the pool. The pool grows, since many tasks wait for seconds. Fails when
  /// the system gives no thread, or after stop().
  Result<> run(Task task);

  /// Starts a thread of its own for a loop that lives long and ends when its stop token says so. An empty
  /// name leaves the thread unnamed. Fails like run().
  Result<> start(std::string name, Loop loop);

  /// start() to hand on.
  Start awaited() {
    return [this](std::string name, Loop loop) { return start(std::move(name), std::move(loop)); };
  }
  /// The same for loops that may hang where another computer has to answer. They are asked to end like all
  /// others, and nobody waits for them. So they must own all that they use; what this gives may outlive the
  /// object, too.
  Start unawaited() const;

  /// Requested once stop() has begun; a task that waits must listen to it.
  std::stop_token stopping() const { return stop_.get_token(); }

  /// Asks everything to end, waits for it, and drops the tasks that had not begun. Not from one of its own
  /// threads.
  void stop();

 private:
  struct Worker {
    std::thread thread;
    bool ended = false;
  };

  Result<> spawn(std::function<void()> work);
  void work();
  void join_ended();

  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<Task> waiting_;
  std::list<Worker> workers_;
  std::size_t idle_ = 0;
  std::stop_source stop_;
};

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

  Tasks() = default;
  ~Tasks() { stop(); }
  Tasks(const Tasks&) = delete;

  /// Runs `task` soon on a thread of the pool. The pool grows, since many tasks wait for seconds. Fails when
  /// the system gives no thread, or after stop().
  Result<> run(Task task);

  /// Starts a thread of its own for a loop that lives long and ends when its stop token says so. An empty
  /// name leaves the thread unnamed. Fails like run().
  Result<> start(std::string name, Loop loop);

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

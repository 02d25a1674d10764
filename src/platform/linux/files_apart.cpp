#include "platform/files_apart.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <future>
#include <linux/close_range.h>
#include <mutex>
#include <system_error>
#include <thread>
#include <unistd.h>

#include "platform/thread_name.h"

/// For the search for data races, which takes files of one number for one file.
extern "C" const char* __tsan_default_suppressions() { return "race:files_apart"; }

namespace files_apart {

namespace {

/// A new thread shares the open files of the one that starts it. So all of these come from one, which has let
/// go of the process's files at the very start, when none of them could hang.
class Parent {
 public:
  Parent() {
    std::thread([this] { live(); }).detach();
  }

  bool is_of_this_process() const { return process_ == ::getpid(); }

  std::future<void> start(const std::function<void()>& work) {
    const auto task = std::make_shared<std::packaged_task<void()>>(work);
    const std::lock_guard lock(mutex_);
    waiting_.push_back(task);
    changed_.notify_one();
    return task->get_future();
  }

 private:
  using Task = std::shared_ptr<std::packaged_task<void()>>;

  [[noreturn]] void live() {
    platform::name_this_thread("files-apart");
    ::close_range(STDERR_FILENO + 1, ~0U, CLOSE_RANGE_UNSHARE);
    for (;;) carry_out(next());
  }

  Task next() {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] { return !waiting_.empty(); });
    Task task = std::move(waiting_.front());
    waiting_.pop_front();
    return task;
  }

  static void carry_out(const Task& task) {
    try {
      std::thread([task] { (*task)(); }).detach();
    } catch (const std::system_error&) {  // no thread to be had: others wait a little
      (*task)();
    }
  }

  const pid_t process_ = ::getpid();
  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<Task> waiting_;
};

/// It lives as long as the process. A forked one has none of its threads, and needs another.
Parent& parent() {
  static std::atomic<Parent*> known = nullptr;
  Parent* one = known;
  if (one == nullptr || !one->is_of_this_process()) known = one = new Parent;  // two would do no harm
  return *one;
}

}  // namespace

void run(const std::function<void()>& work) { parent().start(work).get(); }

}  // namespace files_apart

#include "platform/files_apart.h"

#include <atomic>
#include <condition_variable>
#include <exception>
#include <functional>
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

using Work = std::function<void()>;

/// A new thread shares the open files of the one that starts it. So all of these come from one, which has let
/// go of the process's files at the very start, when none of them could hang.
class Parent {
 public:
  Parent() {
    std::thread([this] { live(); }).detach();
  }

  bool is_of_this_process() const { return process_ == ::getpid(); }

  /// No thread is in the middle of anything once this returns: whoever forks then finds no lock taken, such
  /// as that of the memory.
  void carry_out(const Work& work) {
    std::thread worker;
    {
      const std::lock_guard one_at_a_time(starting_);
      std::unique_lock lock(mutex_);
      wanted_ = &work;
      changed_.notify_all();
      changed_.wait(lock, [&] { return wanted_ == nullptr; });
      worker = std::move(started_);
    }
    if (worker.joinable()) worker.join();
  }

 private:
  [[noreturn]] void live() {
    platform::name_this_thread("files-apart");
    ::close_range(STDERR_FILENO + 1, ~0U, CLOSE_RANGE_UNSHARE);
    std::unique_lock lock(mutex_);
    for (;;) {
      changed_.wait(lock, [&] { return wanted_ != nullptr; });
      try {
        started_ = std::thread(std::cref(*wanted_));
      } catch (const std::system_error&) {  // no thread to be had: others wait a little
        (*wanted_)();
      }
      wanted_ = nullptr;
      changed_.notify_all();
    }
  }

  const pid_t process_ = ::getpid();
  std::mutex starting_;
  std::mutex mutex_;
  std::condition_variable changed_;
  const Work* wanted_ = nullptr;
  std::thread started_;
};

/// It lives as long as the process. A forked one has none of its threads, and needs another.
Parent& parent() {
  static std::atomic<Parent*> known = nullptr;
  Parent* one = known;
  if (one == nullptr || !one->is_of_this_process()) known = one = new Parent;  // two would do no harm
  return *one;
}

}  // namespace

void run(const Work& work) {
  std::exception_ptr failure;
  parent().carry_out([&] {
    try {
      work();
    } catch (...) {
      failure = std::current_exception();
    }
  });
  if (failure) std::rethrow_exception(failure);
}

}  // namespace files_apart

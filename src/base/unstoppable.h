#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>

#include "base/result.h"
#include "platform/load.h"

namespace unstoppable {

/// Runs `work` on a thread of that name which nobody waits for; for Question. Fails when the system gives no
/// thread.
Result<> start_thread(std::string name, std::function<void()> work);

/// Waits for all of them. False when one still runs at the deadline.
bool all_ended(std::chrono::steady_clock::time_point deadline);

/// Asks something that can't be stopped and may never answer, such as the system for a name's addresses, on a
/// thread of its own:
///
///   auto question = TRY(unstoppable::Question<Addresses>::ask("resolve", [=](auto) { return find(host); }));
///   const std::optional<Addresses> addresses = question.wait_until(deadline, stop);
///
/// Whoever asked gives up by destroying the question; the thread then ends whenever it can, even after the
/// rest of the program. So `work` must own all that it uses. Everything else belongs into Tasks.
template <class T>
class Question {
 public:
  /// The token is requested once the question is given up. An exception that escapes goes to the panic hook,
  /// and there is no answer.
  using Work = std::function<T(std::stop_token)>;

  /// Fails when the system gives no thread.
  static Result<Question> ask(std::string thread_name, Work work) {
    Question question;
    TRY(start_thread(std::move(thread_name),
                     [shared = question.shared_, work = std::move(work), stop = question.stop_.get_token()] {
                       const Ending ending{*shared};
                       {
                         const std::lock_guard lock(shared->mutex);
                         shared->clock = platform::clock_of_this_thread();
                       }
                       T answer = work(stop);
                       const std::lock_guard lock(shared->mutex);
                       shared->answer = std::move(answer);
                     }));
    return question;
  }

  Question(Question&&) = default;
  Question& operator=(Question&&) = delete;
  ~Question() { stop_.request_stop(); }

  /// Gives the answer once. Nothing when it isn't there at the deadline, when `stop` is requested before, and
  /// at once when there will never be one. An answer that has come is given however late it is asked for.
  std::optional<T> wait_until(std::chrono::steady_clock::time_point deadline, std::stop_token stop) {
    std::unique_lock lock(shared_->mutex);
    shared_->changed.wait_until(lock, std::move(stop), deadline, [&] { return shared_->ended; });
    return std::exchange(shared_->answer, std::nullopt);
  }

  /// How long processors worked for it so far. While that grows it doesn't hang, however long it takes.
  std::chrono::nanoseconds worked() const {
    const std::lock_guard lock(shared_->mutex);
    return shared_->clock ? platform::time_worked(*shared_->clock) : std::chrono::nanoseconds(0);
  }

 private:
  struct Shared {
    std::mutex mutex;
    std::condition_variable_any changed;
    std::optional<T> answer;
    bool ended = false;
    std::optional<platform::ThreadClock> clock;
  };
  /// Tells that the work has ended, also by an exception.
  struct Ending {
    Shared& shared;
    ~Ending() {
      {
        const std::lock_guard lock(shared.mutex);
        shared.ended = true;
      }
      shared.changed.notify_all();
    }
  };

  Question() = default;

  std::shared_ptr<Shared> shared_ = std::make_shared<Shared>();
  std::stop_source stop_;
};

}  // namespace unstoppable

/*
 * Starts detached threads and keeps one count of those still at work, the only thing all_ended()
 * can wait on, as nobody can join them.
 */
#include "base/unstoppable.h"

#include <atomic>
#include <system_error>
#include <thread>

#include "base/panic.h"
#include "platform/thread_name.h"

namespace unstoppable {

namespace {

std::atomic<int> running = 0;

}  // namespace

Result<> start_thread(std::string name, std::function<void()> work) {
  // Counted before the thread exists, so all_ended() can't miss one that is just starting.
  ++running;
  try {
    std::thread([name = std::move(name), work = std::move(work)]() mutable {
      platform::name_this_thread(name);
      try {
        work();
      } catch (...) {
        report_panic();
      }
      // Frees what the work holds before the count falls.
      work = nullptr;
      --running;
    }).detach();
  } catch (const std::system_error& failure) {
    --running;
    return error::io(failure.code().value());
  }
  return {};
}

bool all_ended(std::chrono::steady_clock::time_point deadline) {
  while (running != 0 && std::chrono::steady_clock::now() < deadline)
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  return running == 0;
}

}  // namespace unstoppable

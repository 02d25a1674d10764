#pragma once

#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <stop_token>

/// Lets one in at a time, in the order in which they came:
///
///   const auto turn = turns.take(stop);
///   if (turn == nullptr) return;  // the program ends
class Turns {
 public:
  /// Waits until everybody before has let go. The turn lasts as long as what is given; nullptr when `stop` is
  /// requested first. Only the program's end may stop it: a place given up blocks all behind it.
  [[nodiscard]] std::shared_ptr<void> take(const std::stop_token& stop) {
    std::unique_lock lock(mutex_);
    const uint64_t mine = next_++;
    return ended_.wait(lock, stop, [&] { return running_ == mine; }) ? turn() : nullptr;
  }
  /// Never waits: nullptr unless everybody before has let go.
  [[nodiscard]] std::shared_ptr<void> take_if_free() {
    const std::lock_guard lock(mutex_);
    if (running_ != next_) return nullptr;
    ++next_;
    return turn();
  }

 private:
  std::shared_ptr<void> turn() {
    return {this, [](Turns* turns) { turns->end(); }};
  }
  void end() {
    const std::lock_guard lock(mutex_);
    ++running_;
    ended_.notify_all();
  }

  std::mutex mutex_;
  std::condition_variable_any ended_;
  uint64_t next_ = 0;
  uint64_t running_ = 0;
};

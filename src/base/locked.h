#pragma once

#include <atomic>
#include <exception>
#include <mutex>
#include <optional>
#include <utility>

#include "base/result.h"

/// A value that is reached only under its lock. It remembers when a holder left by an exception, since the
/// value may then be half changed: lock() refuses from then on, lock_anyway() does not mind.
///
/// What they give holds the lock as long as it lives. Name it before a loop over the value: a range-for that
/// takes the lock in its own head has let go of it when the first turn begins.
template <class T>
class Locked {
 public:
  class Held {
   public:
    Held(Held&&) = default;
    ~Held() {
      if (lock_.owns_lock() && std::uncaught_exceptions() > exceptions_before_) owner_->poisoned_ = true;
    }
    T& operator*() const { return owner_->value_; }
    T* operator->() const { return &owner_->value_; }

   private:
    friend class Locked;
    Held(Locked& owner, std::unique_lock<std::mutex> lock) : owner_(&owner), lock_(std::move(lock)) {}

    Locked* owner_;
    std::unique_lock<std::mutex> lock_;
    int exceptions_before_ = std::uncaught_exceptions();
  };

  Locked() = default;
  explicit Locked(T value) : value_(std::move(value)) {}

  /// Waits for the lock; fails with kPoisonedLock (kind Config) after a holder failed inside.
  Result<Held> lock() {
    Held held = lock_anyway();
    if (poisoned_) return error::config(std::string(error::kPoisonedLock));
    return held;
  }

  Held lock_anyway() { return Held(*this, std::unique_lock(mutex_)); }

  /// Whether lock() refuses. Never waits.
  bool is_poisoned() const { return poisoned_; }

  /// Never waits: nothing while somebody holds the lock. The first refuses like lock(), the second does not
  /// mind.
  std::optional<Held> try_lock() {
    std::optional<Held> held = try_lock_anyway();
    if (held && poisoned_) held.reset();
    return held;
  }
  std::optional<Held> try_lock_anyway() {
    std::unique_lock lock(mutex_, std::try_to_lock);
    if (!lock.owns_lock()) return std::nullopt;
    return Held(*this, std::move(lock));
  }

 private:
  std::mutex mutex_;
  std::atomic<bool> poisoned_ = false;
  T value_{};
};

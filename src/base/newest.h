#pragma once

#include <atomic>
#include <memory>

#include "base/locked.h"

/// A value that many threads read all the time, and that is replaced now and then. Reading takes a lock only
/// after that.
template <class T>
class Newest {
 public:
  void replace(std::shared_ptr<const T> value) {
    const auto held = held_.lock_anyway();
    held->swap(value);
    newest_ = held->get();
  }

  /// Only after the first replace(). Good until this thread asks for a `T` again.
  const T& get() const {
    // Each thread keeps the value that it saw last. As long as it does, no other can have the same address.
    thread_local std::shared_ptr<const T> seen;
    if (seen.get() != newest_) seen = *held_.lock_anyway();
    return *seen;
  }

 private:
  mutable Locked<std::shared_ptr<const T>> held_;
  /// What is in there, for a look without the lock.
  std::atomic<const T*> newest_ = nullptr;
};

/*
 * Queues closures under a mutex and adds one GLib source for each, which runs the oldest with the
 * lock released, so that work may post more work.
 */
#include "shell/gtk/main_thread.h"

#include <glib.h>
#include <utility>

#include "base/panic.h"

namespace shell {

void MainThread::post(Work work) {
  const std::lock_guard lock(mutex_);
  if (closed_) return;
  waiting_.push_back(std::move(work));
  const auto next = [](gpointer self) -> gboolean {
    static_cast<MainThread*>(self)->carry_out_next();
    return G_SOURCE_REMOVE;
  };
  g_idle_add_full(G_PRIORITY_DEFAULT, next, this, nullptr);
}

void MainThread::close() {
  // Declared before the lock and so destroyed after its release: a dropped closure's destructor
  // may call post(), which would otherwise deadlock.
  std::deque<Work> dropped;
  const std::lock_guard lock(mutex_);
  closed_ = true;
  dropped.swap(waiting_);
  while (g_idle_remove_by_data(this)) continue;
}

void MainThread::carry_out_next() {
  Work work;
  {
    const std::lock_guard lock(mutex_);
    if (waiting_.empty()) return;
    work = std::move(waiting_.front());
    waiting_.pop_front();
  }
  try {
    work();
  } catch (...) {
    report_panic();
  }
}

}  // namespace shell

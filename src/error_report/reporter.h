#pragma once

#include <atomic>
#include <mutex>

#include "base/clock.h"
#include "base/locked.h"
#include "error_report/queue.h"

namespace error_report {

/// Holds the queue and keeps it in its file. The functions of error_report.h stand for the one of this
/// process.
class Reporter {
 public:
  void init(const std::filesystem::path& data_folder);
  void save_in_background(std::stop_token stop);

  void record(Problem problem);
  /// Loses the problem while somebody else uses the queue, or after somebody failed while using it.
  void record_unless_busy(Problem problem);
  std::optional<Batch> take();
  void put_back(Batch batch);

 private:
  struct State {
    Queue queue;
    /// Empty until init().
    std::filesystem::path file;
  };

  /// After every change, without the state's lock.
  void save();
  void write_file();

  /// Held for moments only, and never while anything is logged or written.
  Locked<State> state_;
  /// One thread writes at a time. It takes the state's lock inside, never the other way round.
  std::mutex writing_;
  std::atomic<bool> has_saver_ = false;
  WakeUp changed_;
};

Reporter& reporter();

}  // namespace error_report

#pragma once

#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "base/tasks.h"
#include "engine/found_files.h"
#include "engine/scan_file.h"

namespace engine {

/// Scans files on a thread for each processor, and gives the results in the order of the files, a chunk at a
/// time. Each thread has a chunk to itself, so that they seldom meet; where few files wait, or some take
/// long, chunks are smaller. Nobody waits for the end of another's: all go on with the next ones, up to a
/// limit on what is kept meanwhile.
class ScanWorkers {
 public:
  /// Gives files their results; the first is the `number`th from 0. Called on all threads. Returns, like
  /// scan_files(), how many it went through: the others are given again, each alone. One that is alone never
  /// comes back.
  using Scan =
      std::function<std::size_t(std::span<ScannedFile> files, uint64_t number, std::stop_token stop)>;

  explicit ScanWorkers(Scan scan) : scan_(std::move(scan)) {}

  /// Fails when the system gives no thread at all.
  Result<> start();

  /// More files, behind those before. They are scanned at once, while others are still being found.
  void add(FoundFiles files);
  /// No more will come.
  void end();

  /// Waits for the next results; none after the last file, or once `stop` is requested.
  std::vector<ScannedFile> next(std::stop_token stop);

 private:
  /// Files that stand side by side.
  struct Chunk {
    std::vector<ScannedFile> files;
    uint64_t first = 0;  ///< the number of its first file
    bool finished = false;
  };

  void work(const std::stop_token& stop);
  /// For the thread that asks; it may have to wait for files, or for room. Nothing once all is done.
  std::shared_ptr<Chunk> next_chunk(const std::stop_token& stop);
  std::shared_ptr<Chunk> new_chunk();
  /// Leaves the chunk its first files, and gives each of the others a chunk of its own.
  void split(const std::shared_ptr<Chunk>& chunk, std::size_t left);

  const Scan scan_;

  std::mutex mutex_;
  std::condition_variable_any chunk_finished_;
  std::condition_variable_any more_to_do_;
  /// Files that no thread has taken yet.
  std::deque<FoundFiles> waiting_;
  uint64_t waiting_count_ = 0;
  bool ended_ = false;
  /// Those whose results were not fetched, in order.
  std::deque<std::shared_ptr<Chunk>> chunks_;
  /// Those of them that no thread has taken yet.
  std::deque<std::shared_ptr<Chunk>> split_off_;
  /// Chunks that threads are scanning. More may be split off from them.
  unsigned scanning_ = 0;
  /// Files in all chunks so far.
  uint64_t taken_ = 0;
  /// In all finished results: an archive has up to thousands.
  std::atomic<std::size_t> digests_ = 0;

  Tasks threads_;  // ends first
};

}  // namespace engine

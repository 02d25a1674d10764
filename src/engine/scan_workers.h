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

struct ScannedFile {
  std::filesystem::path path;
  FileScanResult result;
};

/// Scans files on a thread for each processor, and gives the results in the order of the files, a chunk at a
/// time. Nobody waits for the end of a chunk: the others go on with the next ones, up to a limit on what is
/// kept meanwhile.
class ScanWorkers {
 public:
  /// Examines a file, the `number`th from 0. Called on all threads.
  using Scan =
      std::function<FileScanResult(const std::filesystem::path&, uint64_t number, std::stop_token stop)>;

  /// `files` belongs to the workers as long as they live.
  ScanWorkers(FoundFiles& files, Scan scan) : files_(files), scan_(std::move(scan)) {}

  /// Fails when the system gives no thread at all.
  Result<> start();

  /// Waits for the next results; none after the last file, or once `stop` is requested.
  std::vector<ScannedFile> next(std::stop_token stop);

 private:
  /// Files that stand side by side, shared by the workers. They take the next one without the lock, for which
  /// all of them would queue.
  struct Chunk {
    std::vector<ScannedFile> files;
    std::size_t size = 0;
    uint64_t first = 0;  ///< the number of its first file
    std::atomic<std::size_t> begun = 0;
    std::atomic<std::size_t> finished = 0;
  };

  void work(const std::stop_token& stop);
  void scan(ScannedFile& file, uint64_t number, const std::stop_token& stop);
  void finish_one_of(Chunk& chunk);
  /// One with files that nobody began; it may have to wait for room. Nothing when there is none.
  std::shared_ptr<Chunk> next_chunk(const std::stop_token& stop);
  std::shared_ptr<Chunk> read_chunk();

  FoundFiles& files_;
  const Scan scan_;

  std::mutex mutex_;
  std::condition_variable_any chunk_finished_;
  std::condition_variable_any more_room_;
  /// Those whose results were not fetched, in order.
  std::deque<std::shared_ptr<Chunk>> chunks_;
  /// Files in all chunks so far.
  uint64_t read_ = 0;
  /// In all finished results: an archive has up to thousands.
  std::atomic<std::size_t> digests_ = 0;

  Tasks threads_;  // ends first
};

}  // namespace engine

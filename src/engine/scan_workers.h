#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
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
  struct Chunk {
    std::vector<ScannedFile> files;
    std::size_t begun = 0;
    std::size_t finished = 0;
  };
  /// What one worker is at; nothing at first.
  struct Turn {
    Chunk* chunk = nullptr;
    ScannedFile* file = nullptr;
    uint64_t number = 0;
  };

  void work(const std::stop_token& stop);
  /// Ends the turn and begins the next one, which may have to wait for room. False when there is none.
  bool next_turn(Turn& turn, const std::stop_token& stop);
  Chunk read_chunk();

  FoundFiles& files_;
  const Scan scan_;

  std::mutex mutex_;
  std::condition_variable_any chunk_finished_;
  std::condition_variable_any more_room_;
  /// Those whose results were not fetched, in order. Each stays where it is in memory.
  std::deque<Chunk> chunks_;
  uint64_t begun_ = 0;
  /// In all finished results: an archive has up to thousands.
  std::size_t digests_ = 0;

  Tasks threads_;  // ends first
};

}  // namespace engine

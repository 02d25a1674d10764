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

/// Scans files on a thread for each processor, and gives the results in the order of the files. Nobody waits
/// for a slow file: the others go on, up to a limit on what is kept meanwhile.
class ScanWorkers {
 public:
  /// Examines a file, the `number`th from 0. Called on all threads.
  using Scan =
      std::function<FileScanResult(const std::filesystem::path&, uint64_t number, std::stop_token stop)>;

  /// `files` belongs to the workers as long as they live.
  ScanWorkers(FoundFiles& files, Scan scan);

  /// Fails when the system gives no thread at all.
  Result<> start();

  /// The next results, as many as are ready. Waits for the first; none after the last file, or once `stop` is
  /// requested.
  std::vector<ScannedFile> next(std::stop_token stop);

 private:
  struct Place {
    bool ready = false;
    ScannedFile file;
  };

  void work(const std::stop_token& stop);
  /// The file's place and number; nothing when none is left.
  std::optional<std::pair<Place*, uint64_t>> take(const std::stop_token& stop);
  void finish(Place& place);

  FoundFiles& files_;
  const Scan scan_;

  std::mutex mutex_;
  std::condition_variable_any first_ready_;
  std::condition_variable_any more_room_;
  /// From the first file whose result was not fetched to the last one begun.
  std::deque<Place> places_;
  uint64_t taken_ = 0;
  /// Digests in these results: an archive has up to thousands.
  std::size_t digests_ = 0;

  Tasks threads_;  // ends first
};

}  // namespace engine

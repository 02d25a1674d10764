#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/clock.h"
#include "base/files.h"
#include "base/hasher.h"
#include "base/locked.h"
#include "base/tasks.h"
#include "db/file_hash_cache.h"

namespace db {
class Database;
}

namespace engine {

struct PruneCounts {
  uint64_t gone = 0;
  uint64_t forgotten = 0;  ///< because there were too many
  uint64_t kept = 0;
};

/// Remembers the digests of files, so that a scan reads only what has changed. Held in memory and written to
/// the store, from where the next start takes it. From any thread.
class FileHashCache {
 public:
  /// A file that is new finds no place while there are this many. Scans go through the files in the same
  /// order: if the newest pushed out the oldest, none would be left when its turn comes.
  static constexpr uint64_t kMostEntries = 300'000;

  explicit FileHashCache(const Clock& clock) : clock_(clock) {}
  /// Begins empty when the store's table can't be read, and makes that anew where the disk has room.
  static std::shared_ptr<FileHashCache> open(db::Database& store, const Clock& clock = system_clock());

  std::size_t size() const { return size_; }
  /// Forgets everything, here and in the store. When the store fails, the next start finds the old entries.
  void clear(db::Database& store);

  /// The digests, when the file looks exactly as it did when they were computed.
  std::optional<hasher::FileHashes> get_cached_hashes(const std::filesystem::path& path,
                                                      const files::Facts& facts);

  /// Asked before a file is read: whether its digests may be remembered. Not those of a path that is no valid
  /// text, nor of another account's file, nor of a file that may change and look the same.
  bool may_keep(const std::filesystem::path& path, const OpenFile& file, const files::Facts& facts) const;
  /// Only what may be kept, with `facts` that were the same before the file was read and after. The store
  /// hears of it with the next save().
  void update(const std::filesystem::path& path, const files::Facts& facts, const hasher::FileHashes& hashes);
  /// Writes what is new in one go: a row alone costs ten times as much. When the store fails, those files are
  /// read again after the next start.
  void save(db::Database& store);

  /// Removes the files that are gone and then the oldest until `limit` are left. It makes a pause between its
  /// short turns at the store, and ends early when `stop` is requested.
  Result<PruneCounts> prune(db::Database& store, uint64_t limit, std::chrono::nanoseconds pause,
                            std::stop_token stop);

 private:
  struct Entry {
    std::array<char, 32> sha256;
    std::array<char, 16> md5;
    uint64_t size = 0;
    int64_t modified_at = 0;
    int64_t changed_at = 0;
  };
  struct Content {
    std::unordered_map<std::string, Entry> entries;
    std::vector<std::pair<std::string, db::CacheEntry>> unsaved;
  };

  static std::optional<Entry> entry_of(const db::CacheEntry& row);
  Locked<Content>& part_of(const std::string& path);
  Result<uint64_t> forget(db::Database& store, const std::vector<std::string>& paths,
                          std::chrono::nanoseconds pause, const std::stop_token& stop);

  const Clock& clock_;
  /// Each has a lock of its own: all threads of a scan ask for every file.
  std::array<Locked<Content>, 32> parts_;
  std::atomic<std::size_t> size_ = 0;
};

/// Prunes three minutes after the start and then twice a day, until the program ends.
void keep_pruned(Tasks& tasks, std::shared_ptr<FileHashCache> cache, std::shared_ptr<db::Database> store);

}  // namespace engine

/*
 * Keeps digests by path in 32 separately locked parts, and a copy of them in the store. open()
 * fills the parts from the store, update() changes them and queues a row, and save() writes the
 * queued rows together. A lookup uses memory alone and compares size and both times before it
 * gives a digest. prune() works from the store's rows and removes what it drops from memory too,
 * in short turns with pauses between them.
 */
#include "engine/cache.h"

#include <algorithm>
#include <charconv>

#include "base/logging.h"
#include "base/text.h"
#include "db/database.h"
#include "platform/accounts.h"
#include "platform/file_times.h"

namespace engine {

namespace {

using namespace std::chrono_literals;

/// Half the size of the text, and one allocation less a digest: there are hundreds of thousands.
template <std::size_t size>
std::optional<std::array<char, size>> bytes_of(std::string_view hex) {
  // Text of the wrong length is refused, and so is a pair that isn't two hex digits: for "1g" the
  // parser stops after one character, short of the expected end.
  if (hex.size() != size * 2) return std::nullopt;
  std::array<char, size> bytes;
  for (std::size_t i = 0; i < size; ++i) {
    const char* digits = hex.data() + i * 2;
    unsigned char byte = 0;
    if (std::from_chars(digits, digits + 2, byte, 16).ptr != digits + 2) return std::nullopt;
    bytes[i] = static_cast<char>(byte);
  }
  return bytes;
}

template <std::size_t size>
std::string hex_of(const std::array<char, size>& bytes) {
  return hasher::hex_lower({bytes.data(), size});
}

// Rounds down, also before 1970: half a second before it gives -1. Lookup and update both use
// this, so equal times stay equal.
int64_t seconds(times::Time time) {
  return std::chrono::floor<std::chrono::seconds>(time.time_since_epoch()).count();
}

// An error of another kind doesn't count as gone, so a file that just can't be examined keeps its
// entry.
bool is_gone(const std::string& path) {
  const Result<files::Facts> found = files::facts(path, files::Links::Refuse);
  return !found.ok() && files::is_gone(found.error());
}

}  // namespace

std::shared_ptr<FileHashCache> FileHashCache::open(db::Database& store, const Clock& clock) {
  auto cache = std::make_shared<FileHashCache>(clock);
  const Result<> read = store.get_all_cache_entries([&](std::string path, const db::CacheEntry& row) {
    const auto entry = entry_of(row);
    if (!entry) return;
    // The part has to be chosen before the path is moved into the map, because it depends on the
    // path's hash.
    auto& part = cache->part_of(path);
    part.lock_anyway()->entries.emplace(std::move(path), *entry);
    ++cache->size_;
  });
  if (!read.ok()) {
    // Digests can be computed again, so they never keep the program from starting.
    logging::warn("The file hash cache can't be read, and begins anew: {}", read.error().message);
    const Result<> made = store.make_file_cache_anew();
    if (!made.ok()) logging::warn("The file hash cache can't be kept: {}", made.error().message);
    // A new object, so entries that were loaded before the failure are dropped as well.
    return std::make_shared<FileHashCache>(clock);
  }
  logging::info("File hash cache loaded: {} entries", cache->size());
  return cache;
}

/// Nothing for rows from before all of it was kept.
std::optional<FileHashCache::Entry> FileHashCache::entry_of(const db::CacheEntry& row) {
  // A missing MD5 becomes an empty text, which has the wrong length and so rejects the row.
  const auto sha256 = bytes_of<32>(row.hash);
  const auto md5 = bytes_of<16>(row.md5.value_or(""));
  if (!sha256 || !md5 || !row.changed_at) return std::nullopt;
  return Entry{*sha256, *md5, row.size, row.modified_at, *row.changed_at};
}

Locked<FileHashCache::Content>& FileHashCache::part_of(const std::string& path) {
  return parts_[std::hash<std::string>()(path) % parts_.size()];
}

void FileHashCache::clear(db::Database& store) {
  for (auto& part : parts_) {
    // Takes the queued rows along, so a later save() can't bring them back. The old content is
    // destroyed after the lock is released.
    const Content forgotten = std::exchange(*part.lock_anyway(), {});
    size_ -= forgotten.entries.size();
  }
  store.clear_file_cache().ignore();
}

std::optional<hasher::FileHashes> FileHashCache::get_cached_hashes(const std::filesystem::path& path,
                                                                   const files::Facts& facts) {
  Entry entry;
  {
    // The entry is copied so that the lock ends with this block; comparing and making hex text
    // need no lock.
    const auto content = part_of(path.native()).lock_anyway();
    const auto found = content->entries.find(path.native());
    if (found == content->entries.end()) return std::nullopt;
    entry = found->second;
  }
  // Size and modification time alone can be set back by whoever swaps a trusted file.
  if (entry.size != facts.size || entry.modified_at != seconds(facts.modified) ||
      entry.changed_at != facts.changed.time_since_epoch().count()) {
    return std::nullopt;
  }
  return hasher::FileHashes{hex_of(entry.sha256), hex_of(entry.md5)};
}

// With one minute of rest, a file changed at 12:00:30 may be kept from 12:01:30 on.
bool FileHashCache::may_keep(const std::filesystem::path& path, const OpenFile& file,
                             const files::Facts& facts) const {
  // What changed just now often changes again, and the disk is spared what is soon deleted.
  constexpr auto kAtRest = 1min;
  // Another account could fill the cache, with the longest paths that there are.
  return !platform::is_another_accounts(facts.owner) && facts.changed + kAtRest <= clock_.now() &&
         text::is_valid_utf8(path.native()) && platform::shows_next_change(file);
}

void FileHashCache::update(const std::filesystem::path& path, const files::Facts& facts,
                           const hasher::FileHashes& hashes) {
  const db::CacheEntry row = {hashes.sha256, hashes.md5, seconds(facts.modified), facts.size,
                              facts.changed.time_since_epoch().count()};
  // Both digests must be complete hex text. Without an MD5 there is no entry, and value() below
  // throws.
  const auto entry = entry_of(row);
  const auto content = part_of(path.native()).lock_anyway();
  // A full cache still refreshes paths that it knows. Only this path's part is locked, so threads
  // busy in other parts can together go slightly past the limit.
  if (size_ >= kMostEntries && !content->entries.contains(path.native())) return;
  if (content->entries.insert_or_assign(path.native(), entry.value()).second) ++size_;
  content->unsaved.emplace_back(path.native(), row);
}

void FileHashCache::save(db::Database& store) {
  std::vector<std::pair<std::string, db::CacheEntry>> rows;
  for (auto& part : parts_) {
    // Each queue is emptied under its own lock, and the store is called with none held, so scans
    // don't wait for the disk.
    std::ranges::move(std::exchange(part.lock_anyway()->unsaved, {}), std::back_inserter(rows));
  }
  if (!rows.empty()) store.upsert_cache_entries(rows).ignore();
}

Result<uint64_t> FileHashCache::forget(db::Database& store, const std::vector<std::string>& paths,
                                       std::chrono::nanoseconds pause, const std::stop_token& stop) {
  constexpr std::size_t kRowsATurn = 100;
  // Memory comes first, so when the store fails the entries are already gone here. Then 250 paths
  // take three turns of 100, 100 and 50 rows. A requested stop doesn't skip any of them.
  for (const std::string& path : paths) size_ -= part_of(path).lock_anyway()->entries.erase(path);
  uint64_t deleted = 0;
  for (std::size_t first = 0; first < paths.size(); first += kRowsATurn) {
    const auto begin = paths.begin() + static_cast<std::ptrdiff_t>(first);
    const auto end = paths.begin() + static_cast<std::ptrdiff_t>(std::min(first + kRowsATurn, paths.size()));
    deleted += TRY(store.delete_cache_entries({begin, end}));
    system_clock().wait(stop, pause);
  }
  return deleted;
}

Result<PruneCounts> FileHashCache::prune(db::Database& store, uint64_t limit, std::chrono::nanoseconds pause,
                                         std::stop_token stop) {
  constexpr int64_t kPage = 500;
  // Queued rows must be in the store first, since everything below looks only there.
  save(store);
  PruneCounts counts;
  for (int64_t last_row = 0; !stop.stop_requested();) {
    const auto page = TRY(store.cache_paths_after(last_row, kPage));
    if (page.empty()) break;
    // The next page begins behind this row number, so deleting rows of this page can't make it
    // skip others.
    last_row = page.back().first;
    std::vector<std::string> gone;
    for (const auto& [row, path] : page) {
      if (is_gone(path)) gone.push_back(path);
    }
    counts.gone += TRY(forget(store, gone, pause, stop));
    system_clock().wait(stop, pause);
  }
  while (!stop.stop_requested()) {
    const uint64_t count = TRY(store.cache_count());
    if (count <= limit) break;
    // At most 500 a round: 700 too many are taken as 500 and then 200, with a new count before
    // each round.
    const auto excess = static_cast<int64_t>(std::min<uint64_t>(count - limit, kPage));
    const auto oldest = TRY(store.oldest_cache_paths(excess));
    // Without this, a count above the limit with no paths to delete would repeat for ever.
    if (oldest.empty()) break;
    counts.forgotten += TRY(forget(store, oldest, pause, stop));
  }
  counts.kept = TRY(store.cache_count());
  return counts;
}

void keep_pruned(Tasks& tasks, std::shared_ptr<FileHashCache> cache, std::shared_ptr<db::Database> store) {
  const Result<> started = tasks.start("cache-prune", [cache, store](const std::stop_token& stop) {
    // The first wait is three minutes, later ones twelve hours; a wait that returns false ends the
    // task. The captured pointers keep the cache and the store alive until then.
    for (auto pause = std::chrono::seconds(3min); system_clock().wait(stop, pause); pause = 12h) {
      const auto begin = std::chrono::steady_clock::now();
      const Result<PruneCounts> counts = cache->prune(*store, FileHashCache::kMostEntries, 50ms, stop);
      const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - begin;
      if (counts.ok()) {
        logging::info("File hash cache cleaned in {:.0f} s: {} files gone and {} oldest forgotten, {} kept",
                      taken.count(), counts->gone, counts->forgotten, counts->kept);
      } else {
        // Most likely its index has a damaged page, and then nothing is saved either.
        logging::warn("The file hash cache can't be cleaned, and begins anew: {}", counts.error().message);
        // Only the store's table is replaced; the entries in memory go on answering lookups.
        store->make_file_cache_anew().ignore();
      }
    }
  });
  if (!started.ok()) {
    logging::warn("The file hash cache will not be cleaned: {}", started.error().display());
  }
}

}  // namespace engine

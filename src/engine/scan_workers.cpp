/*
 * Worker threads cut the waiting files into chunks, scan them without holding the lock, and mark
 * them finished. A chunk stays in chunks_ from its making until next() fetches it from the front,
 * so results keep the order of the files whichever thread ends first. Files that a scan leaves
 * over return as chunks of one. One condition wakes workers for work or room, the other wakes
 * next() for results or the end.
 */
#include "engine/scan_workers.h"

#include <algorithm>
#include <thread>

#include "platform/thread_priority.h"

namespace engine {

namespace {

constexpr uint64_t kMostInChunk = 64;
constexpr std::size_t kMostChunksAhead = 256;
constexpr std::size_t kMostDigestsAhead = 50'000;

unsigned processors() {
  static const unsigned count = std::max(1u, std::thread::hardware_concurrency());
  return count;
}

}  // namespace

Result<> ScanWorkers::start() {
  for (unsigned running = 0; running < processors(); ++running) {
    const Result<> started = threads_.start("scan", [this](const std::stop_token& stop) { work(stop); });
    if (!started.ok()) return running > 0 ? Result<>() : started;
  }
  return {};
}

void ScanWorkers::add(FoundFiles files) {
  // new_chunk() takes a file from the front group without asking whether it has one, so no empty
  // group may get in.
  if (files.count() == 0) return;
  const std::lock_guard lock(mutex_);
  waiting_count_ += files.count();
  waiting_.push_back(std::move(files));
  more_to_do_.notify_all();
}

void ScanWorkers::end() {
  const std::lock_guard lock(mutex_);
  ended_ = true;
  more_to_do_.notify_all();
  chunk_finished_.notify_one();
}

std::vector<ScannedFile> ScanWorkers::next(std::stop_token stop) {
  std::unique_lock lock(mutex_);
  const auto ready = [&] {
    if (chunks_.empty()) return ended_ && waiting_.empty();
    return chunks_.front()->finished;
  };
  if (!chunk_finished_.wait(lock, stop, ready) || stop.stop_requested() || chunks_.empty()) return {};
  std::vector<ScannedFile> files = std::move(chunks_.front()->files);
  chunks_.pop_front();
  for (const ScannedFile& file : files) digests_ -= file.result.archive_entries.size();
  lock.unlock();
  more_to_do_.notify_all();
  return files;
}

std::shared_ptr<ScanWorkers::Chunk> ScanWorkers::next_chunk(const std::stop_token& stop) {
  std::unique_lock lock(mutex_);
  const auto ready = [&] {
    // No limit holds these back: the front chunk may be among them, and until it is finished
    // next() can't make room.
    if (!split_off_.empty()) return true;
    // A running scan may still split files off, so workers stay until scanning_ is 0.
    if (waiting_.empty()) return ended_ && scanning_ == 0;
    return chunks_.size() < kMostChunksAhead && digests_ < kMostDigestsAhead;
  };
  if (!more_to_do_.wait(lock, stop, ready)) return nullptr;
  if (split_off_.empty() && waiting_.empty()) return nullptr;
  ++scanning_;
  if (split_off_.empty()) return new_chunk();
  const auto chunk = std::move(split_off_.front());
  split_off_.pop_front();
  return chunk;
}

/// With the lock held.
std::shared_ptr<ScanWorkers::Chunk> ScanWorkers::new_chunk() {
  // With 8 processors, 1000 waiting files give 125, cut to 64; 80 give 10; 5 give 0, raised to 1.
  const uint64_t size = std::clamp<uint64_t>(waiting_count_ / processors(), 1, kMostInChunk);
  const auto chunk = std::make_shared<Chunk>();
  chunk->files.reserve(size);
  while (!waiting_.empty() && chunk->files.size() < size) {
    chunk->files.push_back({waiting_.front().take().value(), {}});
    if (waiting_.front().count() == 0) waiting_.pop_front();
  }
  waiting_count_ -= chunk->files.size();
  chunk->first = std::exchange(taken_, taken_ + chunk->files.size());
  chunks_.push_back(chunk);
  return chunk;
}

void ScanWorkers::split(const std::shared_ptr<Chunk>& chunk, std::size_t left) {
  std::vector<std::shared_ptr<Chunk>> alone;
  for (std::size_t place = left; place < chunk->files.size(); ++place) {
    alone.push_back(std::make_shared<Chunk>());
    alone.back()->files.push_back(std::move(chunk->files[place]));
    alone.back()->first = chunk->first + place;
  }
  chunk->files.resize(left);
  const std::lock_guard lock(mutex_);
  // Directly behind their old chunk, which keeps the files in order. It is still in the queue, as
  // it isn't finished yet.
  chunks_.insert(std::ranges::find(chunks_, chunk) + 1, alone.begin(), alone.end());
  split_off_.insert(split_off_.end(), alone.begin(), alone.end());
  more_to_do_.notify_all();
}

void ScanWorkers::work(const std::stop_token& stop) {
  platform::let_others_go_first();
  while (const auto chunk = next_chunk(stop)) {
    const std::size_t scanned = scan_(chunk->files, chunk->first, stop);
    if (scanned < chunk->files.size()) {
      // When none was scanned, the first file stays here and is tried again alone; the others go
      // to whichever thread is free.
      split(chunk, std::max<std::size_t>(scanned, 1));
      if (scanned == 0) scan_(chunk->files, chunk->first, stop);
    }
    if (stop.stop_requested()) return;
    // Added before the chunk is marked finished, or next() could subtract them first and take the
    // unsigned count below 0.
    for (const ScannedFile& file : chunk->files) digests_ += file.result.archive_entries.size();
    const std::lock_guard lock(mutex_);
    if (--scanning_ == 0 && ended_) more_to_do_.notify_all();
    chunk->finished = true;
    if (!chunks_.empty() && chunks_.front() == chunk) chunk_finished_.notify_one();
  }
}

}  // namespace engine

#include "engine/scan_workers.h"

#include <algorithm>
#include <thread>

#include "platform/thread_priority.h"

namespace engine {

namespace {

constexpr std::size_t kChunk = 64;
constexpr std::size_t kMostChunksAhead = 256;
constexpr std::size_t kMostDigestsAhead = 50'000;

}  // namespace

Result<> ScanWorkers::start() {
  const unsigned wanted = std::max(1u, std::thread::hardware_concurrency());
  for (unsigned running = 0; running < wanted; ++running) {
    const Result<> started = threads_.start("scan", [this](const std::stop_token& stop) { work(stop); });
    if (!started.ok()) return running > 0 ? Result<>() : started;
  }
  return {};
}

void ScanWorkers::add(FoundFiles files) {
  if (files.count() == 0) return;
  const std::lock_guard lock(mutex_);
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
  const auto chunk = std::make_shared<Chunk>();
  chunk->files.reserve(kChunk);
  std::unique_lock lock(mutex_);
  const auto ready = [&] {
    if (waiting_.empty()) return ended_;
    return chunks_.size() < kMostChunksAhead && digests_ < kMostDigestsAhead;
  };
  if (!more_to_do_.wait(lock, stop, ready)) return nullptr;
  while (!waiting_.empty() && chunk->files.size() < kChunk) {
    chunk->files.push_back({waiting_.front().take().value(), {}});
    if (waiting_.front().count() == 0) waiting_.pop_front();
  }
  if (chunk->files.empty()) return nullptr;
  chunk->first = std::exchange(taken_, taken_ + chunk->files.size());
  chunks_.push_back(chunk);
  return chunk;
}

void ScanWorkers::work(const std::stop_token& stop) {
  platform::let_others_go_first();
  while (const auto chunk = next_chunk(stop)) {
    scan_(chunk->files, chunk->first, stop);
    if (stop.stop_requested()) return;
    for (const ScannedFile& file : chunk->files) digests_ += file.result.archive_entries.size();
    const std::lock_guard lock(mutex_);
    chunk->finished = true;
    if (!chunks_.empty() && chunks_.front() == chunk) chunk_finished_.notify_one();
  }
}

}  // namespace engine

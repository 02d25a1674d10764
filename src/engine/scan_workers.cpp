#include "engine/scan_workers.h"

#include <algorithm>
#include <thread>

#include "base/panic.h"
#include "platform/thread_priority.h"

namespace engine {

namespace {

constexpr std::size_t kChunk = 64;
constexpr std::size_t kMostChunksAhead = 128;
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

std::vector<ScannedFile> ScanWorkers::next(std::stop_token stop) {
  std::unique_lock lock(mutex_);
  const auto ready = [&] {
    if (chunks_.empty()) return read_ == files_.count();
    return chunks_.front()->finished == chunks_.front()->size;
  };
  if (!chunk_finished_.wait(lock, stop, ready) || stop.stop_requested() || chunks_.empty()) return {};
  std::vector<ScannedFile> files = std::move(chunks_.front()->files);
  chunks_.pop_front();
  for (const ScannedFile& file : files) digests_ -= file.result.archive_entries.size();
  lock.unlock();
  more_room_.notify_all();
  return files;
}

std::shared_ptr<ScanWorkers::Chunk> ScanWorkers::read_chunk() {
  const auto chunk = std::make_shared<Chunk>();
  chunk->files.reserve(kChunk);
  while (chunk->files.size() < kChunk) {
    auto path = files_.take();
    if (!path) break;
    chunk->files.push_back({std::move(*path), {}});
  }
  chunk->size = chunk->files.size();
  chunk->first = std::exchange(read_, read_ + chunk->size);
  return chunk;
}

std::shared_ptr<ScanWorkers::Chunk> ScanWorkers::next_chunk(const std::stop_token& stop) {
  std::unique_lock lock(mutex_);
  const auto all_begun = [&] { return chunks_.empty() || chunks_.back()->begun >= chunks_.back()->size; };
  if (all_begun()) {
    const auto room = [&] { return chunks_.size() < kMostChunksAhead && digests_ < kMostDigestsAhead; };
    if (!more_room_.wait(lock, stop, room)) return nullptr;
    // Another worker may have brought the next chunk meanwhile.
    if (all_begun()) {
      if (read_ == files_.count()) return nullptr;
      chunks_.push_back(read_chunk());
    }
  }
  return chunks_.back();
}

void ScanWorkers::work(const std::stop_token& stop) {
  platform::let_others_go_first();
  while (const auto chunk = next_chunk(stop)) {
    for (std::size_t at = chunk->begun++; at < chunk->size; at = chunk->begun++) {
      if (stop.stop_requested()) return;
      scan(chunk->files[at], chunk->first + at, stop);
      finish_one_of(*chunk);
    }
  }
}

void ScanWorkers::scan(ScannedFile& file, uint64_t number, const std::stop_token& stop) {
  try {
    file.result = scan_(file.path, number, stop);
  } catch (...) {
    report_panic();  // one file must not keep the others from their results
    file.result = {.not_checked = true};
  }
  digests_ += file.result.archive_entries.size();
}

void ScanWorkers::finish_one_of(Chunk& chunk) {
  if (++chunk.finished < chunk.size) return;
  const std::lock_guard lock(mutex_);
  if (!chunks_.empty() && chunks_.front().get() == &chunk) chunk_finished_.notify_one();
}

}  // namespace engine

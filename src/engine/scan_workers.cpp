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
    if (chunks_.empty()) return begun_ == files_.count();
    return chunks_.front().finished == chunks_.front().files.size();
  };
  if (!chunk_finished_.wait(lock, stop, ready) || stop.stop_requested() || chunks_.empty()) return {};
  std::vector<ScannedFile> files = std::move(chunks_.front().files);
  chunks_.pop_front();
  for (const ScannedFile& file : files) digests_ -= file.result.archive_entries.size();
  lock.unlock();
  more_room_.notify_all();
  return files;
}

ScanWorkers::Chunk ScanWorkers::read_chunk() {
  Chunk chunk;
  chunk.files.reserve(kChunk);
  while (chunk.files.size() < kChunk) {
    auto path = files_.take();
    if (!path) break;
    chunk.files.push_back({std::move(*path), {}});
  }
  return chunk;
}

bool ScanWorkers::next_turn(Turn& turn, const std::stop_token& stop) {
  std::unique_lock lock(mutex_);
  if (turn.chunk != nullptr) {
    digests_ += turn.file->result.archive_entries.size();
    const bool is_last = ++turn.chunk->finished == turn.chunk->files.size();
    if (is_last && turn.chunk == &chunks_.front()) chunk_finished_.notify_one();
  }
  if (chunks_.empty() || chunks_.back().begun == chunks_.back().files.size()) {
    const auto room = [&] { return chunks_.size() < kMostChunksAhead && digests_ < kMostDigestsAhead; };
    if (!more_room_.wait(lock, stop, room)) return false;
    // Another worker may have brought the next chunk meanwhile.
    if (chunks_.empty() || chunks_.back().begun == chunks_.back().files.size()) {
      if (begun_ == files_.count()) return false;
      chunks_.push_back(read_chunk());
    }
  }
  Chunk& chunk = chunks_.back();
  turn = {&chunk, &chunk.files[chunk.begun++], begun_++};
  return true;
}

void ScanWorkers::work(const std::stop_token& stop) {
  platform::let_others_go_first();
  for (Turn turn; !stop.stop_requested() && next_turn(turn, stop);) {
    try {
      turn.file->result = scan_(turn.file->path, turn.number, stop);
    } catch (...) {
      report_panic();  // one file must not keep the others from their results
      turn.file->result = {.not_checked = true};
    }
  }
}

}  // namespace engine

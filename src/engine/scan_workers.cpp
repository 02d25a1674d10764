#include "engine/scan_workers.h"

#include <algorithm>
#include <thread>

#include "base/panic.h"

namespace engine {

namespace {

constexpr std::size_t kMostFilesAhead = 8192;
constexpr std::size_t kMostDigestsAhead = 50'000;

}  // namespace

ScanWorkers::ScanWorkers(FoundFiles& files, Scan scan) : files_(files), scan_(std::move(scan)) {}

Result<> ScanWorkers::start() {
  const unsigned wanted = std::max(1u, std::thread::hardware_concurrency());
  for (unsigned running = 0; running < wanted; ++running) {
    const Result<> started = threads_.start("scan", [this](const std::stop_token& stop) { work(stop); });
    if (!started.ok()) return running > 0 ? Result<>() : started;
  }
  return {};
}

std::vector<ScannedFile> ScanWorkers::next(std::stop_token stop) {
  std::vector<ScannedFile> ready;
  std::unique_lock lock(mutex_);
  const auto all_done = [&] { return places_.empty() && taken_ == files_.count(); };
  const bool some = first_ready_.wait(
      lock, stop, [&] { return all_done() || (!places_.empty() && places_.front().ready); });
  if (!some || stop.stop_requested()) return ready;
  while (!places_.empty() && places_.front().ready) {
    digests_ -= places_.front().file.result.archive_entries.size();
    ready.push_back(std::move(places_.front().file));
    places_.pop_front();
  }
  lock.unlock();
  more_room_.notify_all();
  return ready;
}

std::optional<std::pair<ScanWorkers::Place*, uint64_t>> ScanWorkers::take(const std::stop_token& stop) {
  std::unique_lock lock(mutex_);
  const auto room = [&] { return places_.size() < kMostFilesAhead && digests_ < kMostDigestsAhead; };
  if (!more_room_.wait(lock, stop, room)) return std::nullopt;
  auto path = files_.take();
  if (!path) return std::nullopt;
  Place& place = places_.emplace_back();  // stays where it is while others come and go at the ends
  place.file.path = std::move(*path);
  return std::pair(&place, taken_++);
}

void ScanWorkers::finish(Place& place) {
  const std::lock_guard lock(mutex_);
  place.ready = true;
  digests_ += place.file.result.archive_entries.size();
  if (&place == &places_.front()) first_ready_.notify_one();
}

void ScanWorkers::work(const std::stop_token& stop) {
  while (!stop.stop_requested()) {
    const auto taken = take(stop);
    if (!taken) return;
    const auto& [place, number] = *taken;
    try {
      place->file.result = scan_(place->file.path, number, stop);
    } catch (...) {
      report_panic();  // one file must not keep the others from their results
      place->file.result = {.not_checked = true};
    }
    finish(*place);
  }
}

}  // namespace engine

#include "quarantine/vault_content.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <fmt/format.h>
#include <functional>
#include <mutex>
#include <span>
#include <stop_token>
#include <vector>

#include "base/clock.h"
#include "base/hasher.h"
#include "base/tasks.h"
#include "quarantine/vault_failure.h"

namespace quarantine::vault_content {

namespace {

constexpr std::size_t kPiece = 256 * 1024;
/// How many pieces may wait for a slower one of the workers.
constexpr std::size_t kAhead = 32;
/// The disk gets its work early, not all at the end.
constexpr auto kFlushEvery = std::chrono::milliseconds(50);
/// More under one nonce would give the cipher's secrets away.
constexpr uint64_t kLargest = (uint64_t{1} << 36) - 32;

/// Work on every piece in its order, on a thread beside the one that makes the pieces. Ends at the first
/// failure.
class Beside {
 public:
  using Work = std::function<Result<>(std::string_view piece)>;

  explicit Beside(Work work) : work_(std::move(work)) {
    has_thread_ = thread_.start("vault", [this](std::stop_token stop) { work_off(stop); }).ok();
  }

  /// The piece must stay as it is until kAhead others were added behind it.
  Result<> add(std::string_view piece) {
    if (!has_thread_) return work_(piece);
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] { return pieces_.size() < kAhead; });
    pieces_.push_back(piece);
    changed_.notify_all();
    return outcome_;
  }

  Result<> finish() {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] { return pieces_.empty(); });
    return outcome_;
  }

 private:
  void work_off(std::stop_token stop) {
    std::unique_lock lock(mutex_);
    while (changed_.wait(lock, stop, [&] { return !pieces_.empty(); })) {
      if (outcome_.ok()) {
        const std::string_view piece = pieces_.front();
        lock.unlock();
        Result<> outcome = work_(piece);
        lock.lock();
        outcome_ = std::move(outcome);
      }
      pieces_.pop_front();
      changed_.notify_all();
    }
  }

  const Work work_;
  std::mutex mutex_;
  std::condition_variable_any changed_;
  std::deque<std::string_view> pieces_;  // the first one is being worked on
  Result<> outcome_;
  bool has_thread_ = false;
  Tasks thread_;  // ends before what it uses
};

struct Failures {
  std::string_view reading, writing;
};

/// Sends exactly `size` bytes through the cipher and digests what goes in and what comes out. Digests and
/// disk take longer than the cipher, so each has its own thread.
Result<> send_through(cipher::Stream& cipher, const OpenFile& from, uint64_t size, const OpenFile& into,
                      hasher::Sha256& before, hasher::Sha256& after, const Failures& failures) {
  struct Buffers {
    std::vector<char> in, out;
  };
  std::array<Buffers, kAhead + 1> ring;
  const auto digest_into = [](hasher::Sha256& digest) {
    return [&digest](std::string_view piece) {
      digest.update(piece);
      return Result<>();
    };
  };
  Beside digest_before(digest_into(before));
  Beside digest_after(digest_into(after));
  Beside write(
      [&](std::string_view piece) { return or_tell(failures.writing, files::write_all(into, piece)); });
  Result<> flushed;
  Tasks flusher;
  const auto flush_on_the_way = [&](std::stop_token stop) {
    while (flushed.ok() && system_clock().wait(stop, kFlushEvery))
      flushed = or_tell(failures.writing, files::flush(into));
  };
  flusher.start("vault", flush_on_the_way).ignore();  // without it the last flush takes longer

  for (std::size_t turn = 0; size > 0; ++turn) {
    auto& [in, out] = ring[turn % ring.size()];
    in.resize(static_cast<std::size_t>(std::min<uint64_t>(size, kPiece)));
    out.resize(in.size());
    const std::size_t count = TRY(or_tell(failures.reading, files::read_piece(from, in)));
    if (count < in.size()) return error::quarantine(fmt::format("{}: it became shorter", failures.reading));
    cipher.update({in.data(), count}, out.data());
    TRY(digest_before.add({in.data(), count}));
    TRY(digest_after.add({out.data(), count}));
    TRY(write.add({out.data(), count}));
    size -= count;
  }
  TRY(digest_before.finish());
  TRY(digest_after.finish());
  TRY(write.finish());
  flusher.stop();
  return flushed;
}

std::string_view text_of(const cipher::Tag& tag) {
  return {reinterpret_cast<const char*>(tag.data()), tag.size()};
}

}  // namespace

Result<Digests> seal(const OpenFile& source, uint64_t size, const OpenFile& sealed, const cipher::Key& key,
                     const cipher::Nonce& nonce) {
  if (size > kLargest) return error::quarantine("Encryption failed: the file is larger than 64 GiB");
  constexpr std::string_view kWriting = "Failed to write vault file";
  cipher::Stream cipher = cipher::Stream::sealer(key, nonce);
  hasher::Sha256 plain_digest, sealed_digest;
  TRY(send_through(cipher, source, size, sealed, plain_digest, sealed_digest,
                   {"Failed to read file for quarantine", kWriting}));

  const cipher::Tag tag = cipher.tag();
  sealed_digest.update(text_of(tag));
  TRY(or_tell(kWriting, files::write_all(sealed, text_of(tag))));
  return Digests{.plain = plain_digest.finish(), .sealed = sealed_digest.finish()};
}

Result<std::optional<std::string>> open(const OpenFile& sealed, std::string_view expected,
                                        const OpenFile& target, const cipher::Key& key,
                                        const cipher::Nonce& nonce) {
  const AppError altered = error::quarantine("Vault file integrity check failed — file may be tampered");
  constexpr std::string_view kReading = "Failed to read vault file";
  cipher::Tag tag;
  const uint64_t whole = TRY(or_tell(kReading, files::facts(sealed))).size;
  if (whole < tag.size() || whole - tag.size() > kLargest) return altered;
  cipher::Stream cipher = cipher::Stream::opener(key, nonce);
  hasher::Sha256 sealed_digest, plain_digest;
  TRY(send_through(cipher, sealed, whole - tag.size(), target, sealed_digest, plain_digest,
                   {kReading, "Failed to write restored file"}));

  const std::span<char> tag_bytes(reinterpret_cast<char*>(tag.data()), tag.size());
  TRY(or_tell(kReading, files::read_piece(sealed, tag_bytes)));
  sealed_digest.update(text_of(tag));
  if (sealed_digest.finish() != expected) return altered;
  if (!cipher.verify(tag)) return std::optional<std::string>();
  return std::optional(plain_digest.finish());
}

}  // namespace quarantine::vault_content

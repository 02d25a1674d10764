/*
 * Encrypts a file into the vault and decrypts it back, piece by piece, while SHA-256 digests of
 * what goes in and what comes out are computed on other threads. seal writes the ciphertext and
 * then the cipher's tag; open relies on that layout, and compares the digest of the whole sealed
 * file before it verifies the tag. Both checks come after the content has been written, so the
 * target may be used only once open has succeeded.
 */
#include "engine/vault_content.h"

#include <algorithm>
#include <array>
#include <future>
#include <memory>
#include <span>
#include <vector>

#include "base/tasks.h"
#include "engine/hasher.h"
#include "engine/vault_failure.h"

namespace engine::vault_content {

namespace {

constexpr std::size_t kPiece = 1024 * 1024;
/// More under one nonce would give the cipher's secrets away.
constexpr uint64_t kLargest = (uint64_t{1} << 36) - 32;

/// A digest that is computed beside the other work on the content: it takes longer than the cipher.
class DigestBeside {
 public:
  explicit DigestBeside(Tasks& threads) : threads_(threads) {}
  // A running task holds `this` and a view of the caller's buffer, so it must end before either
  // goes away.
  ~DigestBeside() {
    if (busy_.valid()) busy_.wait();
  }
  DigestBeside(const DigestBeside&) = delete;

  /// Waits for the piece before. This one must stay as it is until the next call has returned.
  void update(std::string_view piece) {
    wait();
    // Shared between the thread and the fallback below: when no thread takes the task, the piece
    // is digested right here, and the future becomes ready all the same.
    const auto task = std::make_shared<std::packaged_task<void()>>([this, piece] { digest_.update(piece); });
    busy_ = task->get_future();
    if (!threads_.run([task] { (*task)(); }).ok()) (*task)();
  }

  std::string finish() {
    wait();
    return digest_.finish();
  }

 private:
  void wait() {
    // get leaves the future invalid, so that another wait returns at once, and it passes on an
    // exception from the task.
    if (busy_.valid()) busy_.get();
  }

  Tasks& threads_;
  hasher::Sha256 digest_;
  std::future<void> busy_;
};

/// Sends files through a cipher and digests what goes in and what comes out.
class Passage {
 public:
  explicit Passage(cipher::Stream cipher) : cipher_(std::move(cipher)) {}

  struct Failures {
    std::string_view reading, writing;
  };

  /// Exactly `size` bytes.
  Result<> send(const OpenFile& from, uint64_t size, const OpenFile& into, const Failures& failures) {
    // While the digests still read one pair of buffers, the other one is filled.
    for (std::size_t turn = 0; size > 0; ++turn) {
      // Turn 0 fills pair 0, turn 1 pair 1, and turn 2 pair 0 again. By then the updates of turn 1
      // have waited for the digests of turn 0, so nothing reads the buffers that are resized here.
      std::vector<char>& in = in_[turn % 2];
      std::vector<char>& out = out_[turn % 2];
      const std::size_t wanted = static_cast<std::size_t>(std::min<uint64_t>(size, kPiece));
      in.resize(wanted);
      out.resize(wanted);
      const std::size_t count = TRY(or_tell(failures.reading, files::read_piece(from, in)));
      if (count < wanted) return error::quarantine(fmt::format("{}: it became shorter", failures.reading));
      cipher_.update({in.data(), count}, out.data());
      before_.update({in.data(), count});
      after_.update({out.data(), count});
      TRY(or_tell(failures.writing, files::write_all(into, {out.data(), count})));
      size -= count;
    }
    return {};
  }

  cipher::Stream& cipher() { return cipher_; }
  DigestBeside& before() { return before_; }
  DigestBeside& after() { return after_; }

 private:
  cipher::Stream cipher_;
  std::array<std::vector<char>, 2> in_, out_;
  Tasks threads_;
  // Declared behind the buffers and the threads, and so destroyed before them: when send returns
  // early, the digests wait here for tasks that still read the buffers.
  DigestBeside before_{threads_}, after_{threads_};
};

std::string_view text_of(const cipher::Tag& tag) {
  return {reinterpret_cast<const char*>(tag.data()), tag.size()};
}

}  // namespace

Result<Digests> seal(const OpenFile& source, uint64_t size, const OpenFile& sealed, const cipher::Key& key,
                     const cipher::Nonce& nonce) {
  if (size > kLargest) return error::quarantine("Encryption failed: the file is larger than 64 GiB");
  constexpr std::string_view kWriting = "Failed to write vault file";
  Passage passage(cipher::Stream::sealer(key, nonce));
  TRY(passage.send(source, size, sealed, {"Failed to read file for quarantine", kWriting}));

  const cipher::Tag tag = passage.cipher().tag();
  // The tag belongs to the sealed digest, which thus covers the whole vault file. It must stay
  // unchanged until finish has waited for it.
  passage.after().update(text_of(tag));
  TRY(or_tell(kWriting, files::write_all(sealed, text_of(tag))));
  return Digests{.plain = passage.before().finish(), .sealed = passage.after().finish()};
}

Result<std::string> open(const OpenFile& sealed, std::string_view expected, const OpenFile& target,
                         const cipher::Key& key, const cipher::Nonce& nonce) {
  const AppError altered = error::quarantine("Vault file integrity check failed — file may be tampered");
  constexpr std::string_view kReading = "Failed to read vault file";
  cipher::Tag tag;
  const uint64_t whole = TRY(or_tell(kReading, files::facts(sealed))).size;
  // The first test also keeps the subtraction in the second from wrapping around when the file is
  // shorter than a tag.
  if (whole < tag.size() || whole - tag.size() > kLargest) return altered;
  Passage passage(cipher::Stream::opener(key, nonce));
  TRY(passage.send(sealed, whole - tag.size(), target, {kReading, "Failed to write restored file"}));

  const std::span<char> tag_bytes(reinterpret_cast<char*>(tag.data()), tag.size());
  // send has consumed exactly the bytes before the tag, so reading goes on where the tag begins.
  TRY(or_tell(kReading, files::read_piece(sealed, tag_bytes)));
  passage.before().update(text_of(tag));
  if (passage.before().finish() != expected) return altered;
  // The digest has matched, so the sealed bytes are the expected ones, and a tag that fails now
  // points to the key or the nonce.
  if (!passage.cipher().verify(tag))
    return error::quarantine("Decryption failed: the key or the nonce is another one");
  return passage.after().finish();
}

}  // namespace engine::vault_content

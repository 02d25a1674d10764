// Measures how long a file takes into quarantine, against copying it through the same cipher and flushing the
// copy: vault FOLDER
#include "quarantine/vault.h"

#include "base/cipher.h"
#include "base/hasher.h"
#include "runs.h"

namespace {

constexpr std::size_t kPiece = 1 << 20;
// 1024 pieces of 1 MiB make the 1 GiB that the result names. kPieces may not exceed kPiece, as
// write_file uses the piece's number as an index into it.
constexpr int kPieces = 1024;
constexpr int kRuns = 5;
constexpr double kMemoryAim = 64;  // MiB

std::string write_file(const std::filesystem::path& path) {
  const OpenFile file = files::create_new(path).value();
  hasher::Sha256 digest;
  std::string piece(kPiece, 'x');
  for (int i = 0; i < kPieces; ++i) {
    // One more byte turns to y each time, so no two pieces are equal: the first has one y, the
    // last has 1024.
    piece[i] = 'y';
    digest.update(piece);
    files::write_all(file, piece).value();
  }
  // Done here, so that writing the original out doesn't fall into the first timed run.
  files::flush(file).value();
  return digest.finish();
}

void copy_through_cipher(const std::filesystem::path& from, const std::filesystem::path& to) {
  const OpenFile source = files::open_regular(from).value();
  const OpenFile copy = files::create_new(to).value();
  cipher::Stream cipher = cipher::Stream::sealer(cipher::random_key(), cipher::random_nonce());
  std::string in(kPiece, '\0'), out(kPiece, '\0');
  // A count of 0 ends the loop. The last piece may be shorter than the buffer, so only count bytes
  // go on.
  while (const std::size_t count = files::read_piece(source, in).value()) {
    cipher.update({in.data(), count}, out.data());
    files::write_all(copy, {out.data(), count}).value();
  }
  files::flush(copy).value();
}

}  // namespace

int main(int, char** arguments) {
  const std::filesystem::path folder = arguments[1];
  const std::filesystem::path original = folder / "original", file = folder / "file", copy = folder / "copy";
  const std::string sha256 = write_file(original);
  quarantine::QuarantineVault vault(folder / "data");
  std::vector<double> ours, yardstick;
  for (int run = 0; run < kRuns; ++run) {
    yardstick.push_back(milliseconds([&] { copy_through_cipher(original, copy); }));
    std::filesystem::remove(copy);
    // A second name for the same data spares another gigabyte of writing. It throws when the name
    // is taken, so from the second run on it relies on the vault having removed it, while the
    // original stays.
    std::filesystem::create_hard_link(original, file);
    ours.push_back(milliseconds([&] {
      (void)vault.quarantine_verified(*quarantine::SourceFile::hold(file), "item", sha256).value();
    }));
    // Outside the timing, this frees the id and the disk space for the next run.
    vault.delete_file("item").value();
  }
  std::filesystem::remove(original);
  fmt::print("1 GiB into quarantine: {:.2f} ({:.0f} ms, {:.0f} ms)\n", fastest(ours) / fastest(yardstick),
             fastest(ours), fastest(yardstick));
  print_memory(kMemoryAim);
}

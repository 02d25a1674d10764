// Measures how long a folder's backup takes, against copying its files plainly and flushing each copy:
// backups FOLDER
#include "backups/backup_manager.h"
#include "base/files.h"
#include "runs.h"

namespace {

namespace fs = std::filesystem;

constexpr int kFiles = 102;  // of 10 MiB: 1 GiB
constexpr std::size_t kPiece = 1 << 20;
constexpr int kRuns = 3;
constexpr double kMemoryAim = 64;  // MiB

void write_files(const fs::path& folder) {
  // Flushed per file below, so that writing the originals doesn't run on into the first timed
  // copy.
  fs::create_directories(folder);
  std::string piece(kPiece, 'x');
  for (int number = 0; number < kFiles; ++number) {
    const OpenFile file = files::create_new(folder / fmt::format("{}.raw", number)).value();
    for (int i = 0; i < 10; ++i) {
      // Bytes 0 to i hold this file's number, and the rest of the first ten still hold the
      // previous one's, so no two pieces are alike: piece 1 of file 3 begins 3, 3, 2, 2.
      piece[i] = static_cast<char>(number);
      files::write_all(file, piece).value();
    }
    files::flush(file).value();
  }
}

void copy_plainly(const fs::path& from, const fs::path& to) {
  fs::create_directories(to);
  std::string piece(kPiece, '\0');
  for (const auto& entry : fs::directory_iterator(from)) {
    const OpenFile source = files::open_regular(entry.path()).value();
    const OpenFile copy = files::create_new(to / entry.path().filename()).value();
    // A count of 0 ends the file. The last piece may be short, so only `count` bytes of the buffer
    // are written.
    while (const std::size_t count = files::read_piece(source, piece).value())
      files::write_all(copy, {piece.data(), count}).value();
    files::flush(copy).value();
  }
}

}  // namespace

int main(int, char** arguments) {
  const fs::path folder = arguments[1];
  const fs::path originals = folder / "originals", copies = folder / "copies", data = folder / "backup-data";
  write_files(originals);
  std::vector<double> ours, yardstick;
  for (int run = 0; run < kRuns; ++run) {
    yardstick.push_back(milliseconds([&] { copy_plainly(originals, copies); }));
    // Both removals lie outside the timed work, and each run starts without a target.
    fs::remove_all(copies);
    ours.push_back(milliseconds(
        [&] { (void)backups::BackupManager(data).backup_directory(originals, std::stop_token()).value(); }));
    fs::remove_all(data);
  }
  fs::remove_all(originals);
  // Above 1, the backup is slower than plain copying: 1,500 ms against 1,000 ms gives 1.50.
  fmt::print("1 GiB of files backed up: {:.2f} ({:.0f} ms, {:.0f} ms)\n", fastest(ours) / fastest(yardstick),
             fastest(ours), fastest(yardstick));
  // The peak is that of the whole process, plain copying included.
  print_memory(kMemoryAim);
}

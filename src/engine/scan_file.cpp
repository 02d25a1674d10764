#include "engine/scan_file.h"

#include <algorithm>
#include <memory>
#include <thread>

#include "base/ids.h"
#include "base/md5_lanes.h"
#include "base/panic.h"
#include "engine/archive.h"
#include "engine/examination.h"
#include "engine/path_rules.h"
#include "platform/read_ahead.h"

namespace engine {

namespace {

/// One file must not keep the others from their results.
template <class Scan>
void on_its_own(ScannedFile& file, Scan scan) {
  try {
    scan(file);
  } catch (...) {
    report_panic();
    file.result = {.not_checked = true};
    file.is_scanned = true;
  }
}

/// A file that was opened, and whose digests nobody knows yet.
struct Begun {
  ScannedFile& file;
  Examination examination;
};

/// Nothing for a file whose examination was cut short.
void take_result(Begun& begun, const std::stop_token& stop) {
  if (stop.stop_requested()) return;
  begun.file.result = begun.examination.result();
  begun.file.is_scanned = true;
}

/// Small files, read one after the other until there are enough to digest them together. Those that the disk
/// must fetch come last, all at once.
class SmallFiles {
 public:
  explicit SmallFiles(const std::stop_token& stop) : stop_(stop) {}

  /// Its result comes later.
  void take(Begun begun) {
    if (!platform::read_ahead(begun.examination.file())) return read(std::move(begun));
    fetched_.push_back(std::move(begun));
    if (fetched_.size() >= most_fetched()) read_fetched();
  }

  /// Gives all of them their results, unless the scan is stopped.
  void finish() {
    read_fetched();
    examine_read();
  }

 private:
  void read_fetched() {
    for (Begun& begun : fetched_) {
      if (!stop_.stop_requested()) read(std::move(begun));
    }
    fetched_.clear();
  }

  void read(Begun begun) {
    if (begun.examination.size() > room_.size()) examine_read();
    if (!begun.examination.read_into(room_)) return examine_alone(begun);
    contents_.push_back(begun.examination.content());
    room_ = room_.subspan(begun.examination.size());
    read_.push_back(std::move(begun));
  }

  void examine_alone(Begun& begun) {
    on_its_own(begun.file, [&](ScannedFile&) {
      if (begun.examination.digest()) begun.examination.examine();
      take_result(begun, stop_);
    });
  }

  void examine_read() {
    std::vector<std::string> md5 = hasher::md5_of_each(contents_);
    for (std::size_t i = 0; i < read_.size() && !stop_.stop_requested(); ++i) {
      on_its_own(read_[i].file, [&](ScannedFile&) {
        Examination& examination = read_[i].examination;
        examination.take_digests({hasher::sha256_bytes(contents_[i]), std::move(md5[i])});
        examination.examine();
        take_result(read_[i], stop_);
      });
    }
    read_.clear();
    contents_.clear();
    room_ = whole_room();
  }

  /// They stay open, so all threads of a scan together take a quarter of what the program may open. A scan
  /// has a thread on each processor.
  static std::size_t most_fetched() {
    static const std::size_t most = std::min<std::size_t>(platform::most_open_files() / 4, 256) /
                                    std::max(1u, std::thread::hardware_concurrency());
    return most;
  }

  /// Each thread has its own.
  static std::span<char> whole_room() {
    constexpr std::size_t kSize = 1024 * 1024;
    thread_local const auto room = std::make_unique_for_overwrite<char[]>(kSize);
    return {room.get(), kSize};
  }

  const std::stop_token& stop_;
  std::vector<Begun> fetched_;
  std::vector<Begun> read_;
  std::vector<std::string_view> contents_;
  std::span<char> room_ = whole_room();
};

}  // namespace

FileScanResult scan_file(const std::filesystem::path& path, const Examiners& with) {
  Examination file(path, with);
  if (!file.begin()) return file.result();
  // Not every examiner listens. Elsewhere it would be wrong: closing a file may hang where nobody answers.
  const std::stop_callback at_once(with.is_removable ? with.stop : std::stop_token(),
                                   [&] { file.file().let_go(); });
  if (file.finds_digests() || file.digest()) file.examine();
  return file.result();
}

std::size_t scan_files(std::span<ScannedFile> files, const Examiners& with,
                       const std::function<void(std::size_t)>& begins) {
  constexpr uint64_t kLargestSmallFile = 128 * 1024;
  constexpr uint64_t kLargestQuickFile = 4 * 1024 * 1024;
  SmallFiles small(with.stop);
  std::size_t place = 0;
  for (bool takes_long = false; place < files.size() && !with.stop.stop_requested(); ++place) {
    if (files[place].is_scanned) continue;
    begins(place);
    on_its_own(files[place], [&](ScannedFile& file) {
      Begun begun{file, Examination(file.path, with)};
      Examination& examination = begun.examination;
      if (examination.begin()) {
        const bool is_known = examination.finds_digests();
        takes_long = examination.size() > kLargestQuickFile && (!is_known || archive::is_zip(file.path));
        if (takes_long && files.size() > 1) return;
        if (!is_known && examination.size() <= kLargestSmallFile) return small.take(std::move(begun));
        if (is_known || examination.digest()) examination.examine();
      }
      take_result(begun, with.stop);
    });
    if (takes_long && files.size() > 1) break;
  }
  small.finish();
  return place;
}

bool is_unseen_archive(const std::filesystem::path& path, const FileScanResult& result) {
  return is_archive(path.native()) && !result.looked_inside && !is_operating_system_path(path.native());
}

types::ThreatInfo new_threat(const std::filesystem::path& path, std::string name, std::string severity,
                             std::string threat_type, types::Verdict verdict, times::Time found_at) {
  return {.id = ids::uuid(),
          .name = std::move(name),
          .path = path.native(),
          .severity = std::move(severity),
          .threat_type = std::move(threat_type),
          .detected_at = times::rfc3339(found_at),
          .verdict = verdict == types::Verdict::Malicious ? "malicious" : "suspicious"};
}

}  // namespace engine

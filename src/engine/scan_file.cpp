#include "engine/scan_file.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <memory>

#include "base/ids.h"
#include "base/logging.h"
#include "base/md5_lanes.h"
#include "base/panic.h"
#include "db/database.h"
#include "engine/ai.h"
#include "engine/archive.h"
#include "engine/cache.h"
#include "engine/path_rules.h"
#include "engine/yara.h"

namespace engine {

namespace {

using types::Verdict;

constexpr uint64_t kLargestFile = 100 * 1024 * 1024;
constexpr std::size_t kPiece = 64 * 1024;
static_assert(YaraEngine::kMostContent % kPiece == 0);

/// The file that everybody tests a scanner with.
constexpr std::array<std::string_view, 1> kKnownMalware = {
    "275a021bbfb6489e54d471899f7db9d1663fc695ec2fe2a2c4538aabf651fd0f"};

/// What a thread reads files into, again and again.
template <std::size_t size>
std::span<char, size> buffer() {
  thread_local const auto mine = std::make_unique_for_overwrite<char[]>(size);
  return std::span<char, size>(mine.get(), size);
}

/// One file on its way: begin(), then digests from the cache or of its content, then examine().
class Examination {
 public:
  Examination(const std::filesystem::path& path, const Examiners& with) : path_(path), with_(with) {}

  FileScanResult result() { return std::move(result_); }

  /// False when that was all.
  bool begin() {
    if (with_.store != nullptr && with_.store->is_excluded_path(path_)) {
      result_.settled = true;
      return false;
    }
    result_.not_checked = !open();
    return !result_.not_checked;
  }

  /// In the cache.
  bool finds_digests() {
    if (with_.cache != nullptr) result_.hashes = with_.cache->get_cached_hashes(path_, facts_);
    result_.reused_hashes = result_.hashes.has_value();
    return result_.reused_hashes;
  }
  uint64_t size() const { return facts_.size; }

  /// Reads the whole file into the room's beginning, and closes it. False when it changes meanwhile, or has
  /// no size: then there may be something in it all the same.
  bool read_into(std::span<char> room) {
    if (facts_.size == 0) return false;
    const bool may_keep = may_keep_digests();
    const auto size = files::read_piece_at(file_, 0, room.first(facts_.size));
    if (!size.ok() || *size < facts_.size || !is_unchanged()) return false;
    may_keep_ = may_keep;
    content_ = beginning_ = std::string_view(room.data(), *size);
    file_ = OpenFile();
    return true;
  }
  std::string_view content() const { return *content_; }

  /// Of what read_into() read.
  void take_digests(hasher::FileHashes hashes) {
    result_.hashes = std::move(hashes);
    if (may_keep_) with_.cache->update(path_, facts_, this->hashes());
  }

  /// Reads the file piece by piece. False when it can't be read to its end.
  bool digest() {
    const bool may_keep = may_keep_digests();
    result_.hashes = read_whole().optional();
    result_.not_checked = !result_.hashes;
    if (result_.not_checked) return false;
    if (!is_unchanged()) is_whole_ = false;
    else if (may_keep) with_.cache->update(path_, facts_, hashes());
    return true;
  }

  void examine() {
    if (with_.store != nullptr && with_.store->is_trusted(hashes().sha256)) {
      result_ = {.settled = true, .reused_hashes = result_.reused_hashes};
      return;
    }
    result_.fully_examined = is_whole_;
    const bool found = ask_known_malware() || ask_engines() ||
                       (!is_operating_system_path(path_.native()) &&
                        (look_into_archive() || ask_rules() || ask_classifier()));
    if (found) result_.archive_entries.clear();
  }

 private:
  const hasher::FileHashes& hashes() const { return *result_.hashes; }
  ByteSource source() const { return content_ ? ByteSource(*content_) : ByteSource(file_); }

  bool open() {
    opened_at_ = times::now();
    Result<OpenFile> opened = files::open_regular(path_);
    if (!opened.ok()) return false;
    file_ = std::move(opened).value();
    const Result<files::Facts> facts = files::facts(file_);
    if (!facts.ok() || facts->size > kLargestFile) return false;
    facts_ = *facts;
    return true;
  }

  bool may_keep_digests() const {
    return with_.cache != nullptr && with_.store != nullptr && with_.cache->may_keep(path_, file_, facts_);
  }

  bool is_unchanged() const {
    const Result<files::Facts> now = files::facts(file_);
    return now.ok() && now->size == facts_.size && now->modified == facts_.modified &&
           now->changed == facts_.changed;
  }

  Result<hasher::FileHashes> read_whole() {
    thread_local hasher::Digester digester;
    const Result<uint64_t> total = read_into(digester);
    hasher::FileHashes hashes = digester.finish();  // after a failure too: it begins anew
    if (!total.ok()) return total.error();
    beginning_ = std::string_view(beginning_buffer().data(), std::min(*total, YaraEngine::kMostContent));
    return hashes;
  }

  Result<uint64_t> read_into(hasher::Digester& digester) {
    for (uint64_t total = 0;;) {
      const auto piece = beginning_buffer().subspan(std::min(total, YaraEngine::kMostContent)).first(kPiece);
      const std::size_t size = TRY(files::read_piece(file_, piece));
      total += size;
      if (total > kLargestFile) return error::io(EFBIG);  // it grew
      digester.update({piece.data(), size});
      if (size < kPiece) return total;
    }
  }

  /// The beginning that rules look at, and room for a piece of what follows.
  static std::span<char> beginning_buffer() { return buffer<YaraEngine::kMostContent + kPiece>(); }

  /// What rules look at; read now when the digests came from the cache.
  Result<std::string_view> beginning() {
    if (!beginning_) {
      const auto wanted = beginning_buffer().first(std::min(facts_.size, YaraEngine::kMostContent));
      beginning_ = std::string_view(wanted.data(), TRY(files::read_piece(file_, wanted)));
    }
    return *beginning_;
  }

  bool found(std::string name, std::string severity, std::string threat_type, Verdict verdict) {
    result_.threat = new_threat(path_, std::move(name), std::move(severity), std::move(threat_type), verdict);
    // Somebody may have quarantined the file since: then it was taken after this time, and needs nobody else.
    result_.threat->detected_at = times::rfc3339(opened_at_);
    result_.verdict = verdict;
    return true;
  }

  bool ask_known_malware() {
    if (std::ranges::find(kKnownMalware, hashes().sha256) == kKnownMalware.end()) return false;
    return found("Malware.Known.Signature", "critical", "Malware", Verdict::Malicious);
  }

  bool ask_engines() {
    for (const auto& engine : with_.engines) {
      const auto finding = engine->inspect(path_, hashes());
      if (!finding) continue;
      logging::warn("{} found {} in {}", engine->display_name(), finding->name, path_.native());
      return found(finding->name, finding->severity, finding->threat_type,
                   finding->malicious ? Verdict::Malicious : Verdict::Suspicious);
    }
    return false;
  }

  bool look_into_archive() {
    if (!archive::is_zip(path_)) return false;
    archive::Inside inside = archive::look_inside(
        source(),
        {.known_digests = kKnownMalware, .store = with_.store, .rules = with_.rules, .stop = with_.stop});
    if (inside.found) {
      logging::warn("{} in {}, inside the ZIP {}", inside.found->name, inside.found->entry, path_.native());
      return found(inside.found->name, inside.found->severity, inside.found->threat_type,
                   inside.found->verdict);
    }
    result_.archive_entries = std::move(inside.hashes);
    result_.looked_inside = inside.looked_inside;
    if (!inside.looked_inside) result_.fully_examined = false;
    return false;
  }

  bool ask_rules() {
    if (with_.rules == nullptr) result_.fully_examined = false;
    const uint64_t size = std::min(facts_.size, YaraEngine::kMostContent);
    if (with_.rules == nullptr || !with_.rules->admits(path_.native(), size)) return false;
    const Result<std::string_view> content = beginning();
    if (!content.ok()) {
      result_.fully_examined = false;
      return false;
    }
    const auto match = with_.rules->scan_file(path_.native(), content->substr(0, size));
    return match && found("YARA." + match->name, match->severity, match->threat_type, Verdict::Suspicious);
  }

  /// Two bytes tell, so that a repeated scan reads no more of most files.
  bool is_windows_program() const {
    std::array<char, 2> first{};
    if (beginning_) beginning_->copy(first.data(), first.size());
    else files::read_piece_at(file_, 0, first).ignore();
    return std::string_view(first.data(), first.size()) == "MZ";
  }

  bool ask_classifier() {
    if (with_.classifier == nullptr) {
      result_.fully_examined = false;
      return false;
    }
    if (!is_windows_program()) return false;
    const auto features = extract_pe_features(source());
    if (!features) return false;
    const auto verdict = with_.classifier->analyze(*features);
    if (!verdict || verdict->label == "Clean") return false;
    const char* const severity = verdict->confidence >= 0.95f ? "critical"
                                 : verdict->malicious         ? "high"
                                                              : "medium";
    return found(verdict->label, severity, verdict->malicious ? "AI.Malware" : "Heuristic",
                 Verdict::Suspicious);
  }

  const std::filesystem::path& path_;
  const Examiners& with_;
  OpenFile file_;
  files::Facts facts_;
  times::Time opened_at_;
  /// The whole file, where it was read into somebody's room.
  std::optional<std::string_view> content_;
  std::optional<std::string_view> beginning_;
  bool may_keep_ = false;
  /// Whether the digests are those of what stands there.
  bool is_whole_ = true;
  FileScanResult result_;
};

/// One file must not keep the others from their results.
template <class Scan>
void on_its_own(ScannedFile& file, Scan scan) {
  try {
    scan(file);
  } catch (...) {
    report_panic();
    file.result = {.not_checked = true};
  }
}

/// Small files, read one after the other until there are enough to digest them together.
class SmallFiles {
 public:
  explicit SmallFiles(const std::stop_token& stop) : stop_(stop) {}

  /// Reads the file; its result comes later. False for one that isn't small, or changes meanwhile.
  bool take(ScannedFile& file, Examination& examination) {
    constexpr uint64_t kLargest = 128 * 1024;
    if (examination.size() > kLargest) return false;
    if (examination.size() > room_.size()) finish();
    if (!examination.read_into(room_)) return false;
    contents_.push_back(examination.content());
    room_ = room_.subspan(examination.size());
    waiting_.push_back({file, std::move(examination)});
    return true;
  }

  /// Gives all of them their results, unless the scan is stopped.
  void finish() {
    std::vector<std::string> md5 = hasher::md5_of_each(contents_);
    for (std::size_t i = 0; i < waiting_.size() && !stop_.stop_requested(); ++i) {
      on_its_own(waiting_[i].file, [&](ScannedFile& file) {
        Examination& examination = waiting_[i].examination;
        examination.take_digests({hasher::sha256_bytes(contents_[i]), std::move(md5[i])});
        examination.examine();
        file.result = examination.result();
      });
    }
    waiting_.clear();
    contents_.clear();
    room_ = whole_room();
  }

 private:
  struct Waiting {
    ScannedFile& file;
    Examination examination;
  };
  static std::span<char> whole_room() { return buffer<1024 * 1024>(); }

  const std::stop_token& stop_;
  std::span<char> room_ = whole_room();
  std::vector<Waiting> waiting_;
  std::vector<std::string_view> contents_;
};

}  // namespace

FileScanResult scan_file(const std::filesystem::path& path, const Examiners& with) {
  Examination file(path, with);
  if (file.begin() && (file.finds_digests() || file.digest())) file.examine();
  return file.result();
}

void scan_files(std::span<ScannedFile> files, const Examiners& with,
                const std::function<void(std::size_t)>& before) {
  SmallFiles small(with.stop);
  for (std::size_t place = 0; place < files.size() && !with.stop.stop_requested(); ++place) {
    before(place);
    on_its_own(files[place], [&](ScannedFile& file) {
      Examination examination(file.path, with);
      if (examination.begin()) {
        const bool is_known = examination.finds_digests();
        if (!is_known && small.take(file, examination)) return;
        if (is_known || examination.digest()) examination.examine();
      }
      file.result = examination.result();
    });
  }
  small.finish();
}

bool is_unseen_archive(const std::filesystem::path& path, const FileScanResult& result) {
  return is_archive(path.native()) && !result.looked_inside && !is_operating_system_path(path.native());
}

types::ThreatInfo new_threat(const std::filesystem::path& path, std::string name, std::string severity,
                             std::string threat_type, Verdict verdict) {
  return {.id = ids::uuid(),
          .name = std::move(name),
          .path = path.native(),
          .severity = std::move(severity),
          .threat_type = std::move(threat_type),
          .detected_at = times::rfc3339(times::now()),
          .verdict = verdict == Verdict::Malicious ? "malicious" : "suspicious"};
}

}  // namespace engine

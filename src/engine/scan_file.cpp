#include "engine/scan_file.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <memory>

#include "base/ids.h"
#include "base/logging.h"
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

/// One file on its way through the examiners.
class Examination {
 public:
  Examination(const std::filesystem::path& path, const Examiners& with) : path_(path), with_(with) {}

  FileScanResult run() {
    if (with_.store != nullptr && with_.store->is_excluded_path(path_)) return {.settled = true};
    if (!open() || !digest()) {
      result_.not_checked = true;
      return std::move(result_);
    }
    if (with_.store != nullptr && with_.store->is_trusted(hashes().sha256)) {
      return {.settled = true, .reused_hashes = result_.reused_hashes};
    }
    const bool found = ask_known_malware() || ask_engines() ||
                       (!is_operating_system_path(path_.native()) &&
                        (look_into_archive() || ask_rules() || ask_classifier()));
    if (found) result_.archive_entries.clear();
    return std::move(result_);
  }

 private:
  const hasher::FileHashes& hashes() const { return *result_.hashes; }

  bool open() {
    Result<OpenFile> opened = files::open_regular(path_);
    if (!opened.ok()) return false;
    file_ = std::move(opened).value();
    const Result<files::Facts> facts = files::facts(file_);
    if (!facts.ok() || facts->size > kLargestFile) return false;
    facts_ = *facts;
    return true;
  }

  bool digest() {
    result_.fully_examined = true;
    if (with_.cache != nullptr) result_.hashes = with_.cache->get_cached_hashes(path_, facts_);
    result_.reused_hashes = result_.hashes.has_value();
    if (result_.reused_hashes) return true;

    const bool may_keep =
        with_.cache != nullptr && with_.store != nullptr && with_.cache->may_keep(path_, file_, facts_);
    result_.hashes = read_whole().optional();
    if (!result_.hashes) return false;
    const Result<files::Facts> after = files::facts(file_);
    const bool unchanged = after.ok() && after->size == facts_.size && after->modified == facts_.modified &&
                           after->changed == facts_.changed;
    if (!unchanged) result_.fully_examined = false;
    else if (may_keep) with_.cache->update(path_, facts_, hashes());
    return true;
  }

  /// A thread reads many files into the same memory: the beginning that rules look at, and room for a piece
  /// of what follows.
  static char* buffer() {
    thread_local const auto mine = std::make_unique_for_overwrite<char[]>(YaraEngine::kMostContent + kPiece);
    return mine.get();
  }

  Result<hasher::FileHashes> read_whole() {
    thread_local hasher::Digester digester;
    const Result<uint64_t> total = read_into(digester);
    hasher::FileHashes hashes = digester.finish();  // after a failure too: it begins anew
    if (!total.ok()) return total.error();
    beginning_ = std::string_view(buffer(), std::min(*total, YaraEngine::kMostContent));
    return hashes;
  }

  Result<uint64_t> read_into(hasher::Digester& digester) {
    for (uint64_t total = 0;;) {
      char* const piece = buffer() + std::min(total, YaraEngine::kMostContent);
      const std::size_t size = TRY(files::read_piece(file_, {piece, kPiece}));
      total += size;
      if (total > kLargestFile) return error::io(EFBIG);  // it grew
      digester.update({piece, size});
      if (size < kPiece) return total;
    }
  }

  /// What rules look at; read now when the digests came from the cache.
  Result<std::string_view> beginning() {
    if (!beginning_) {
      const std::size_t size =
          TRY(files::read_piece(file_, {buffer(), std::min(facts_.size, YaraEngine::kMostContent)}));
      beginning_ = std::string_view(buffer(), size);
    }
    return *beginning_;
  }

  bool found(std::string name, std::string severity, std::string threat_type, Verdict verdict) {
    result_.threat = new_threat(path_, std::move(name), std::move(severity), std::move(threat_type), verdict);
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
        file_,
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
    const auto features = extract_pe_features(file_);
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
  std::optional<std::string_view> beginning_;
  FileScanResult result_;
};

}  // namespace

FileScanResult scan_file(const std::filesystem::path& path, const Examiners& with) {
  return Examination(path, with).run();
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

/*
 * Examines one file and gathers in result_ what is learned of it. begin() sorts out excluded files
 * and opens the others; digests then come from the cache through finds_digests(), from a full read
 * in digest(), or from the caller through read_into() and take_digests(). examine() needs them and
 * runs its checks until one finds something. Rules and classifier reuse the beginning that a read
 * left in the thread's buffer, so an examination has to be finished before its thread reads
 * another file.
 */
#include "engine/examination.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <memory>

#include "base/hasher.h"
#include "base/logging.h"
#include "db/database.h"
#include "engine/ai.h"
#include "engine/archive.h"
#include "engine/cache.h"
#include "engine/path_rules.h"
#include "engine/yara.h"
#include "platform/read_ahead.h"
#include "platform/unreadable_programs.h"

namespace engine {

namespace {

using types::Verdict;

constexpr uint64_t kLargestFile = 100 * 1024 * 1024;
constexpr std::size_t kPiece = 64 * 1024;
static_assert(YaraEngine::kMostContent % kPiece == 0);

/// The file that everybody tests a scanner with.
constexpr std::array<std::string_view, 1> kKnownMalware = {
    "275a021bbfb6489e54d471899f7db9d1663fc695ec2fe2a2c4538aabf651fd0f"};

/// The beginning that rules look at, and room for a piece of what follows. Each thread has its own.
std::span<char> beginning_buffer() {
  constexpr std::size_t kSize = YaraEngine::kMostContent + kPiece;
  // The memory is not initialised, so views into it must end where the reading ended.
  thread_local const auto buffer = std::make_unique_for_overwrite<char[]>(kSize);
  return {buffer.get(), kSize};
}

/// Returns how much it was.
Result<uint64_t> read_whole_file(const OpenFile& file, uint64_t stated_size, hasher::Digester& digester,
                                 const Examiners& with) {
  for (uint64_t total = 0;;) {
    if (with.is_removable && total < stated_size)
      platform::fetch(file, total, std::min<uint64_t>(kPiece, stated_size - total));
    if (with.stop.stop_requested()) return error::io(ECANCELED);
    // Pieces lie end to end until the beginning is full. Later ones overwrite each other in the
    // room behind it, so the beginning is still there for the rules after the whole file was
    // digested.
    const auto piece = beginning_buffer().subspan(std::min(total, YaraEngine::kMostContent)).first(kPiece);
    const std::size_t size = TRY(files::read_piece(file, piece));
    total += size;
    if (total > kLargestFile) return error::io(EFBIG);  // it grew
    digester.update({piece.data(), size});
    // A short piece is the end: 150,000 bytes come as 65,536, 65,536 and 18,928. A file of exactly
    // 131,072 takes a third read, which gives 0.
    if (size < kPiece) return total;
  }
}

}  // namespace

bool Examination::begin() {
  if (with_.store != nullptr && with_.store->is_excluded_path(path_)) {
    result_.excluded = result_.settled = true;
    return false;
  }
  result_.not_checked = !open();
  return !result_.not_checked;
}

bool Examination::open() {
  // Taken before the file is opened, so that a change during the examination counts as later than
  // the look.
  result_.looked_at = times::now();
  Result<OpenFile> opened = files::open_regular(path_);
  if (!opened.ok() && opened.error().system_error == EACCES) opened = open_unreadable();
  result_.readable_later = !opened.ok() && files::may_pass(opened.error());
  if (!opened.ok()) return false;
  file_ = std::move(opened).value();
  const Result<files::Facts> facts = files::facts(file_);
  // A file of exactly 100 MiB is still taken. A larger one ends as not checked, without being
  // marked as readable later.
  if (!facts.ok() || facts->size > kLargestFile) return false;
  facts_ = *facts;
  return true;
}

/// Without a store nobody knows what is excluded, and must stay as it is.
Result<OpenFile> Examination::open_unreadable() const {
  if (with_.store == nullptr) return error::io(EACCES);
  Result<OpenFile> opened = platform::open_unreadable_program(path_);
  if (opened.ok()) logging::info("{} could be run but not read: its owner may read it now", path_.native());
  return opened;
}

bool Examination::finds_digests() {
  if (with_.cache != nullptr) result_.hashes = with_.cache->get_cached_hashes(path_, facts_);
  result_.reused_hashes = result_.hashes.has_value();
  return result_.reused_hashes;
}

bool Examination::digest() {
  const bool may_keep = may_keep_digests();
  Result<hasher::FileHashes> digested = read_whole();
  result_.not_checked = !digested.ok();
  result_.readable_later = !digested.ok() && files::may_pass(digested.error());
  if (!digested.ok()) return false;
  result_.hashes = std::move(digested).value();
  // The facts from before the read are compared with those after it. Digests of a file that
  // changed meanwhile may fit neither state, so they stay out of the cache, and examine() won't
  // call the file fully examined.
  if (!is_unchanged()) is_whole_ = false;
  else if (may_keep) with_.cache->update(path_, facts_, hashes());
  return true;
}

// `room` must hold at least facts_.size bytes and outlive the examination, as content_ and
// beginning_ point into it. On false the file stays open, so that digest() can still be used.
bool Examination::read_into(std::span<char> room) {
  if (facts_.size == 0) return false;
  may_keep_ = may_keep_digests();
  const auto size = files::read_piece_at(file_, 0, room.first(facts_.size));
  if (!size.ok() || *size < facts_.size || !is_unchanged()) return false;
  content_ = beginning_ = std::string_view(room.data(), *size);
  file_ = OpenFile();
  return true;
}

void Examination::take_digests(hasher::FileHashes hashes) {
  result_.hashes = std::move(hashes);
  // The answer was stored by read_into(), since the file is closed by now and can't be asked about
  // any more.
  if (may_keep_) with_.cache->update(path_, facts_, this->hashes());
}

bool Examination::may_keep_digests() const {
  return with_.cache != nullptr && with_.store != nullptr && with_.cache->may_keep(path_, file_, facts_);
}

bool Examination::is_unchanged() const {
  const Result<files::Facts> now = files::facts(file_);
  return now.ok() && now->size == facts_.size && now->modified == facts_.modified &&
         now->changed == facts_.changed;
}

Result<hasher::FileHashes> Examination::read_whole() {
  thread_local hasher::Digester digester;
  const Result<uint64_t> total = read_whole_file(file_, facts_.size, digester, with_);
  hasher::FileHashes hashes = digester.finish();  // after a failure too: it begins anew
  if (!total.ok()) return total.error();
  beginning_ = std::string_view(beginning_buffer().data(), std::min(*total, YaraEngine::kMostContent));
  return hashes;
}

void Examination::examine() {
  if (with_.store != nullptr && with_.store->is_trusted(hashes().sha256)) {
    // Starts the result afresh: digests and all else are dropped, and just the two fields named
    // here are carried over.
    result_ = {.settled = true, .reused_hashes = result_.reused_hashes, .looked_at = result_.looked_at};
    return;
  }
  result_.fully_examined = is_whole_;
  // The first two checks need no more than path and digests, so they come before those that read
  // content. Files of the operating system get these two alone.
  const bool found =
      ask_known_malware() || ask_engines() ||
      (!is_operating_system_path(path_.native()) && (look_into_archive() || ask_rules() || ask_classifier()));
  // Entries are collected before the rules and the classifier are asked; a finding by either drops
  // them again.
  if (found) result_.archive_entries.clear();
}

bool Examination::ask_known_malware() {
  if (std::ranges::find(kKnownMalware, hashes().sha256) == kKnownMalware.end()) return false;
  return found("Malware.Known.Signature", "critical", "Malware", Verdict::Malicious);
}

bool Examination::ask_engines() {
  for (const auto& engine : with_.engines) {
    const auto finding = engine->inspect(path_, hashes());
    if (!finding) continue;
    logging::warn("{} found {} in {}", engine->display_name(), finding->name, path_.native());
    return found(finding->name, finding->severity, finding->threat_type,
                 finding->malicious ? Verdict::Malicious : Verdict::Suspicious);
  }
  return false;
}

bool Examination::look_into_archive() {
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
  // What could not be looked into must not count as fully examined, or an earlier finding might be
  // cleared on the strength of it.
  if (!inside.looked_inside) result_.fully_examined = false;
  return false;
}

bool Examination::ask_rules() {
  if (with_.rules == nullptr) result_.fully_examined = false;
  const uint64_t size = std::min(facts_.size, YaraEngine::kMostContent);
  // A file that the rules don't admit keeps its standing as fully examined; missing rules or an
  // unreadable beginning take it away.
  if (with_.rules == nullptr || !with_.rules->admits(path_.native(), size)) return false;
  const Result<std::string_view> content = beginning();
  if (!content.ok()) {
    result_.fully_examined = false;
    return false;
  }
  // The file may have grown while it was read, so the content is cut to the size that admits() was
  // asked about.
  const auto match = with_.rules->scan_file(path_.native(), content->substr(0, size));
  return match && found("YARA." + match->name, match->severity, match->threat_type, Verdict::Suspicious);
}

Result<std::string_view> Examination::beginning() {
  if (!beginning_) {
    const auto wanted = beginning_buffer().first(std::min(facts_.size, YaraEngine::kMostContent));
    beginning_ = std::string_view(wanted.data(), TRY(files::read_piece(file_, wanted)));
  }
  return *beginning_;
}

bool Examination::ask_classifier() {
  if (with_.classifier == nullptr) {
    result_.fully_examined = false;
    return false;
  }
  if (!is_windows_program()) return false;
  const auto features = extract_pe_features(source());
  if (!features) return false;
  const auto verdict = with_.classifier->analyze(*features);
  if (!verdict || verdict->label == "Clean") return false;
  // Confidence goes first: 0.97 is "critical" whether malicious or not, while 0.80 is "high" if
  // malicious and "medium" if not.
  const char* const severity = verdict->confidence >= 0.95f ? "critical"
                               : verdict->malicious         ? "high"
                                                            : "medium";
  return found(verdict->label, severity, verdict->malicious ? "AI.Malware" : "Heuristic",
               Verdict::Suspicious);
}

/// Two bytes tell, so that a repeated scan reads no more of most files.
bool Examination::is_windows_program() const {
  std::array<char, 2> first{};
  if (beginning_) beginning_->copy(first.data(), first.size());
  else files::read_piece_at(file_, 0, first).ignore();
  // A file of fewer than two bytes, or a failed read, leaves zeros in the array and so is no
  // program.
  return std::string_view(first.data(), first.size()) == "MZ";
}

// Returns true so that a check can end with this call and thereby stop the chain in examine().
bool Examination::found(std::string name, std::string severity, std::string threat_type, Verdict verdict) {
  result_.threat = new_threat(path_, std::move(name), std::move(severity), std::move(threat_type), verdict,
                              result_.looked_at);
  result_.verdict = verdict;
  return true;
}

}  // namespace engine

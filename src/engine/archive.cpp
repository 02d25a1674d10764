#include "engine/archive.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <memory>

#include "base/text.h"
#include "db/database.h"
#include "engine/allowance.h"
#include "engine/path_rules.h"
#include "engine/yara.h"
#include "engine/zip_reader.h"

namespace engine::archive {

namespace {

using Clock = std::chrono::steady_clock;

constexpr uint64_t kMebibyte = 1024 * 1024;

// For one look, with the archives inside the archive.
constexpr uint32_t kMostEntries = 5000;
constexpr uint64_t kMostBytes = 256 * kMebibyte;
constexpr std::chrono::seconds kLongest{10};
/// Archives in archives in archives stay closed.
constexpr int kDeepest = 2;

constexpr uint64_t kMostOfEntry = 32 * kMebibyte;
/// As much as quick_scan_wants looks at.
constexpr uint64_t kFirstBytes = 4;
/// Content is read, digested and forgotten in pieces of this size.
constexpr std::size_t kPiece = 64 * 1024;

/// What all looks of the process hold at one time. Whoever holds an inner archive waits for beginnings, never
/// the other way round.
Allowance inner_archives{64 * kMebibyte};
Allowance beginnings{64 * kMebibyte};

/// An entry that was read to its end.
struct Content {
  /// With an MD5 when the cloud service is to be asked about it.
  hasher::FileHashes hashes;
  Allowance::Part part;
  std::unique_ptr<char[]> kept;
  std::size_t kept_size = 0;
  /// Whether enough was kept for the rules; otherwise none of them wants to see it.
  bool is_for_rules = false;

  std::string_view bytes() const { return {kept.get(), kept_size}; }
};

/// One look: its limits count for the archive and for those inside it.
class Walk {
 public:
  explicit Walk(const LookContext& context) : context_(context) {}

  void look_through(ByteSource source, int level);
  Inside result() && { return std::move(inside_); }

 private:
  bool within_limits() const;
  uint64_t most_kept(const ZipEntry& entry, bool is_archive) const;
  std::optional<Content> read(ZipReader& zip, const ZipEntry& entry, int level);
  void examine(const ZipEntry& entry, const Content& content, int level);

  const LookContext& context_;
  Inside inside_;
  const Clock::time_point latest_ = Clock::now() + kLongest;
  uint32_t entries_ = 0;
  uint64_t bytes_ = 0;
};

bool Walk::within_limits() const {
  return entries_ <= kMostEntries && bytes_ < kMostBytes && Clock::now() <= latest_ &&
         !context_.stop.stop_requested();
}

void Walk::look_through(ByteSource source, int level) {
  ZipReader zip(std::move(source));
  while (const auto entry = zip.next()) {
    ++entries_;
    if (!within_limits()) {
      inside_.looked_inside = false;
      return;
    }
    if (entry->is_folder) continue;
    if (const auto content = read(zip, *entry, level)) examine(*entry, *content, level);
    else inside_.looked_inside = false;
    if (inside_.found) return;
  }
  if (!zip.is_certain()) inside_.looked_inside = false;
}

uint64_t Walk::most_kept(const ZipEntry& entry, bool is_archive) const {
  if (is_archive) return kMostOfEntry;
  const uint64_t beginning = std::min(entry.size, YaraEngine::kMostContent);
  const bool is_matched = context_.rules != nullptr && context_.rules->admits(entry.name, beginning);
  return is_matched ? YaraEngine::kMostContent : kFirstBytes;
}

std::optional<Content> Walk::read(ZipReader& zip, const ZipEntry& entry, int level) {
  const uint64_t most = std::min(kMostOfEntry, kMostBytes - bytes_);
  const bool is_archive = level < kDeepest && is_zip(entry.name);
  const uint64_t room = most_kept(entry, is_archive);
  // The stated size may lie, but the reader never gives more. Memory beyond what it gives is never touched.
  const uint64_t held = std::min(entry.size, room);
  auto part = (is_archive ? inner_archives : beginnings).take(held, context_.stop, latest_);
  if (!part || !zip.open()) return std::nullopt;

  auto kept = std::make_unique_for_overwrite<char[]>(held);
  std::size_t kept_size = 0;
  std::array<char, kPiece> forgotten;
  std::optional<hasher::Digester> digester;
  uint64_t size = 0;
  while (size <= most && !context_.stop.stop_requested()) {
    std::span<char> piece(kept.get() + kept_size, std::min<uint64_t>(kPiece, held - kept_size));
    const bool is_kept = !piece.empty();
    if (!is_kept) piece = forgotten;
    piece = piece.first(std::min<uint64_t>(piece.size(), most + 1 - size));
    const auto count = zip.read(piece);
    if (!count) return std::nullopt;
    const std::string_view bytes(piece.data(), *count);
    // Only the cloud service asks for the slow MD5.
    if (!digester) digester.emplace(/*with_md5=*/quick_scan_wants(entry.name, bytes));
    if (bytes.empty())
      return Content{digester->finish(), std::move(*part), std::move(kept), kept_size, room > kFirstBytes};
    digester->update(bytes);
    size += *count;
    bytes_ += *count;
    if (is_kept) kept_size += *count;
  }
  return std::nullopt;
}

void Walk::examine(const ZipEntry& entry, const Content& content, int level) {
  const std::string& sha256 = content.hashes.sha256;
  // First, as for files: what the person marked safe is neither reported nor opened.
  if (context_.store != nullptr && context_.store->is_trusted(sha256)) return;
  if (std::ranges::find(context_.known_digests, sha256) != context_.known_digests.end()) {
    inside_.found = {entry.name, "Malware.Known.Signature", "critical", "Malware", types::Verdict::Malicious};
    return;
  }
  const std::string_view beginning = content.bytes().substr(0, YaraEngine::kMostContent);
  if (context_.rules != nullptr && content.is_for_rules) {
    if (const auto match = context_.rules->scan_file(entry.name, beginning)) {
      inside_.found = {entry.name, "YARA." + match->name, match->severity, match->threat_type,
                       types::Verdict::Suspicious};
      return;
    }
  }
  if (!content.hashes.md5.empty()) inside_.hashes.push_back(content.hashes);
  if (!is_zip(entry.name)) return;
  if (level < kDeepest) look_through(ByteSource(content.bytes()), level + 1);
  else inside_.looked_inside = false;
}

}  // namespace

bool is_zip(const std::filesystem::path& path) {
  return text::same_ignoring_case(path.extension().native(), ".zip");
}

Inside look_inside(ByteSource source, const LookContext& context) {
  Walk walk(context);
  walk.look_through(std::move(source), 1);
  return std::move(walk).result();
}

}  // namespace engine::archive

#pragma once

#include <filesystem>
#include <optional>
#include <span>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "base/hasher.h"
#include "engine/byte_source.h"
#include "state/types.h"

namespace db {
class Database;
}

namespace engine {

class YaraEngine;

/// Looks for threats inside ZIP archives, and inside the ZIP archives that are found there. Hostile archives
/// are the normal case: entries, bytes, time and memory have limits. From any thread.
namespace archive {

/// What every entry is compared with; it is only read.
struct LookContext {
  /// SHA-256 digests of known malware.
  std::span<const std::string_view> known_digests;
  const db::Database* store = nullptr;  ///< for the digests that the person trusts
  const YaraEngine* rules = nullptr;
  /// Ends the look soon, also in the middle of an entry; what it gives then is incomplete.
  std::stop_token stop = {};
};

struct ArchiveFinding {
  /// The entry's name inside its archive.
  std::string entry;
  std::string name;
  std::string severity;
  std::string threat_type;
  types::Verdict verdict = types::Verdict::Suspicious;
};

struct Inside {
  /// Digests of the entries worth a question to the cloud service, in the order met.
  std::vector<hasher::FileHashes> hashes;
  /// The first finding. Nothing behind it was examined.
  std::optional<ArchiveFinding> found;
  /// Whether every entry was examined: none was encrypted, damaged, too large or too deep, no limit was met,
  /// and no other program can find anything else in the file.
  bool looked_inside = true;
};

/// Whether the name ends in ".zip", in any case. Nothing is read.
bool is_zip(const std::filesystem::path& path);

/// Never fails: what can't be read is not `looked_inside`.
Inside look_inside(ByteSource source, const LookContext& context);

}  // namespace archive

}  // namespace engine

#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <span>
#include <stop_token>
#include <vector>

#include "base/hasher.h"
#include "base/times.h"
#include "engine/plugin.h"
#include "state/types.h"

namespace db {
class Database;
}

namespace engine {

class AiEngine;
class FileHashCache;
class YaraEngine;

/// What a file is examined with. Whatever is missing is passed over.
struct Examiners {
  FileHashCache* cache = nullptr;
  /// For what the person excluded or trusts. Only with it, a program that its owner may run but not read gets
  /// that right back.
  db::Database* store = nullptr;
  const YaraEngine* rules = nullptr;
  const AiEngine* classifier = nullptr;
  plugin::Engines engines = plugin::registered();
  /// Ends the look at a file soon, also in its middle; what scan_file gives then is incomplete.
  std::stop_token stop = {};
  /// For a drive of this computer that somebody may want to take away: `stop` closes the file at once,
  /// however slow the drive is and whoever is at work on it.
  bool is_removable = false;
};

struct FileScanResult {
  /// Digests of what a clean ZIP archive holds, for the cloud service.
  std::vector<hasher::FileHashes> archive_entries;
  /// Whether it is a ZIP archive of which every entry was examined.
  bool looked_inside = false;
  std::optional<types::ThreatInfo> threat;
  /// Nothing for a file that is excluded or trusted, or could not be read.
  std::optional<hasher::FileHashes> hashes;
  /// It could not be read, or is larger than 100 MiB.
  bool not_checked = false;
  /// Another program keeps it closed for now, or the system lacks something: in a while it can be read.
  bool readable_later = false;
  types::Verdict verdict = types::Verdict::Clean;
  /// Its folder is excluded, or its content trusted: nothing examined it.
  bool settled = false;
  /// Its folder is excluded: it was not even opened.
  bool excluded = false;
  /// The digests came from the cache.
  bool reused_hashes = false;
  /// Everything that could have found a threat had its look. Otherwise "clean" closes no earlier finding.
  bool fully_examined = false;
  /// Before the file was opened. Whatever is found in it, also later, was found then: somebody may have
  /// quarantined it since.
  times::Time looked_at;
};

/// Decides what one file is; the first examiner that finds something is believed. Never waits for a pipe or a
/// device, and never fails: what goes wrong is in the result. From any thread.
FileScanResult scan_file(const std::filesystem::path& path, const Examiners& with);

struct ScannedFile {
  std::filesystem::path path;
  FileScanResult result;
  bool is_scanned = false;
};

/// The same for several files, in less time: the small ones among them are read first, and digested together.
/// Tells `begins` each file's place. Once `with.stop` is requested it ends soon, with no file open: what is
/// not scanned by then can be given again, and begins anew. A file that takes long is scanned only where it
/// was given alone, since others may scan those behind it meanwhile; it ends before one, and returns how many
/// files it went through.
std::size_t scan_files(std::span<ScannedFile> files, const Examiners& with,
                       const std::function<void(std::size_t)>& begins);

/// Whether it is an archive whose content nobody saw. The system's own, of which there are thousands, don't
/// count.
bool is_unseen_archive(const std::filesystem::path& path, const FileScanResult& result);

/// A detection under a new id.
types::ThreatInfo new_threat(const std::filesystem::path& path, std::string name, std::string severity,
                             std::string threat_type, types::Verdict verdict,
                             times::Time found_at = times::now());

}  // namespace engine

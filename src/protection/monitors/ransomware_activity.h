#pragma once

#include <deque>
#include <filesystem>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/file_events.h"
#include "protection/monitors/moment.h"

namespace monitors {

/// Which files of each folder something happened to within the last seconds.
class RecentFiles {
 public:
  /// How many different ones there are in this file's folder, with this one.
  std::size_t note(const std::filesystem::path& file, Moment now);
  /// The last few, newest first.
  std::vector<std::filesystem::path> newest(const std::string& folder) const;
  void forget(const std::string& folder) { folders_.erase(folder); }
  /// Drops the folders in which nothing happens any more.
  void drop_old(Moment now);

 private:
  std::unordered_map<std::string, std::unordered_map<std::string, Moment>> folders_;
};

/// What changes in a folder while its files are looked at, and in the quiet after that.
struct LaterChanges {
  /// Nothing until the look has ended.
  std::optional<Moment> quiet_until;
  /// The last few different files, newest first.
  std::deque<std::filesystem::path> files;
};

/// A folder in which ransomware may be at work.
struct SuspiciousFolder {
  std::filesystem::path folder;
  /// Whether these are scrambled decides.
  std::vector<std::filesystem::path> files;
  /// They have extensions that ransomware gives.
  bool is_by_name = false;
  friend bool operator==(const SuspiciousFolder&, const SuspiciousFolder&) = default;
};

/// Hears of every change to files and tells when many different ones in one folder change at once. It reads
/// nothing, and times are given to it.
class ActivityTracker {
 public:
  explicit ActivityTracker(std::vector<std::filesystem::path> protected_folders)
      : protected_(std::move(protected_folders)) {}

  void protect(std::filesystem::path folder) { protected_.push_back(std::move(folder)); }

  std::optional<SuspiciousFolder> hear(const platform::FileEvent& event, Moment now);
  /// Must follow once the files of a suspicious folder were looked at: until then nothing more is told of it,
  /// nor after an alert. A harmless one has half a minute of quiet, but for files held to ransom by name.
  /// Gives whether to raise an alert: once for each folder.
  bool looked(const SuspiciousFolder& suspicious, bool is_encrypted, Moment now);
  /// The folders whose quiet has ended, and in which many files changed meanwhile: ransomware may have begun
  /// right after somebody's own work. To be asked every few seconds while any_quiet().
  std::vector<SuspiciousFolder> after_quiet(Moment now);
  bool any_quiet() const { return !later_.empty(); }

 private:
  bool counts(const std::filesystem::path& file, Moment now) const;
  /// Whether the file's folder is looked at or has its quiet, for which the change is kept.
  bool keep_for_later(const std::filesystem::path& file, Moment now);
  void drop_old(Moment now);

  std::vector<std::filesystem::path> protected_;
  RecentFiles changes_;
  RecentFiles renames_;
  RecentFiles ransom_renames_;
  /// When a document last vanished from a folder that a person keeps.
  std::optional<Moment> last_removal_;
  std::unordered_set<std::string> alerted_;
  /// Whose files with ransomware's extensions are being looked at. That neither waits for a folder's quiet
  /// nor prolongs it.
  std::unordered_set<std::string> looked_at_by_name_;
  /// Files with such extensions that were harmless: some ransomware renames them first and encrypts them
  /// later.
  std::unordered_set<std::string> harmless_by_name_;
  std::unordered_map<std::string, LaterChanges> later_;
  Moment dropped_old_at_;
};

}  // namespace monitors

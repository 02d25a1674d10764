#pragma once

#include <cstdint>
#include <deque>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/file_events.h"
#include "protection/monitors/lost_files.h"
#include "protection/monitors/moment.h"
#include "protection/monitors/vanished_documents.h"

namespace monitors {

struct SuspiciousFile {
  std::filesystem::path path;
  /// It has the name of an older document or text, which is lost if this one is scrambled.
  bool is_over_document = false;
  /// What a look at it says. Nothing when it can't tell.
  std::optional<bool> is_scrambled = {};
  /// When it was last written, as a look says. A file that somebody moves to another disk keeps its time.
  Moment written = {};
};

/// A folder in which ransomware may be at work.
struct SuspiciousFolder {
  std::filesystem::path folder;
  /// The last few that changed, newest first.
  std::vector<SuspiciousFile> files;
  /// They have extensions that ransomware gives.
  bool is_by_name = false;
};

/// Which files of each folder something happened to within the last seconds.
class RecentFiles {
 public:
  /// How many different ones there are in this file's folder, with this one.
  std::size_t note(const SuspiciousFile& file, Moment now);
  std::vector<SuspiciousFile> newest(const std::string& folder) const;
  void forget(const std::string& folder) { folders_.erase(folder); }
  /// Drops the folders in which nothing happens any more.
  void drop_old(Moment now);

 private:
  struct Change {
    Moment when;
    bool is_over_document = false;
  };
  std::unordered_map<std::string, std::unordered_map<std::string, Change>> folders_;
};

/// What changes in a folder while its files are looked at, and in the quiet after that.
struct LaterChanges {
  /// Nothing until the look has ended.
  std::optional<Moment> quiet_until;
  /// The last few different files, newest first.
  std::deque<SuspiciousFile> files;
};

/// Hears of every change to files and tells when many different ones in one folder change at once. Whether
/// they are scrambled is for others to see: it reads nothing, and times are given to it.
///
/// Much that people make looks scrambled, too: parts of archives, clips, measurements. But only ransomware
/// takes something older away with it.
class ActivityTracker {
 public:
  explicit ActivityTracker(
      std::vector<std::filesystem::path> protected_folders,
      std::shared_ptr<VanishedDocuments> vanished = std::make_shared<VanishedDocuments>())
      : protected_(std::move(protected_folders)), vanished_(std::move(vanished)) {}

  /// To be called before what happened meanwhile is told: what left may stand in another folder by now. All
  /// trackers share a lock for that. It is taken last, so whoever calls them may hold another.
  void follow_moves();
  /// What happened to a file that is there.
  std::optional<SuspiciousFolder> hear(const platform::FileEvent& event, Moment now);
  /// The same for one that isn't, or not any more. Nobody can look at it, but it counts.
  void hear_of_gone(const platform::FileEvent& event, Moment now);
  /// Must follow once the files of a suspicious folder were looked at: until then nothing more is told of it,
  /// nor after an alert. Else it has half a minute of quiet, but for files held to ransom by name. Gives
  /// whether to raise an alert: once for each folder.
  bool looked(SuspiciousFolder suspicious, Moment now);
  /// The folders whose quiet has ended, and in which many files changed meanwhile: ransomware may have begun
  /// right after somebody's own work. And those where files are scrambled and older ones have vanished since.
  /// To be asked every second while any_waits().
  std::vector<SuspiciousFolder> to_look_at_again(Moment now);
  bool any_waits() const { return !later_.empty() || !scrambled_.empty(); }

 private:
  bool counts(const std::filesystem::path& file, Moment now) const;
  /// For a file that is new under this name, or written.
  void count_in(const platform::FileEvent& event);
  /// What left its folder got this kind of name, in another folder or not.
  void stands_elsewhere(const std::filesystem::path& was, const std::string& kind, bool is_in_another);
  /// Whether the file's folder is looked at or has its quiet, for which the change is kept.
  bool keep_for_later(const SuspiciousFile& file, bool is_counted, Moment now);
  /// How many older files have to be lost for an alert.
  std::size_t enough_lost(const SuspiciousFolder& scrambled) const;
  std::size_t lost_for(const SuspiciousFolder& scrambled) const;
  void wait_for_losses(const SuspiciousFolder& scrambled, Moment now);
  /// For an alert. False when there was one already.
  bool leave_alone(const std::filesystem::path& folder);
  void drop_old(Moment now);

  std::vector<std::filesystem::path> protected_;
  RecentFiles changes_;
  RecentFiles renames_;
  RecentFiles ransom_renames_;
  std::shared_ptr<VanishedDocuments> vanished_;
  std::unordered_set<std::string> alerted_;
  /// Whose files with ransomware's extensions are being looked at. That neither waits for a folder's quiet
  /// nor prolongs it.
  std::unordered_set<std::string> looked_at_by_name_;
  /// Files with such extensions that were harmless: some ransomware renames them first and encrypts them
  /// later.
  std::unordered_set<std::string> harmless_by_name_;
  std::unordered_map<std::string, LaterChanges> later_;
  LostFiles lost_;
  struct Departed {
    std::filesystem::path path;
    Moment when;
  };
  /// By the numbers of their moves, for as long as nobody told where they went.
  std::map<uint32_t, Departed> departed_;
  struct Scrambled {
    Moment until;
    std::size_t enough_lost;
    SuspiciousFolder scrambled;
  };
  /// Where files are scrambled and nothing older is lost so far.
  std::unordered_map<std::string, Scrambled> scrambled_;
  Moment dropped_old_at_;
};

}  // namespace monitors

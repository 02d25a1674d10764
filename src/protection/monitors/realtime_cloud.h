#pragma once

#include <cstdint>
#include <deque>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/cloud_lookup.h"
#include "engine/scan_file.h"
#include "protection/monitors/changed_files.h"
#include "protection/monitors/moment.h"

namespace monitors {

/// What the cloud service knows of the programs and scripts that real-time protection found clean. It
/// collects digests, says when to ask about them, and keeps the answers for six hours. Asking itself is the
/// work of whoever finds that it is time, on another thread, so that no file waits for the service.
///
/// All watched folders share it, since the service takes only so many questions. From any thread. Its lock
/// is never held while the disk is asked, nor while a PathQueue is changed, which may have to wait for that.
class RealtimeCloud {
 public:
  /// The result as it is, or turned into a finding where the service knows the file or something in it. What
  /// was never asked about is noted for the next question, and comes back to `from` once the service knows
  /// it. Another account's files only while few wait.
  engine::FileScanResult check(const std::filesystem::path& path, engine::FileScanResult result, Moment now,
                               const std::shared_ptr<ChangedFiles>& from, bool is_others = false);

  /// When to ask next; nothing while an answer is awaited or there is nothing to ask. While scans are
  /// `urgent`, more digests are collected first.
  std::optional<Moment> next_question(bool urgent, Moment now);
  /// The digests of up to 250 files, to be asked about now; none before it is time. An answer must follow.
  std::vector<std::string> ask(bool urgent, Moment now);
  /// The files that the service knows are scanned once more, which turns them into findings. After a failure
  /// their folders' files are asked about again, later and later.
  void take_answer(const Result<engine::CloudDetections>& answer, Moment now);
  /// Whether no file waits for the service's word, but for those about which it gave none. Those that it
  /// knows wait for their scan by then.
  bool is_settled();
  /// What lies in a folder that was renamed waits under its new name.
  void follow_renames(ChangedFiles& of);

 private:
  struct Waiting {
    std::string path;
    hasher::FileHashes hashes;
    Moment at;
    std::shared_ptr<ChangedFiles> from;
    bool is_others = false;
  };
  /// Each folder has one for every kind of file, since a harmful program may come among thousands of scripts,
  /// and one for all files of other accounts.
  struct Queue {
    std::shared_ptr<ChangedFiles> from;
    bool is_others = false;
    std::string kind;
    auto operator<=>(const Queue&) const = default;
  };
  struct Answer {
    Moment at;
    /// Nothing when the service does not know the file.
    std::optional<engine::ThreatLookupResult> known;
  };
  struct Pause {
    Moment until;
    uint32_t failures = 0;
  };

  static Queue queue_of(const std::string& path, const std::shared_ptr<ChangedFiles>& from, bool is_others);
  std::size_t waiting_of(const std::shared_ptr<ChangedFiles>& folder) const;
  void take_renames(ChangedFiles& of);
  void folder_renamed(const std::string& from, const std::string& to);
  void forget_old_answers(Moment now);
  std::optional<Moment> next_time(bool urgent, Moment now);
  Moment paused_until(const Queue& queue) const;
  Moment allowed_at(Moment now);
  Moment collected_at(Moment oldest) const;
  std::vector<Waiting> learn(const Result<engine::CloudDetections>& answer, Moment now);

  std::mutex mutex_;
  /// The oldest first, here and in what follows. However long a queue is, a question has the oldest and the
  /// newest files of all.
  std::map<Queue, std::deque<Waiting>> waiting_;
  std::vector<Waiting> in_question_;
  std::deque<Moment> asked_;
  /// SHA-256 and path of everything that waits or is in question.
  std::set<std::pair<std::string, std::string>> pending_;
  std::unordered_map<std::string, Answer> answers_;
  Moment oldest_answer_;
  /// Of the folders whose files were in a question that failed, until one is answered.
  std::map<std::shared_ptr<ChangedFiles>, Pause> pauses_;
};

}  // namespace monitors

#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <filesystem>
#include <functional>
#include <mutex>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/clock.h"
#include "base/tasks.h"
#include "engine/cloud_lookup.h"
#include "engine/scan_workers.h"
#include "state/detection.h"

namespace db {
struct ThreatLogEntry;
}

namespace engine {

/// Earlier findings that a scan meets again. One is cleared when everything about its file was examined and
/// asked, and nobody knew anything bad; and allowed when the person excluded its folder or trusts its content
/// by now.
class Rechecks {
 public:
  explicit Rechecks(const std::vector<db::ThreatLogEntry>& open_findings);

  void found_clean(const std::filesystem::path& file);
  void found_settled(const std::filesystem::path& file);
  /// For good, whatever is said of the file later.
  void keep_open(const std::filesystem::path& file);
  /// As the threat log writes their paths.
  std::vector<std::string> cleared() const { return those(State::Clean); }
  std::vector<std::string> allowed() const { return those(State::Settled); }

 private:
  enum class State { NotMet, Clean, Settled, StaysOpen };

  void note(const std::filesystem::path& file, State state);
  std::vector<std::string> those(State state) const;

  std::unordered_map<std::string, State> earlier_;
};

/// The detection that the service's answer makes of a file.
types::ThreatInfo cloud_threat(const std::filesystem::path& file, const ThreatLookupResult& known,
                               types::Verdict verdict, times::Time looked_at);

/// What one scan asks the cloud service about the files that it found clean, beside the scan and a few
/// requests at once. All calls come from the scan's thread.
class CloudQuestions {
 public:
  /// What these refer to outlives this.
  CloudQuestions(CloudLookup lookup, Rechecks& rechecks, const Clock& clock = system_clock())
      : lookup_(std::move(lookup)), rechecks_(rechecks), clock_(clock) {}

  /// Notes a question for everything in the archive, then one for the file itself. Never waits.
  void add(const ScannedFile& clean);

  /// What the answers since the last call tell: a detection for each file that the service knows, one a scan.
  /// After a silent service nothing is asked for a while.
  std::vector<types::Detection> detections();
  /// The same once everything is answered. It waits no longer than `longest`, or until `stop` is requested;
  /// nothing is learned from what is unanswered then, and nothing more can be asked.
  std::vector<types::Detection> last_detections(std::chrono::nanoseconds longest, std::stop_token stop);

  /// Files about which nothing could be learned.
  uint64_t unchecked() const { return unchecked_; }

 private:
  struct Asking {
    std::filesystem::path path;
    hasher::FileHashes hashes;
    /// For what lies in an archive, the archive's own digest.
    std::optional<std::string> archive_sha256;
    bool fully_examined = false;
    times::Time looked_at;
  };
  struct Answered {
    std::vector<Asking> questions;
    Result<CloudDetections> answer;
  };

  void send();
  void ask_waiting();
  Result<CloudDetections> ask(const std::vector<Asking>& questions);
  void learn(const Answered& answered, std::vector<types::Detection>& detections);

  const CloudLookup lookup_;
  Rechecks& rechecks_;
  const Clock& clock_;

  // Of the scan's thread.
  std::vector<Asking> asking_;
  std::unordered_set<std::string> flagged_;
  uint64_t unchecked_ = 0;
  std::string why_unchecked_;

  // Of all threads.
  std::mutex mutex_;
  std::condition_variable_any all_answered_;
  std::deque<std::vector<Asking>> waiting_;
  std::vector<Answered> answered_;
  std::size_t unanswered_ = 0;  ///< questions that wait or are being asked
  int askers_ = 0;
  times::Time silent_until_;
  std::chrono::seconds next_silence_{60};

  Tasks threads_;  // ends first
};

}  // namespace engine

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
/// by now. Answers come late: what has changed since the look at it stays open.
class Rechecks {
 public:
  explicit Rechecks(const std::vector<db::ThreatLogEntry>& open_findings);

  void found_clean(const std::string& file, times::Time looked_at);
  void found_trusted(const std::string& file, times::Time looked_at);
  void found_excluded(const std::string& file);
  /// For good, whatever is said of the file later.
  void keep_open(const std::string& file);
  /// As the threat log writes their paths.
  std::vector<std::string> cleared() const { return those(State::Clean); }
  std::vector<std::string> allowed() const { return those(State::Allowed); }

 private:
  enum class State { NotMet, Clean, Allowed, StaysOpen };
  struct Earlier {
    State state = State::NotMet;
    times::Time looked_at = times::Time::max();
  };

  void note(const std::string& file, const Earlier& met);
  std::vector<std::string> those(State state) const;

  std::unordered_map<std::string, Earlier> earlier_;
};

/// The detection that the service's answer makes of a file.
types::ThreatInfo cloud_threat(const std::filesystem::path& file, const ThreatLookupResult& known,
                               types::Verdict verdict, times::Time looked_at);

/// How long a scan lets the cloud service hold it up.
struct CloudPatience {
  /// While nothing comes from it.
  std::chrono::nanoseconds in_silence = std::chrono::seconds(10);
  /// After its last answer, until it counts as silent: it may only be starting anew.
  std::chrono::nanoseconds for_its_return = std::chrono::seconds(10);
  /// In all, however it answers: nobody may watch the scan.
  std::chrono::nanoseconds altogether = std::chrono::hours(1);
};

/// What one scan asks the cloud service about the files that it found clean, beside the scan and a few
/// requests at once. What the service refuses is asked again later, up to five times. One that is silent, or
/// refuses everything, is left in peace for longer and longer, and nothing is learned of what is open then.
/// All calls come from the scan's thread.
class CloudQuestions {
 public:
  /// What these refer to outlives this.
  CloudQuestions(CloudLookup lookup, Rechecks& rechecks, const Clock& clock = system_clock(),
                 CloudPatience patience = {})
      : lookup_(std::move(lookup)), rechecks_(rechecks), clock_(clock), patience_(patience) {}
  ~CloudQuestions();

  /// Notes a question for everything in the archive, then one for the file itself. While too many are open,
  /// it waits for answers until `stop` is requested.
  void add(const ScannedFile& clean, const std::stop_token& stop);

  /// What the answers since the last call tell: a detection for each file that the service knows, one a scan.
  std::vector<types::Detection> detections();

  /// After the last file: how many are not answered yet.
  uint64_t files_left();
  /// Waits for the next answers; false once there is nothing more to wait for, or `stop` is requested.
  bool wait_for_answers(const std::stop_token& stop);
  /// Ends the asking: nothing is learned of what is open.
  std::vector<types::Detection> last_detections();

  /// Files about which nothing could be learned.
  uint64_t unchecked() const { return unchecked_; }

 private:
  using Moment = std::chrono::steady_clock::time_point;

  struct Asking {
    /// As text, since a path takes five times the memory.
    std::string path;
    hasher::FileHashes hashes;
    /// For what lies in an archive, the archive's own digest.
    std::optional<std::string> archive_sha256;
    bool fully_examined = false;
    times::Time looked_at;
  };
  struct Request {
    std::vector<Asking> questions;
    /// Not to be asked earlier.
    Moment due = {};
    int refused = 0;  ///< how often
  };
  struct Answered {
    std::vector<Asking> questions;
    Result<CloudDetections> answer;
  };

  void note(Asking question);
  void send();
  bool is_full();
  void give_up();
  void ask_waiting();
  CloudAnswer ask(const std::vector<Asking>& questions, std::stop_token stop) const;
  void learn(const Answered& answered, std::vector<types::Detection>& detections);

  // With the mutex held.
  void take_answer(Request request, CloudAnswer answer, uint64_t heard_before);
  void fall_silent(std::string_view why);
  void close(std::vector<Asking> questions, Result<CloudDetections> answer);

  const CloudLookup lookup_;
  Rechecks& rechecks_;
  const Clock& clock_;

  // Of the scan's thread.
  CloudPatience patience_;
  /// Waited since the last sign of life.
  std::chrono::nanoseconds silence_{0};
  uint64_t last_heard_ = 0;
  std::vector<Asking> asking_;
  std::unordered_set<std::string> flagged_;
  uint64_t unchecked_ = 0;
  std::string why_unchecked_;

  // Of all threads.
  std::mutex mutex_;
  std::condition_variable_any changed_;
  std::deque<Request> waiting_;
  std::vector<Answered> answered_;
  std::size_t open_ = 0;  ///< questions that wait or are being asked
  uint64_t files_open_ = 0;
  int askers_ = 0;
  /// Signs of life from the service.
  uint64_t heard_ = 0;
  int refused_in_a_row_ = 0;
  Moment last_answer_ = {};
  /// Nothing is asked until then.
  Moment rests_until_ = {};
  std::stop_source requests_;
  times::Time silent_until_;
  std::chrono::seconds next_silence_{60};

  Tasks threads_;  // ends first
};

}  // namespace engine

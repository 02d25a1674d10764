/*
 * Checks clean scan results against what the cloud service knows, and batches the questions about
 * digests it has not answered yet. A digest moves from a waiting queue into the single open
 * question. From there it becomes a kept answer, returns to its queue after a failure, or sends
 * its file back to the folder for another scan, which then finds the answer here. The pending
 * pairs of digest and path cover that whole way. One mutex guards all this state, and each
 * non-empty ask() must be followed by take_answer(), because no other question starts before it.
 */
#include "protection/monitors/realtime_cloud.h"

#include <algorithm>
#include <ranges>

#include "base/logging.h"
#include "base/text.h"
#include "engine/cloud_questions.h"
#include "engine/path_rules.h"
#include "protection/monitors/waiting_files.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;
using types::Verdict;

// Also the room left to a queue when its folder is full, the limit for another account's queue,
// and the number of waiting files at which a question no longer waits to collect more.
constexpr std::size_t kMostInQuestion = 250;
/// In one queue, and in all of a folder.
constexpr std::size_t kMostWaiting = 20'000;
constexpr std::size_t kMostOfFolder = 2 * kMostWaiting;
constexpr auto kAnswerHolds = 6h;
/// At most so many questions within a minute; from the fifth on they are further apart.
constexpr std::size_t kMostQuestions = 20;
constexpr std::size_t kManyQuestions = 5;
/// The last of them are spread over what is left of the minute.
constexpr std::size_t kSpreadQuestions = 5;

bool is_unwanted_program(const std::optional<std::string>& name) {
  return name && text::same_ignoring_case(std::string_view(*name).substr(0, 3), "pua");
}

// A missing severity counts as grave. A "high" threat becomes Malicious, but with a name or family
// that begins with "PUA" only Suspicious.
Verdict verdict_of(const engine::ThreatLookupResult& known) {
  const bool is_grave = !known.severity || *known.severity == "critical" || *known.severity == "high";
  const bool is_unwanted = is_unwanted_program(known.threat_name) || is_unwanted_program(known.family);
  return is_grave && !is_unwanted ? Verdict::Malicious : Verdict::Suspicious;
}

void turn_into_finding(const std::filesystem::path& path, const engine::ThreatLookupResult& known,
                       engine::FileScanResult& result) {
  result.verdict = verdict_of(known);
  result.threat = engine::cloud_threat(path, known, result.verdict, result.looked_at);
}

}  // namespace

engine::FileScanResult RealtimeCloud::check(const std::filesystem::path& path, engine::FileScanResult result,
                                            Moment now, const std::shared_ptr<ChangedFiles>& from,
                                            bool is_others) {
  if (result.verdict != Verdict::Clean || result.not_checked || !result.hashes) return result;
  if (!engine::quick_scan_wants(path)) return result;
  const std::lock_guard held(mutex_);
  forget_old_answers(now);
  std::vector<hasher::FileHashes> digests = result.archive_entries;
  digests.push_back(*result.hashes);
  for (const hasher::FileHashes& hashes : digests) {
    const auto answer = answers_.find(hashes.sha256);
    // An answer of "unknown" is no finding, but it keeps the digest out of the queue in the second
    // loop.
    if (answer == answers_.end() || !answer->second.known) continue;
    turn_into_finding(path, *answer->second.known, result);
    return result;
  }
  std::deque<Waiting>& waiting = waiting_[queue_of(path, from, is_others)];
  // A short queue always has room: others may have filled all of the folder's places.
  const std::size_t most = waiting_of(from) < kMostOfFolder ? kMostWaiting : kMostInQuestion;
  for (const hasher::FileHashes& hashes : digests) {
    if (answers_.contains(hashes.sha256)) continue;
    if (is_others && waiting.size() >= kMostInQuestion) break;
    if (waiting.size() >= most) {
      logging::warn("Real-time cloud lookup: {} files are waiting; {} is not added", waiting.size(),
                    path.native());
      break;
    }
    // The insertion fails when this digest already waits under this path, so a file scanned twice
    // before the answer is asked about once.
    if (pending_.emplace(hashes.sha256, path).second) waiting.push_back({path, hashes, now, from, is_others});
  }
  return result;
}

std::size_t RealtimeCloud::waiting_of(const std::shared_ptr<ChangedFiles>& folder) const {
  std::size_t count = 0;
  for (const auto& [queue, files] : waiting_)
    if (queue.from == folder) count += files.size();
  return count;
}

RealtimeCloud::Queue RealtimeCloud::queue_of(const std::string& path,
                                             const std::shared_ptr<ChangedFiles>& from, bool is_others) {
  const bool has_kind = !is_others && engine::name_decides(path);
  return {from, is_others, has_kind ? text::ascii_lower(engine::extension_of(path)) : ""};
}

/// Looks through them only when the oldest is due, not for every file.
void RealtimeCloud::forget_old_answers(Moment now) {
  if (answers_.empty() || now - oldest_answer_ < kAnswerHolds) return;
  // Starts from now and moves back to the oldest answer kept: with answers from 0 h and 2 h, the
  // pass at 6 h drops the first, and the next pass comes at 8 h.
  oldest_answer_ = now;
  std::erase_if(answers_, [&](const auto& entry) {
    const Moment at = entry.second.at;
    if (now - at >= kAnswerHolds) return true;
    oldest_answer_ = std::min(oldest_answer_, at);
    return false;
  });
}

std::optional<Moment> RealtimeCloud::next_question(bool urgent, Moment now) {
  const std::lock_guard held(mutex_);
  return next_time(urgent, now);
}

// Expects the lock to be held. The time it gives is never before `now`, because allowed_at() is at
// least that. Files of paused folders count only by the end of their pause.
std::optional<Moment> RealtimeCloud::next_time(bool urgent, Moment now) {
  std::size_t persons = 0;
  Moment oldest = Moment::max(), pauses_end = Moment::max();
  for (const auto& [queue, files] : waiting_) {
    if (files.empty()) continue;
    if (const Moment until = paused_until(queue); until > now) {
      pauses_end = std::min(pauses_end, until);
      continue;
    }
    oldest = std::min(oldest, files.front().at);
    if (!queue.is_others) persons += files.size();
  }
  if (!in_question_.empty() || std::min(oldest, pauses_end) == Moment::max()) return std::nullopt;
  const Moment allowed = allowed_at(now);
  if (oldest == Moment::max()) return std::max(allowed, pauses_end);
  if (persons >= kMostInQuestion) return allowed;
  const Moment patient = urgent ? oldest + 2s : now;
  return std::max({allowed, collected_at(oldest), patient});
}

/// After a failure. What comes into other folders is asked about meanwhile.
Moment RealtimeCloud::paused_until(const Queue& queue) const {
  const auto pause = pauses_.find(queue.from);
  return pause == pauses_.end() ? Moment() : pause->second.until;
}

/// By the limit on questions within a minute.
Moment RealtimeCloud::allowed_at(Moment now) {
  while (!asked_.empty() && now - asked_.front() >= 1min) asked_.pop_front();
  if (asked_.size() < kMostQuestions - kSpreadQuestions) return now;
  // Thousands of files use the others up at once, and a download must not wait for the end of the minute.
  const int64_t left = static_cast<int64_t>(kMostQuestions) - std::ssize(asked_);
  // With 15 questions asked, the first at 0 s and the last at 30 s, five are left, and the 16th
  // may come at 30 + 30 / 6 = 35 s. After 20 the divisor is 1, which gives the moment when the
  // first is a minute old.
  return std::max(now, asked_.back() + (asked_.front() + 1min - asked_.back()) / (left + 1));
}

/// A burst of files goes into one question.
Moment RealtimeCloud::collected_at(Moment oldest) const {
  const auto delay = asked_.size() >= kManyQuestions ? std::chrono::milliseconds(4s) : 150ms;
  return (asked_.empty() ? oldest : std::max(oldest, asked_.back())) + delay;
}

std::vector<std::string> RealtimeCloud::ask(bool urgent, Moment now) {
  const std::lock_guard held(mutex_);
  const auto next = next_time(urgent, now);
  if (!next || *next > now) return {};
  asked_.push_back(now);
  // A quarter are the newest: who downloaded something a moment ago must not wait for thousands of others.
  int turn = 0;
  // Each turn takes one file from every queue that may give one, until 250 are taken or a whole
  // turn finds none, so a long queue cannot crowd out a short one.
  for (bool any = true; any; ++turn) {
    const bool newest = turn % 4 == 1;
    any = false;
    for (auto& [queue, files] : waiting_) {
      if (files.empty() || in_question_.size() == kMostInQuestion || paused_until(queue) > now) continue;
      in_question_.push_back(std::move(newest ? files.back() : files.front()));
      newest ? files.pop_back() : files.pop_front();
      any = true;
    }
  }
  std::vector<std::string> digests;
  for (const Waiting& one : in_question_) {
    digests.push_back(one.hashes.md5);
    digests.push_back(one.hashes.sha256);
  }
  return digests;
}

void RealtimeCloud::take_answer(const Result<engine::CloudDetections>& answer, Moment now) {
  std::vector<Waiting> known;
  std::set<std::shared_ptr<ChangedFiles>> who_waits;
  {
    const std::lock_guard held(mutex_);
    known = learn(answer, now);
    for (const auto& [queue, files] : waiting_)
      if (!files.empty()) who_waits.insert(queue.from);
  }
  // Without the lock, since a flooded folder may keep its queue for seconds.
  for (const Waiting& one : known) one.from->queue_of(one.path).push_first(one.path);
  for (const auto& from : who_waits) from->files().wake();  // whichever comes first asks next
  // Only now, when the files are in their folders' queues: if they were erased earlier,
  // is_settled() could report an end while a known file was in neither place.
  const std::lock_guard held(mutex_);
  for (const Waiting& one : known) pending_.erase({one.hashes.sha256, one.path});
}

/// Gives the files that the service knows. They stay pending until they wait for their scan.
std::vector<RealtimeCloud::Waiting> RealtimeCloud::learn(const Result<engine::CloudDetections>& answer,
                                                         Moment now) {
  for (const auto& [queue, files] : waiting_) take_renames(*queue.from);  // its queues have followed them
  // Emptied only after the renames are applied, which change paths in here too. From now on
  // next_time() may allow another question.
  std::vector<Waiting> asked = std::exchange(in_question_, {});
  if (!answer.ok()) {
    std::set<std::shared_ptr<ChangedFiles>> folders;
    // In reverse, so that the file taken first is at the front again. It keeps its time and its
    // place in pending_.
    for (Waiting& one : std::views::reverse(asked)) {
      folders.insert(one.from);
      waiting_[queue_of(one.path, one.from, one.is_others)].push_front(std::move(one));
    }
    for (const auto& folder : folders) {
      Pause& pause = pauses_[folder];
      // Pauses of 1, 2, 4 and 8 minutes, then 10 each time. The shift is capped at 8 so that a
      // long row of failures cannot overflow it.
      pause.until = now + std::min(1min * (1 << std::min(pause.failures, 8u)), 10min);
      ++pause.failures;
    }
    return {};
  }
  pauses_.clear();
  if (answers_.empty()) oldest_answer_ = now;
  std::erase_if(asked, [&](const Waiting& one) {
    const engine::ThreatLookupResult* known = answer->get(one.hashes.md5);
    if (known == nullptr) known = answer->get(one.hashes.sha256);
    answers_[one.hashes.sha256] = {now, known == nullptr ? std::nullopt : std::optional(*known)};
    // What is unknown is done with here; known files stay in `asked` and pending for
    // take_answer().
    if (known == nullptr) pending_.erase({one.hashes.sha256, one.path});
    return known == nullptr;
  });
  return asked;
}

bool RealtimeCloud::is_settled() {
  const std::lock_guard held(mutex_);
  std::size_t without_answer = 0;
  for (const auto& [folder, pause] : pauses_) without_answer += waiting_of(folder);
  // Files waiting in a folder whose question failed do not hold up the end, but files in question
  // do: with 12 waiting there and 3 in question, 15 pending exceed 12.
  return pending_.size() <= without_answer;
}

void RealtimeCloud::follow_renames(ChangedFiles& of) {
  const std::lock_guard held(mutex_);
  take_renames(of);
}

void RealtimeCloud::take_renames(ChangedFiles& of) {
  for (const auto& [from, to] : of.take_renames()) folder_renamed(from, to);
}

void RealtimeCloud::folder_renamed(const std::string& from, const std::string& to) {
  const auto follow = [&](Waiting& one) {
    const std::string before = one.path;
    if (!follow_folder(one.path, from, to)) return;
    // The pair must change with the path. Otherwise the later erase would miss it, and
    // is_settled() could stay false.
    pending_.erase({one.hashes.sha256, before});
    pending_.emplace(one.hashes.sha256, one.path);
  };
  for (auto& [queue, files] : waiting_) std::ranges::for_each(files, follow);
  std::ranges::for_each(in_question_, follow);
}

}  // namespace monitors

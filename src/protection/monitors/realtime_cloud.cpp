#include "protection/monitors/realtime_cloud.h"

#include <algorithm>

#include "base/logging.h"
#include "base/text.h"
#include "engine/cloud_questions.h"
#include "engine/path_rules.h"
#include "protection/monitors/waiting_files.h"

namespace monitors {

namespace {

using namespace std::chrono_literals;
using types::Verdict;

constexpr std::size_t kMostInQuestion = 250;
constexpr std::size_t kMostWaiting = 20'000;
constexpr auto kAnswerHolds = 6h;
/// At most so many questions within a minute; from the fifth on they are further apart.
constexpr std::size_t kMostQuestions = 20;
constexpr std::size_t kManyQuestions = 5;
constexpr auto kBetweenMany = 4s;
/// About other accounts' files alone: the person's next question always comes first, and finds room.
constexpr auto kBetweenManyOfOthers = 6s;

bool is_unwanted_program(const std::optional<std::string>& name) {
  return name && text::same_ignoring_case(std::string_view(*name).substr(0, 3), "pua");
}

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
                                            Moment now, bool is_others) {
  if (result.verdict != Verdict::Clean || result.not_checked || !result.hashes) return result;
  if (!engine::quick_scan_wants(path)) return result;
  forget_old_answers(now);
  std::vector<hasher::FileHashes> digests = result.archive_entries;
  digests.push_back(*result.hashes);
  for (const hasher::FileHashes& hashes : digests) {
    const auto answer = answers_.find(hashes.sha256);
    if (answer == answers_.end() || !answer->second.known) continue;
    turn_into_finding(path, *answer->second.known, result);
    return result;
  }
  for (const hasher::FileHashes& hashes : digests) {
    if (answers_.contains(hashes.sha256)) continue;
    if (is_others && waiting_.size() >= kMostInQuestion) break;
    if (waiting_.size() >= kMostWaiting) {
      logging::warn("Real-time cloud lookup: {} files are waiting; {} is not added", kMostWaiting,
                    path.native());
      break;
    }
    if (!pending_.emplace(hashes.sha256, path).second) continue;
    waiting_.push_back({path, hashes, now, is_others});
    if (!is_others) ++persons_waiting_;
  }
  return result;
}

/// Looks through them only when the oldest is due, not for every file.
void RealtimeCloud::forget_old_answers(Moment now) {
  if (answers_.empty() || now - oldest_answer_ < kAnswerHolds) return;
  oldest_answer_ = now;
  std::erase_if(answers_, [&](const auto& entry) {
    const Moment at = entry.second.at;
    if (now - at >= kAnswerHolds) return true;
    oldest_answer_ = std::min(oldest_answer_, at);
    return false;
  });
}

std::optional<Moment> RealtimeCloud::next_question(bool urgent, Moment now) {
  return next_question(urgent, now, *asked_->lock_anyway());
}

std::optional<Moment> RealtimeCloud::next_question(bool urgent, Moment now, std::deque<Moment>& asked) const {
  while (!asked.empty() && now - asked.front() >= 1min) asked.pop_front();
  if (waiting_.empty() || !in_question_.empty()) return std::nullopt;
  const Moment allowed = blocked_until(now, asked).value_or(now);
  if (persons_waiting_ >= kMostInQuestion) return allowed;
  // A burst of files goes into one question.
  const std::chrono::milliseconds many = persons_waiting_ == 0 ? kBetweenManyOfOthers : kBetweenMany;
  const auto delay = asked.size() >= kManyQuestions ? many : 150ms;
  const Moment collected = std::max(waiting_.front().at, asked.empty() ? Moment() : asked.back()) + delay;
  const Moment patient = urgent ? waiting_.front().at + 2s : now;
  return std::max({allowed, collected, patient});
}

/// By the limit on questions within a minute, or by a failure.
std::optional<Moment> RealtimeCloud::blocked_until(Moment now, const std::deque<Moment>& asked) const {
  std::optional<Moment> until = paused_until_ > now ? paused_until_ : std::nullopt;
  if (asked.size() >= kMostQuestions) until = std::max(until, std::optional(asked.front() + 1min));
  return until;
}

std::vector<std::string> RealtimeCloud::ask(bool urgent, Moment now) {
  {
    const auto asked = asked_->lock_anyway();
    const auto next = next_question(urgent, now, *asked);
    if (!next || *next > now) return {};
    asked->push_back(now);
  }
  const auto end = waiting_.begin() + static_cast<std::ptrdiff_t>(std::min(waiting_.size(), kMostInQuestion));
  in_question_.assign(std::make_move_iterator(waiting_.begin()), std::make_move_iterator(end));
  waiting_.erase(waiting_.begin(), end);
  persons_waiting_ -= persons_among(in_question_);
  std::vector<std::string> digests;
  for (const Waiting& one : in_question_) {
    digests.push_back(one.hashes.md5);
    digests.push_back(one.hashes.sha256);
  }
  return digests;
}

std::vector<std::string> RealtimeCloud::take_answer(const Result<engine::CloudDetections>& answer,
                                                    Moment now) {
  std::vector<Waiting> asked = std::exchange(in_question_, {});
  if (!answer.ok()) {
    persons_waiting_ += persons_among(asked);
    waiting_.insert(waiting_.begin(), std::make_move_iterator(asked.begin()),
                    std::make_move_iterator(asked.end()));
    paused_until_ = now + std::min(1min * (1 << std::min(failures_, 8u)), 10min);
    ++failures_;
    return {};
  }
  failures_ = 0;
  paused_until_.reset();
  if (answers_.empty()) oldest_answer_ = now;
  std::vector<std::string> known_files;
  for (Waiting& one : asked) {
    pending_.erase({one.hashes.sha256, one.path});
    const engine::ThreatLookupResult* known = answer->get(one.hashes.md5);
    if (known == nullptr) known = answer->get(one.hashes.sha256);
    answers_[one.hashes.sha256] = {now, known == nullptr ? std::nullopt : std::optional(*known)};
    if (known != nullptr) known_files.push_back(std::move(one.path));
  }
  return known_files;
}

void RealtimeCloud::folder_renamed(const std::string& from, const std::string& to) {
  const auto follow = [&](Waiting& one) {
    const std::string before = one.path;
    if (!follow_folder(one.path, from, to)) return;
    pending_.erase({one.hashes.sha256, before});
    pending_.emplace(one.hashes.sha256, one.path);
  };
  std::ranges::for_each(waiting_, follow);
  std::ranges::for_each(in_question_, follow);
}

}  // namespace monitors

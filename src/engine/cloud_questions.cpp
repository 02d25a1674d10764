#include "engine/cloud_questions.h"

#include <algorithm>
#include <iterator>

#include "base/logging.h"
#include "db/threat_log.h"

namespace engine {

namespace {

using namespace std::chrono_literals;

/// They fill one request, each with two digests.
constexpr std::size_t kQuestionsAtOnce = 250;
constexpr int kRequestsAtOnce = 4;
/// Some 30 MiB.
constexpr std::size_t kMostUnanswered = 100'000;

}  // namespace

types::ThreatInfo cloud_threat(const std::filesystem::path& file, const ThreatLookupResult& known,
                               types::Verdict verdict, times::Time looked_at) {
  const std::string severity = known.severity.value_or("");
  const bool is_plain = severity == "low" || severity == "medium" || severity == "critical";
  return new_threat(file, known.threat_name.value_or("Cloud.Known.Signature"), is_plain ? severity : "high",
                    known.family.value_or("Cloud"), verdict, looked_at);
}

Rechecks::Rechecks(const std::vector<db::ThreatLogEntry>& open_findings) {
  for (const db::ThreatLogEntry& finding : open_findings) earlier_.emplace(finding.path, State::NotMet);
}

void Rechecks::found_clean(const std::filesystem::path& file) { note(file, State::Clean); }

void Rechecks::found_settled(const std::filesystem::path& file) { note(file, State::Settled); }

void Rechecks::keep_open(const std::filesystem::path& file) { note(file, State::StaysOpen); }

void Rechecks::note(const std::filesystem::path& file, State state) {
  const auto earlier = earlier_.find(file.native());
  if (earlier != earlier_.end()) earlier->second = std::max(earlier->second, state);
}

std::vector<std::string> Rechecks::those(State wanted) const {
  std::vector<std::string> paths;
  for (const auto& [path, state] : earlier_) {
    if (state == wanted) paths.push_back(path);
  }
  return paths;
}

void CloudQuestions::add(const ScannedFile& clean) {
  const FileScanResult& result = clean.result;
  for (const hasher::FileHashes& entry : result.archive_entries) {
    asking_.push_back({clean.path, entry, result.hashes->sha256, result.fully_examined, result.looked_at});
  }
  asking_.push_back({clean.path, *result.hashes, std::nullopt, result.fully_examined, result.looked_at});
  if (asking_.size() >= kQuestionsAtOnce) send();
}

void CloudQuestions::send() {
  std::vector<Asking> questions = std::exchange(asking_, {});
  if (questions.empty()) return;
  {
    const std::lock_guard lock(mutex_);
    if (unanswered_ >= kMostUnanswered) {
      answered_.push_back({std::move(questions), error::scan("the service answers too slowly")});
      return;
    }
    unanswered_ += questions.size();
    waiting_.push_back(std::move(questions));
    if (askers_ == kRequestsAtOnce) return;
    ++askers_;
  }
  if (threads_.run([this] { ask_waiting(); }).ok()) return;
  const std::lock_guard lock(mutex_);
  --askers_;  // another one asks these too
}

/// On a thread of its own.
void CloudQuestions::ask_waiting() {
  std::unique_lock lock(mutex_);
  while (!waiting_.empty() && !threads_.stopping().stop_requested()) {
    std::vector<Asking> questions = std::move(waiting_.front());
    waiting_.pop_front();
    lock.unlock();
    Result<CloudDetections> answer = ask(questions);
    lock.lock();
    unanswered_ -= questions.size();
    answered_.push_back({std::move(questions), std::move(answer)});
  }
  --askers_;
  all_answered_.notify_all();
}

Result<CloudDetections> CloudQuestions::ask(const std::vector<Asking>& questions) {
  {
    const std::lock_guard lock(mutex_);
    if (clock_.now() < silent_until_) return error::scan("the service did not answer a while ago");
  }
  std::vector<std::string> digests;
  digests.reserve(questions.size() * 2);
  for (const Asking& question : questions) {
    digests.push_back(question.hashes.md5);
    digests.push_back(question.hashes.sha256);
  }
  Result<CloudDetections> answer = lookup_(digests, threads_.stopping());
  const std::lock_guard lock(mutex_);
  if (answer.ok()) {
    next_silence_ = 60s;
  } else if (clock_.now() >= silent_until_) {  // else another request that failed beside this one was counted
    silent_until_ = clock_.now() + next_silence_;
    next_silence_ = std::min(next_silence_ * 2, std::chrono::seconds(10min));
  }
  return answer;
}

std::vector<types::Detection> CloudQuestions::detections() {
  std::vector<Answered> answered;
  {
    const std::lock_guard lock(mutex_);
    answered.swap(answered_);
  }
  std::vector<types::Detection> detections;
  for (const Answered& one : answered) learn(one, detections);
  return detections;
}

std::vector<types::Detection> CloudQuestions::last_detections(std::chrono::nanoseconds longest,
                                                              std::stop_token stop) {
  send();
  std::unique_lock lock(mutex_);
  if (!all_answered_.wait_for(lock, stop, longest, [&] { return unanswered_ == 0; })) {
    lock.unlock();
    threads_.stop();
    lock.lock();
    std::vector<Asking> rest;
    for (auto& questions : waiting_) std::ranges::move(questions, std::back_inserter(rest));
    waiting_.clear();
    answered_.push_back({std::move(rest), error::scan("the service answers too slowly")});
  }
  lock.unlock();
  auto last = detections();
  // Once a scan: without the service every request fails, and thousands of lines would push out all others.
  if (unchecked_ > 0) {
    logging::warn("Cloud lookup unavailable ({}); {} file(s) were checked locally only", why_unchecked_,
                  unchecked_);
  }
  return last;
}

void CloudQuestions::learn(const Answered& answered, std::vector<types::Detection>& detections) {
  const auto& [questions, answer] = answered;
  if (!answer.ok()) {
    const auto files =
        std::ranges::count_if(questions, [](const Asking& question) { return !question.archive_sha256; });
    if (unchecked_ == 0) why_unchecked_ = answer.error().message;
    unchecked_ += static_cast<uint64_t>(files);
    for (const Asking& question : questions) rechecks_.keep_open(question.path);
    return;
  }
  for (const Asking& question : questions) {
    const ThreatLookupResult* known = answer->get(question.hashes.md5);
    if (known == nullptr) known = answer->get(question.hashes.sha256);
    if (known == nullptr && question.fully_examined) rechecks_.found_clean(question.path);
    if (known == nullptr) continue;
    rechecks_.keep_open(question.path);
    if (!flagged_.insert(question.path.native()).second) continue;
    detections.push_back({cloud_threat(question.path, *known, types::Verdict::Suspicious, question.looked_at),
                          question.archive_sha256.value_or(question.hashes.sha256), question.path});
  }
}

}  // namespace engine

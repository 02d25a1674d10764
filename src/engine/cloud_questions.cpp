#include "engine/cloud_questions.h"

#include <algorithm>

#include "base/logging.h"

namespace engine {

namespace {

using namespace std::chrono_literals;

}  // namespace

types::ThreatInfo cloud_threat(const std::filesystem::path& file, const engine::ThreatLookupResult& known,
                               types::Verdict verdict) {
  const std::string severity = known.severity.value_or("");
  const bool is_plain = severity == "low" || severity == "medium" || severity == "critical";
  return new_threat(file, known.threat_name.value_or("Cloud.Known.Signature"), is_plain ? severity : "high",
                    known.family.value_or("Cloud"), verdict);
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
    asking_.push_back({clean.path, entry, result.hashes->sha256, result.fully_examined});
  }
  asking_.push_back({clean.path, *result.hashes, std::nullopt, result.fully_examined});
}

Result<engine::CloudDetections> CloudQuestions::ask(const std::vector<Asking>& questions,
                                                    const std::stop_token& stop) {
  if (clock_.now() < silent_until_) return error::scan("the service did not answer a while ago");
  std::vector<std::string> digests;
  digests.reserve(questions.size() * 2);
  for (const Asking& question : questions) {
    digests.push_back(question.hashes.md5);
    digests.push_back(question.hashes.sha256);
  }
  Result<engine::CloudDetections> answer = lookup_(digests, stop);
  if (answer.ok()) {
    next_silence_ = 60s;
  } else {
    silent_until_ = clock_.now() + next_silence_;
    next_silence_ = std::min(next_silence_ * 2, std::chrono::seconds(10min));
  }
  return answer;
}

std::vector<types::Detection> CloudQuestions::drain_cloud_lookups(std::stop_token stop) {
  const std::vector<Asking> questions = std::exchange(asking_, {});
  if (questions.empty()) return {};
  const Result<engine::CloudDetections> answer = ask(questions, stop);
  if (!answer.ok()) {
    const auto files =
        std::ranges::count_if(questions, [](const Asking& question) { return !question.archive_sha256; });
    logging::warn("Cloud lookup unavailable ({}); {} file(s) were checked locally only",
                  answer.error().message, files);
    unchecked_ += static_cast<uint64_t>(files);
    for (const Asking& question : questions) rechecks_.keep_open(question.path);
    return {};
  }

  std::vector<types::Detection> detections;
  for (const Asking& question : questions) {
    const engine::ThreatLookupResult* known = answer->get(question.hashes.md5);
    if (known == nullptr) known = answer->get(question.hashes.sha256);
    if (known == nullptr && question.fully_examined) rechecks_.found_clean(question.path);
    if (known == nullptr) continue;
    rechecks_.keep_open(question.path);
    if (!flagged_.insert(question.path.native()).second) continue;
    detections.push_back({cloud_threat(question.path, *known, types::Verdict::Suspicious),
                          question.archive_sha256.value_or(question.hashes.sha256), question.path});
  }
  return detections;
}

}  // namespace engine

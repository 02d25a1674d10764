/*
 * Asks the cloud service about files that a scan found clean, while the scan goes on. The scan's
 * thread gathers questions in asking_, and send() hands them as one request to waiting_ under
 * mutex_. Up to four threads in ask_waiting() take requests from there and call the lookup without
 * the lock; close() then puts questions and answer into answered_. Back on the scan's thread,
 * detections() empties that list, and learn() makes detections of it and tells Rechecks, which
 * therefore needs no lock. last_detections() comes at the end, as it stops the threads.
 */
#include "engine/cloud_questions.h"

#include <algorithm>

#include "base/logging.h"
#include "db/findings.h"

namespace engine {

namespace {

using namespace std::chrono_literals;

/// They fill one request, each with two digests.
constexpr std::size_t kQuestionsAtOnce = 250;
constexpr int kRequestsAtOnce = 4;
/// Some 30 MiB.
constexpr std::size_t kMostOpen = 100'000;

/// Without what lies in archives.
template <class Questions>
uint64_t files_in(const Questions& questions) {
  return static_cast<uint64_t>(
      std::ranges::count_if(questions, [](const auto& question) { return !question.archive_sha256; }));
}

/// Of one that can't be looked at, nobody knows. A time that is still to come is of a clock that ran ahead.
bool may_have_changed_since(const std::string& file, times::Time looked_at) {
  const auto facts = db::look_at_found(file);
  // A file that is gone counts as unchanged, so its finding can still be cleared or allowed.
  if (!facts.ok()) return !files::is_gone(facts.error());
  return facts->changed > looked_at && facts->changed <= times::now();
}

}  // namespace

types::ThreatInfo cloud_threat(const std::filesystem::path& file, const ThreatLookupResult& known,
                               types::Verdict verdict, times::Time looked_at) {
  const std::string severity = known.severity.value_or("");
  // A missing or unfamiliar severity becomes "high", as does "high" itself.
  const bool is_plain = severity == "low" || severity == "medium" || severity == "critical";
  return new_threat(file, known.threat_name.value_or("Cloud.Known.Signature"), is_plain ? severity : "high",
                    known.family.value_or("Cloud"), verdict, looked_at);
}

Rechecks::Rechecks(const std::vector<db::ThreatLogEntry>& open_findings) {
  for (const db::ThreatLogEntry& finding : open_findings) earlier_.try_emplace(finding.path);
}

void Rechecks::found_clean(const std::string& file, times::Time looked_at) {
  note(file, {State::Clean, looked_at});
}

void Rechecks::found_trusted(const std::string& file, times::Time looked_at) {
  note(file, {State::Allowed, looked_at});
}

// No time of a look is given, so the default Time::max() stands: a later change of the file does
// not take it off the allowed ones.
void Rechecks::found_excluded(const std::string& file) { note(file, {State::Allowed}); }

void Rechecks::keep_open(const std::string& file) { note(file, {State::StaysOpen}); }

// A state can rise but not fall, so the order of the enumerators is a rule: Clean, then StaysOpen,
// then Clean again ends as StaysOpen. The same state twice keeps the first time of a look. Paths
// without an open finding are ignored.
void Rechecks::note(const std::string& file, const Earlier& met) {
  const auto earlier = earlier_.find(file);
  if (earlier != earlier_.end() && met.state > earlier->second.state) earlier->second = met;
}

std::vector<std::string> Rechecks::those(State wanted) const {
  std::vector<std::string> paths;
  for (const auto& [path, met] : earlier_) {
    if (met.state == wanted && !may_have_changed_since(path, met.looked_at)) paths.push_back(path);
  }
  return paths;
}

// With waiting_ empty, the asking threads leave their loop once their present call returns, and
// the stop request asks that call to end. The lock is released before threads_ is destroyed, or
// they could not finish.
CloudQuestions::~CloudQuestions() {
  const std::lock_guard lock(mutex_);
  waiting_.clear();
  requests_.request_stop();
  changed_.notify_all();
}

void CloudQuestions::add(const ScannedFile& clean, const std::stop_token& stop) {
  const FileScanResult& result = clean.result;
  // What asking_ would hold if nothing were sent. With 10 unsent questions a plain file makes 11,
  // and the check for fullness is skipped; with 249 it makes 250, note() sends them, and asking_
  // is empty instead.
  const std::size_t unsent = asking_.size() + result.archive_entries.size() + 1;
  for (const hasher::FileHashes& entry : result.archive_entries) {
    note({clean.path.native(), entry, result.hashes->sha256, result.fully_examined, result.looked_at});
  }
  note({clean.path.native(), *result.hashes, std::nullopt, result.fully_examined, result.looked_at});
  if (asking_.size() == unsent) return;  // so there are no more open ones than before
  while (is_full() && wait_for_answers(stop)) {
  }
  if (is_full() && !stop.stop_requested()) give_up();
}

void CloudQuestions::note(Asking question) {
  asking_.push_back(std::move(question));
  if (asking_.size() >= kQuestionsAtOnce) send();
}

void CloudQuestions::send() {
  Request request = {std::exchange(asking_, {})};
  if (request.questions.empty()) return;
  {
    const std::lock_guard lock(mutex_);
    open_ += request.questions.size();
    files_open_ += files_in(request.questions);
    // These were counted as open just above because close() subtracts them again.
    if (clock_.now() < silent_until_) {
      return close(std::move(request.questions), error::scan("the service did not answer a while ago"));
    }
    waiting_.push_back(std::move(request));
    changed_.notify_all();
    if (askers_ == kRequestsAtOnce) return;
    ++askers_;
  }
  if (threads_.run([this] { ask_waiting(); }).ok()) return;
  const std::lock_guard lock(mutex_);
  --askers_;  // another one asks these too
}

bool CloudQuestions::is_full() {
  const std::lock_guard lock(mutex_);
  return open_ >= kMostOpen;
}

/// On a thread of its own.
void CloudQuestions::ask_waiting() {
  std::unique_lock lock(mutex_);
  while (!waiting_.empty()) {
    // A request that was not refused yet has the clock's epoch as its due time, so it goes ahead
    // of those that wait out a pause. rests_until_ holds back all alike.
    const auto next = std::ranges::min_element(waiting_, {}, &Request::due);
    if (const Moment due = std::max(next->due, rests_until_); due > Moment::clock::now()) {
      changed_.wait_until(lock, due);
      // The list may have changed during the wait, so `next` is no longer valid and the choice is
      // made anew.
      continue;
    }
    Request request = std::move(*next);
    waiting_.erase(next);
    if (request.refused > 0) ++heard_;  // the pause that it asked for was no silence
    // If heard_ has grown by the time this request fails, another one was answered meanwhile, and
    // the failure is not taken for silence of the service.
    const uint64_t heard_before = heard_;
    // give_up() puts a new stop source in place, so this token belongs to the requests of its time
    // and still tells afterwards whether this one was given up.
    const std::stop_token stop = requests_.get_token();
    lock.unlock();
    CloudAnswer answer = ask(request.questions, stop);
    lock.lock();
    if (stop.stop_requested()) close(std::move(request.questions), std::move(answer.detections));
    else take_answer(std::move(request), std::move(answer), heard_before);
    changed_.notify_all();
  }
  --askers_;
}

CloudAnswer CloudQuestions::ask(const std::vector<Asking>& questions, std::stop_token stop) const {
  std::vector<std::string> digests;
  digests.reserve(questions.size() * 2);
  for (const Asking& question : questions) {
    digests.push_back(question.hashes.md5);
    digests.push_back(question.hashes.sha256);
  }
  return lookup_(digests, std::move(stop));
}

// A request ends here in one of two ways: closed with its answer or error, or back in waiting_ for
// another try. Refusals are counted per request, so one is asked at most six times for them, and
// also in a row across all requests, where the tenth counts like silence.
void CloudQuestions::take_answer(Request request, CloudAnswer answer, uint64_t heard_before) {
  constexpr int kMostRefused = 5;
  constexpr int kMostRefusedInARow = 10;
  if (!answer.is_silence) ++heard_;
  if (answer.detections.ok()) {
    refused_in_a_row_ = 0;
    next_silence_ = 60s;
    last_answer_ = Moment::clock::now();
    return close(std::move(request.questions), std::move(answer.detections));
  }
  // One connection may fail while the others work.
  const bool is_silent = heard_ == heard_before;
  if (is_silent || ++refused_in_a_row_ >= kMostRefusedInARow) {
    if (const Moment now = Moment::clock::now(); now < last_answer_ + patience_.for_its_return) {
      // With the default patience this is a rest of one second, repeated until ten seconds have
      // passed since the last good answer. These tries do not count as refusals of the request.
      rests_until_ = now + patience_.for_its_return / 10;
      waiting_.push_back(std::move(request));
      return;
    }
    fall_silent(answer.detections.error().message);
  } else if (request.refused < kMostRefused && clock_.now() >= silent_until_) {
    ++request.refused;
    request.due = Moment::clock::now() + answer.pause.value_or(1s);
    waiting_.push_back(std::move(request));
    return;
  }
  close(std::move(request.questions), std::move(answer.detections));
}

void CloudQuestions::fall_silent(std::string_view why) {
  refused_in_a_row_ = 0;
  if (clock_.now() >= silent_until_) {  // else another request that failed beside this one was counted
    silent_until_ = clock_.now() + next_silence_;
    // Silences last 60, 120, 240, 480 and then 600 seconds; a good answer sets the next one back
    // to 60.
    next_silence_ = std::min(next_silence_ * 2, std::chrono::seconds(10min));
  }
  for (Request& request : std::exchange(waiting_, {})) {
    close(std::move(request.questions), error::scan(std::string(why)));
  }
}

void CloudQuestions::close(std::vector<Asking> questions, Result<CloudDetections> answer) {
  // Both counts have to be lowered before the questions are moved away below.
  open_ -= questions.size();
  files_open_ -= files_in(questions);
  answered_.push_back({std::move(questions), std::move(answer)});
}

std::vector<types::Detection> CloudQuestions::detections() {
  std::vector<Answered> answered;
  {
    // The list is swapped out so that learn() runs without the lock and the asking threads need
    // not wait for it.
    const std::lock_guard lock(mutex_);
    answered.swap(answered_);
  }
  std::vector<types::Detection> detections;
  for (const Answered& one : answered) learn(one, detections);
  return detections;
}

bool CloudQuestions::wait_for_answers(const std::stop_token& stop) {
  std::unique_lock lock(mutex_);
  // A sign of life since the last call starts the count of silence anew. If 4 of 10 silent seconds
  // are used up, this call waits at most 6 more; what it waits is also taken from the patience for
  // the whole scan.
  if (std::exchange(last_heard_, heard_) != heard_) silence_ = {};
  const auto longest = std::min(patience_.in_silence - silence_, patience_.altogether);
  const auto begun = Moment::clock::now();
  const bool has_heard =
      changed_.wait_for(lock, stop, longest, [&] { return heard_ != last_heard_ || open_ == 0; });
  const auto waited = Moment::clock::now() - begun;
  silence_ += waited;
  patience_.altogether -= waited;
  return has_heard && open_ > 0;
}

uint64_t CloudQuestions::files_left() {
  send();
  const std::lock_guard lock(mutex_);
  return files_open_;
}

/// Requests that are under way end soon.
void CloudQuestions::give_up() {
  const std::lock_guard lock(mutex_);
  if (open_ == 0) return;
  std::exchange(requests_, {}).request_stop();
  fall_silent("the service answers too slowly");
  changed_.notify_all();
}

// The order matters: send() makes a request of the remainder, give_up() closes what waits, and the
// threads are stopped before the last collection because they close the requests still under way.
std::vector<types::Detection> CloudQuestions::last_detections() {
  send();
  give_up();
  threads_.stop();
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
    if (unchecked_ == 0) why_unchecked_ = answer.error().message;
    unchecked_ += files_in(questions);
    for (const Asking& question : questions) rechecks_.keep_open(question.path);
    return;
  }
  for (const Asking& question : questions) {
    const ThreatLookupResult* known = answer->get(question.hashes.md5);
    if (known == nullptr) known = answer->get(question.hashes.sha256);
    // Each entry of an archive is judged by itself under the archive's path. An unknown entry may
    // note it as clean, but a known one beside it keeps it open, whichever comes first.
    if (known == nullptr && question.fully_examined) {
      rechecks_.found_clean(question.path, question.looked_at);
    }
    if (known == nullptr) continue;
    rechecks_.keep_open(question.path);
    if (!flagged_.insert(question.path).second) continue;
    // For an entry the detection carries the archive's digest, which matches the file at this
    // path.
    detections.push_back({cloud_threat(question.path, *known, types::Verdict::Suspicious, question.looked_at),
                          question.archive_sha256.value_or(question.hashes.sha256), question.path});
  }
}

}  // namespace engine

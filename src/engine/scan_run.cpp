#include "engine/scan_run.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <limits>

#include "base/logging.h"
#include "db/database.h"
#include "db/threat_log.h"
#include "engine/cache.h"
#include "engine/path_rules.h"
#include "engine/scan_findings.h"
#include "engine/scan_workers.h"
#include "engine/yara.h"
#include "platform/answering.h"
#include "platform/scan_places.h"

namespace engine {

namespace {

using namespace std::chrono_literals;
using state::ScanState;
using state::ScanStatus;

constexpr std::size_t kRowsAtOnce = 2000;

std::vector<std::filesystem::path> roots_of(const ScanRequest& request) {
  const std::string& type = request.scan_type;
  if (type == "full") return {"/"};
  const bool needs_paths = type == "custom" || type == "recheck";
  if (!needs_paths && !(type == "quick" && request.paths)) return platform::quick_scan_roots();
  const auto given = request.paths.value_or(std::vector<std::string>());
  return {given.begin(), given.end()};
}

WalkRules walk_rules_of(const std::string& scan_type, const std::vector<std::filesystem::path>& roots) {
  if (scan_type == "quick") return {.depth = 4, .only_what_a_quick_scan_wants = true, .other_roots = roots};
  const bool is_deep = scan_type == "full" || scan_type == "custom" || scan_type == "recheck";
  return {.depth = is_deep ? 20 : 6, .other_roots = roots};
}

class ScanRun {
 public:
  ScanRun(const ScanRequest& request, const ScanServices& services, std::stop_token stop)
      : type_(request.scan_type), services_(services), stop_(std::move(stop)), roots_(roots_of(request)) {
    // A file found under two names has two findings, and both are checked again.
    if (type_ != "recheck") roots_ = unique_roots(roots_);
    std::ranges::stable_partition(roots_, [](const auto& root) { return !platform::leads_elsewhere(root); });
  }

  void run() {
    // Those that others add from here on may be newer than the look at their file: the scan leaves them open.
    const auto open = services_.store.unresolved_findings().value_or({});
    if (const Result<> started = workers_.start(); !started.ok()) {
      logging::error("The scan could not start: {}", started.error().display());
      return publish([](ScanState& state) { state.status = ScanStatus::Cancelled; });
    }
    find_files();
    if (settle_files(open)) finish();
    digests_saved_.wait();
  }

 private:
  /// Changes the shared state, unless this scan is no longer the current one.
  template <class Change>
  void publish(Change change) {
    const auto state = services_.state.scan.lock_anyway();
    if (!stop_.stop_requested()) change(*state);
  }

  /// Waits while the scan is paused, with no file open. Gives what is requested when files have to be let go
  /// of: at the next pause, or at the end, when it is requested already.
  std::stop_token go_on() {
    for (;;) {
      std::stop_token let_go = stop_;
      publish([&](ScanState& state) { let_go = state.reading.get_token(); });
      if (!let_go.stop_requested() || stop_.stop_requested()) return let_go;
      system_clock().wait(stop_, 200ms);
    }
  }

  /// How long it has run, without its pauses. The first of them may have come before it began.
  std::chrono::nanoseconds taken() {
    std::chrono::nanoseconds time = std::chrono::steady_clock::now() - steady_start_;
    publish([&](const ScanState& state) { time -= state.paused_for; });
    return std::max(time, std::chrono::nanoseconds(0));
  }

  /// The workers examine the first ones meanwhile. Nothing follows from that yet.
  void find_files() {
    publish([](ScanState& state) {
      state.current_file = "Finding files to scan...";
      state.skipped_folders = state.cloud_unchecked = state.not_checked = state.unchanged = 0;
    });
    std::stop_token let_go = go_on();
    constexpr uint64_t kTellEvery = 1000;
    FoundFiles files;
    uint64_t found = 0;
    const auto hand_over = [&] {
      found += files.count();
      workers_.add(files.take_all());
    };
    const auto tell_and_go_on = [&] {
      if (files.count() >= kTellEvery) {
        hand_over();
        publish([&](ScanState& state) {
          state.current_file = fmt::format("Finding files to scan... {} found", found);
        });
      }
      if (let_go.stop_requested()) let_go = go_on();
      return let_go;
    };
    const WalkRules rules = walk_rules_of(type_, roots_);
    for (const auto& root : roots_) platform::is_silent(root, platform::kPatience);  // asks all at once
    for (const auto& root : roots_) {
      if (first_elsewhere_ == kNone && platform::leads_elsewhere(root)) {
        hand_over();
        first_elsewhere_ = found;
      }
      const Walked walked = walk(root, rules, files, tell_and_go_on);
      result_.skipped_folders += walked.skipped;
      result_.not_checked += walked.silent;
    }
    hand_over();
    workers_.end();
    to_scan_ = found;
  }

  /// False when the scan was ended before the last file.
  bool settle_files(const std::vector<db::ThreatLogEntry>& open) {
    Rechecks rechecks(open);
    CloudQuestions questions(services_.cloud, rechecks);
    std::size_t unsaved = 0;
    std::stop_token let_go = go_on();
    for (auto files = workers_.next(stop_); !files.empty(); files = workers_.next(stop_)) {
      for (ScannedFile& file : files) {
        if (let_go.stop_requested()) let_go = go_on();  // quarantine reads and deletes files
        if (stop_.stop_requested()) break;
        settle(file, questions, rechecks);
      }
      settled_ += files.size();
      publish([&](ScanState& state) { show(state, settled_, files.back().path); });
      findings_.record_all(questions.detections());
      unsaved += files.size();
      if (unsaved >= kRowsAtOnce) {
        save_digests();
        unsaved = 0;
      }
    }
    save_digests();
    if (!wait_for_cloud(questions)) return false;
    cloud_unchecked_ = questions.unchecked();
    findings_.close_earlier(rechecks);
    return true;
  }

  /// Until all is answered, or somebody wants no more. False when the scan was cancelled before; from here on
  /// it completes.
  bool wait_for_cloud(CloudQuestions& questions) {
    const std::stop_source enough;
    for (bool has_begun = false; !has_begun;) {
      if (go_on().stop_requested()) return false;
      publish([&](ScanState& state) {
        has_begun = state.status != ScanStatus::Paused;
        if (has_begun) state.last_answers = enough;
      });
    }
    do {
      findings_.record_all(questions.detections());
      const uint64_t left = questions.files_left();
      publish([&](ScanState& state) { state.cloud_left = left; });
    } while (questions.wait_for_answers(enough.get_token()));
    findings_.record_all(questions.last_detections());
    return true;
  }

  std::size_t examine_elsewhere(ScannedFile& file, uint64_t number, Examiners with) {
    tell(number, file.path);
    const std::stop_token let_go = with.stop;
    const auto scan = [path = file.path, with, owner = services_.owner](std::stop_token given_up) mutable {
      with.stop = std::move(given_up);
      return scan_file(path, with);
    };
    file.result = platform::look_anywhere<FileScanResult>(file.path, scan, let_go)
                      .value_or(FileScanResult{.not_checked = true});
    file.is_scanned = true;
    return 1;
  }

  /// On a worker's thread. What a pause cut short begins anew after it.
  std::size_t examine(std::span<ScannedFile> files, uint64_t number) {
    for (;;) {
      const std::stop_token let_go = go_on();
      const Examiners with = {.cache = &services_.cache,
                              .store = &services_.store,
                              .rules = services_.rules.rule_count() > 0 ? &services_.rules : nullptr,
                              .classifier = &services_.classifier,
                              .stop = let_go};
      const uint64_t here = std::max(first_elsewhere_.load(), number) - number;
      const auto near = files.first(std::min<uint64_t>(files.size(), here));
      const std::size_t scanned =
          near.empty()
              ? examine_elsewhere(files.front(), number, with)
              : scan_files(near, with, [&](std::size_t place) { tell(number + place, near[place].path); });
      if (!let_go.stop_requested()) {
        excluded_ += static_cast<uint64_t>(std::ranges::count_if(
            files.first(scanned), [](const ScannedFile& file) { return file.result.excluded; }));
        return scanned;
      }
      if (stop_.stop_requested()) return files.size();
    }
  }

  /// Every few files one worker tells how far the scan is.
  void tell(uint64_t number, const std::filesystem::path& path) {
    constexpr uint64_t kTellEvery = 8;
    if (number % kTellEvery == 0) publish([&](ScanState& state) { show(state, number, path); });
  }

  /// How far the scan is, unless somebody who was further has told already.
  void show(ScanState& state, uint64_t number, const std::filesystem::path& path) {
    if (to_scan_ == 0 || number < shown_) return;
    shown_ = number;
    state.files_scanned = std::max(state.files_scanned, number - std::min<uint64_t>(number, excluded_));
    state.current_file = path.native();
    state.progress = std::min(99.0, static_cast<double>(number * 100) / static_cast<double>(to_scan_));
  }

  /// Writes the new digests beside everything else. Waits for those before, so that they never pile up.
  void save_digests() {
    if (digests_saved_.valid()) digests_saved_.wait();
    const auto saved = std::make_shared<std::promise<void>>();
    digests_saved_ = saved->get_future();
    const Result<> begun = saving_.run([this, saved] {
      services_.cache.save(services_.store);
      saved->set_value();
    });
    if (!begun.ok()) services_.cache.save(services_.store);
  }

  /// Counts one file's result and does what follows from it.
  void settle(ScannedFile& file, CloudQuestions& questions, Rechecks& rechecks) {
    FileScanResult& result = file.result;
    if (result.excluded) return rechecks.found_excluded(file.path.native());
    ++result_.files_scanned;
    if (result.reused_hashes) ++result_.unchanged;
    if (result.threat) {
      findings_.record({std::move(*result.threat), result.hashes->sha256, file.path}, result.verdict);
      return;
    }
    if (result.not_checked || is_unseen_archive(file.path, result)) ++result_.not_checked;
    if (result.settled) rechecks.found_trusted(file.path.native(), result.looked_at);
    if (result.hashes) questions.add(file, stop_);
  }

  void finish() {
    result_.threats = findings_.take_threats();
    result_.not_checked += findings_.passed_over();
    result_.scan_type = type_;
    result_.started_at = times::rfc3339(started_);
    result_.completed_at = times::rfc3339(times::now());
    result_.duration_secs =
        static_cast<uint64_t>(std::chrono::duration_cast<std::chrono::seconds>(taken()).count());
    count_in_statistics();
    if (type_ != "recheck") services_.store.insert_scan_as(result_, "completed").ignore();
    publish([&](ScanState& state) {
      state.cloud_unchecked = cloud_unchecked_;
      state.not_checked = result_.not_checked;
      state.unchanged = result_.unchanged;
      state.skipped_folders = result_.skipped_folders;
      state.cloud_left = 0;
      state.status = ScanStatus::Completed;
      state.progress = 100;
      state.files_scanned = result_.files_scanned;
      state.duration = result_.duration_secs;
      state.current_file = "Scan complete";
    });
    logging::info("Scan completed: {} files scanned, {} threats found", result_.files_scanned,
                  result_.threats.size());
  }

  void count_in_statistics() {
    types::AppStats more = {.threats_blocked = findings_.quarantined()};
    if (type_ != "recheck") {
      more.scans_completed = 1;
      more.malware_detected = static_cast<uint64_t>(
          std::ranges::count(result_.threats, std::string("malicious"), &types::ThreatInfo::verdict));
    }
    services_.store.add_to_stats(services_.state.stats, more);
  }

  const std::string type_;
  const ScanServices& services_;
  const std::stop_token stop_;
  std::vector<std::filesystem::path> roots_;
  const times::Time started_ = times::now();
  const std::chrono::steady_clock::time_point steady_start_ = std::chrono::steady_clock::now();

  static constexpr uint64_t kNone = std::numeric_limits<uint64_t>::max();

  /// The number of the first file for which another computer or some program has to answer.
  std::atomic<uint64_t> first_elsewhere_ = kNone;
  /// Known once all are found.
  std::atomic<uint64_t> to_scan_ = 0;
  /// Among those that were looked at so far.
  std::atomic<uint64_t> excluded_ = 0;
  /// The furthest file that was told of; with the shared state's lock.
  uint64_t shown_ = 0;
  uint64_t settled_ = 0;
  types::ScanResult result_;
  uint64_t cloud_unchecked_ = 0;
  ScanFindings findings_{type_, services_, stop_};

  std::future<void> digests_saved_;
  Tasks saving_;
  ScanWorkers workers_{
      [this](auto files, uint64_t number, const auto&) { return examine(files, number); }};  // end first
};

}  // namespace

void run_scan(const ScanRequest& request, const ScanServices& services, std::stop_token stop) {
  ScanRun(request, services, std::move(stop)).run();
}

}  // namespace engine
